// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { installColumnLayout } from '../../../tests/support/window/columnLayout';
import { type StudentListItem, useStudentsStore } from '../../stores/useStudentsStore';
import { LearnerListPane } from './LearnerListPane';

const learner = (firstName: string): StudentListItem => ({
  ...{ id: firstName, firstName, lastName: 'Stone', fullName: `${firstName} Stone` },
  ...{ nickname: null, phone: null },
});

const show = (selectedId: string) =>
  renderScreen(<LearnerListPane selectedId={selectedId} onSelect={vi.fn()} />);

beforeEach(() => {
  installColumnLayout({
    heights: { '[data-testid="learner-pane-list"]': 800, '[role="button"]': 44 },
    width: 264,
  });
});
afterEach(cleanup);

it('finds everybody, also while the Learners screen shows what a search there found', async () => {
  const [mia, leo] = [learner('Mia'), learner('Leo')];
  useStudentsStore.setState({ students: [mia], caseload: [leo, mia] });
  await show('Mia');
  const names = () => screen.getAllByRole('button', { name: / Stone$/ }).map(({ ariaLabel }) => ariaLabel);
  expect(names()).toEqual(['Mia Stone']);
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'leo' } });
  expect(names()).toEqual(['Leo Stone']);
});

it('stays where it was scrolled to when the screen beside it changes, with the chosen learner drawn', async () => {
  const students = Array.from({ length: 300 }, (_, index) => learner(`Learner ${index}`));
  useStudentsStore.setState({ students, caseload: students });
  const list = () => screen.getByTestId('learner-pane-list');
  await show('Learner 1');
  list().scrollTop = 8000;
  fireEvent.scroll(list());
  cleanup();
  await show('Learner 190');
  screen.getByRole('button', { name: 'Learner 190 Stone' });
  await vi.waitFor(() => expect(list().scrollTop).toBe(8000));

  // Nor does it take its place too early, while the learners are still being read.
  cleanup();
  useStudentsStore.setState({ students: [], loadStudents: vi.fn() });
  await show('Learner 190');
  expect(screen.queryByTestId('learner-pane-list')?.scrollTop ?? 0).toBe(0);
  act(() => useStudentsStore.setState({ students }));
  await vi.waitFor(() => expect(list().scrollTop).toBe(8000));
});
