// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { installColumnLayout } from '../../../../tests/support/window/columnLayout';
import { useStudentsStore } from '../../../stores/useStudentsStore';
import { StudentsListScreen } from './StudentsListScreen';

/**
 * The height that the fake layout gives to a button; it also turns a row's index into a scroll
 * offset.
 */
const ROW_HEIGHT = 49;

// Runs after a failed test as well, so fake timers don't leak into the next one.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('mounts what is in sight of 5,000 learners, wherever the list was scrolled to', async () => {
  // jsdom lays nothing out, so the list needs heights from here to work out what is in sight: 800
  // / 49 is about 16 rows.
  installColumnLayout({
    heights: { '[data-testid="learner-list"]': 800, '[role="button"]': ROW_HEIGHT },
    width: 480,
  });
  // The index serves as the last name, so a row's label tells its place in the list.
  const students = Array.from({ length: 5000 }, (_, index) => ({
    id: `learner-${index}`,
    firstName: 'Learner',
    lastName: String(index),
  }));
  // The screen searches as soon as it mounts; the empty function keeps that from replacing these
  // learners.
  useStudentsStore.setState({ students: students as never, searchStudents: async () => {} });
  renderRoute('StudentsList', undefined, StudentsListScreen, []);

  const rows = () => screen.getAllByRole('button', { name: /^Learner \d+/ });
  await screen.findByRole('button', { name: /^Learner 20/ });
  const list = screen.getByTestId('learner-list');
  // 2500 rows of 49 put the top at 122,500, so learner 2505 is among the rows in sight.
  list.scrollTop = 2500 * ROW_HEIGHT;
  fireEvent.scroll(list);
  await screen.findByRole('button', { name: /^Learner 2505/ });
  expect(rows().length).toBeLessThan(100);
});

it('reads the learners again when midnight passes: care teams begin and end with a day', () => {
  // Ten seconds before local midnight, and set before the render so that the screen's timers are
  // fake ones. The 90 seconds below pass midnight once.
  vi.useFakeTimers({ now: new Date(2026, 2, 11, 23, 59, 50) });
  const refreshShownList = vi.fn(async () => {});
  useStudentsStore.setState({ students: [], searchStudents: async () => {}, refreshShownList });
  renderRoute('StudentsList', undefined, StudentsListScreen, []);
  act(() => void vi.advanceTimersByTime(90_000));
  expect(refreshShownList).toHaveBeenCalledOnce();
});
