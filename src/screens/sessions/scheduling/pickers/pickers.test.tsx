// @vitest-environment jsdom
import '../../../../../tests/support/installedBrowserGlobals';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { TestWindow } from '../../../../../tests/support/screens/TestWindow';
import type { ServicePickerItem } from '../form/formItems';
import { SearchablePicker } from './SearchablePicker';
import { ServicePicker } from './ServicePicker';

// Unmounts what a test rendered; otherwise the screen queries of the next test would also find the
// old picker.
afterEach(cleanup);

/**
 * The wrapper also applies to a later rerender of the same result.
 */
const show = (picker: ReactElement) => render(picker, { wrapper: TestWindow });

/**
 * Both mocks are shared by the tests of the file. The first test expects exactly one call of
 * onClose, so a choice made in a test placed before it would count too unless the mocks are
 * cleared.
 */
const onSelect = vi.fn();
const onClose = vi.fn();
const common = { visible: true, isLoading: false, loadFailed: false, onSelect, onClose };
/**
 * Lists the spoken names of the buttons on screen in order; a button without a label adds an empty
 * array, which flatMap drops.
 */
const names = () => screen.queryAllByRole('button').flatMap(({ ariaLabel }) => ariaLabel ?? []);
const rows = (pattern: RegExp) => names().filter((name) => pattern.test(name));

it('finds places by any part of them, and heads each group', () => {
  const places = [
    { id: '1', name: 'Annex', city: 'Newark', groupLabel: 'Offices' },
    {
      id: '2',
      name: 'Clinic',
      addressLine1: '1 Elm Street',
      city: 'Boston',
      state: 'MA',
      groupLabel: 'Offices',
    },
    { id: '3', name: 'Home', addressLine1: '12 Oak Avenue', groupLabel: 'Mia Stone' },
  ];
  show(<SearchablePicker {...common} title="Location" searchable items={places} />);
  // The modal's title is a heading too, so it comes first in each expected list.
  const headers = () => screen.getAllByRole('heading').map(({ textContent }) => textContent);
  const search = (query: string) =>
    fireEvent.change(screen.getByLabelText('Search location'), { target: { value: query } });
  // Three places give two group headers, since Clinic has the same label as Annex before it.
  expect(headers()).toEqual(['Location', 'Offices', 'Mia Stone']);
  // Spaces around the query and its capitals don't matter: " ELM " finds "1 Elm Street".
  search(' ELM ');
  expect(rows(/Offices|Mia/)).toEqual(['Clinic, 1 Elm Street, Boston, MA, Offices']);
  // Only the group label of Home contains this, so the label is searched as well. The Offices
  // header goes away together with its rows.
  search('mia st');
  expect(headers()).toEqual(['Location', 'Mia Stone']);
  search('nowhere');
  expect(screen.getByText('No matches')).toBeTruthy();
  // A query of blanks alone brings the whole list back, which the press on Annex relies on.
  search('  ');
  fireEvent.click(screen.getByText('Annex'));
  expect([onSelect.mock.lastCall, onClose.mock.calls.length]).toEqual([[places[0]], 1]);
});

it('tells learners of one name apart', () => {
  const mia = { firstName: 'Mia', lastName: 'Stone' };
  const items = [
    { ...mia, id: '1', namesakeBirthdate: '2018-03-14' },
    { ...mia, id: '2', namesakeBirthdate: '2016-09-02' },
  ];
  show(<SearchablePicker {...common} title="Learner" items={items} />);
  // The names are equal, so only the birth date that detailLines adds separates the two rows.
  expect(rows(/^Mia/)).toEqual(['Mia Stone, Born March 14, 2018', 'Mia Stone, Born September 2, 2016']);
});

it('offers to load a list again that failed, unless it still has items', () => {
  const onRetry = vi.fn();
  const picker = (items: { id: string; name: string }[]) => (
    <SearchablePicker {...common} loadFailed title="Learner" items={items} onRetry={onRetry} />
  );
  const { rerender } = show(picker([]));
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }));
  expect(onRetry).toHaveBeenCalled();
  // loadFailed stays true here; having an item is what takes the failure text away.
  rerender(picker([{ id: 'mia', name: 'Mia' }]));
  expect(screen.queryByText("Couldn't load this list")).toBeNull();
});

it('shows what is used of a service, and tells apart two of one name', () => {
  // The id doubles as the procedure code, so the code in an expected label tells which item it
  // belongs to.
  const serviceOf = (id: string, changes: Partial<ServicePickerItem> = {}): ServicePickerItem => ({
    id,
    name: 'ABA Therapy',
    totalHours: 10,
    frequency: 'HoursPerWeek',
    startDate: '2026-01-01',
    endDate: '2026-12-31',
    procedureCode: id,
    ...changes,
  });
  // Ten hours are 600 minutes, so 90 used minutes are 15% with 8h 30m left, and 720 are 120%. The
  // third has no hours to measure against.
  const items = [
    serviceOf('A', { usedMinutesToday: 90 }),
    serviceOf('B', { usedMinutesToday: 720 }),
    serviceOf('C', { name: 'Assessment', totalHours: undefined }),
  ];
  show(<ServicePicker {...common} items={items} selectedId="B" />);
  // Assessment has a code as well, but its name is unique in the list, so the code stays out.
  expect(rows(/^Select service/)).toEqual([
    'Select service ABA Therapy · A',
    'Select service ABA Therapy · B',
    'Select service Assessment',
  ]);
  const bars = screen.getAllByRole('progressbar');
  expect(bars.map(({ ariaLabel }) => ariaLabel?.replace('Service utilization: ', ''))).toEqual([
    '15% used',
    '120% used',
    'no hours assigned',
  ]);
  // The bar stops at full width although its label says 120%, and it is also full when no hours
  // are assigned.
  expect(bars.map((bar) => (bar.firstElementChild as HTMLElement).style.width)).toEqual([
    '15%',
    '100%',
    '100%',
  ]);
  expect(screen.getByText('8h 30m left') && screen.getByText('Completed')).toBeTruthy();
});
