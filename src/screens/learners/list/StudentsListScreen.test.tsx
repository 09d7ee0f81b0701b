// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { installColumnLayout } from '../../../../tests/support/window/columnLayout';
import { useStudentsStore } from '../../../stores/useStudentsStore';
import { StudentsListScreen } from './StudentsListScreen';

const ROW_HEIGHT = 49;

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('mounts what is in sight of 5,000 learners, wherever the list was scrolled to', async () => {
  installColumnLayout({
    heights: { '[data-testid="learner-list"]': 800, '[role="button"]': ROW_HEIGHT },
    width: 480,
  });
  const students = Array.from({ length: 5000 }, (_, index) => ({
    id: `learner-${index}`,
    firstName: 'Learner',
    lastName: String(index),
  }));
  useStudentsStore.setState({ students: students as never, searchStudents: async () => {} });
  renderRoute('StudentsList', undefined, StudentsListScreen, []);

  const rows = () => screen.getAllByRole('button', { name: /^Learner \d+/ });
  await screen.findByRole('button', { name: /^Learner 20/ });
  const list = screen.getByTestId('learner-list');
  list.scrollTop = 2500 * ROW_HEIGHT;
  fireEvent.scroll(list);
  await screen.findByRole('button', { name: /^Learner 2505/ });
  expect(rows().length).toBeLessThan(100);
});
