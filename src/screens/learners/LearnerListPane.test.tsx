// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { installColumnLayout } from '../../../tests/support/window/columnLayout';
import { type StudentListItem, useStudentsStore } from '../../stores/useStudentsStore';
import { LearnerListPane } from './LearnerListPane';

/**
 * Renders the learner pane over a store that holds two learners, and checks that typing into its
 * search box narrows the rows. The rows are read back through the accessible labels of their
 * buttons.
 */
const learner = (firstName: string): StudentListItem => ({
  ...{ id: firstName, firstName, lastName: 'Stone', fullName: `${firstName} Stone` },
  ...{ nickname: null, phone: null },
});

// Else the list goes on drawing without a page.
afterEach(cleanup);

it('searches among the learners that the Learners screen shows', async () => {
  installColumnLayout({ heights: { '[data-testid="learner-list-pane"] *': 44 }, width: 264 });
  useStudentsStore.setState({ students: [learner('Mia'), learner('Léo')] });
  await renderScreen(<LearnerListPane selectedId="Mia" onSelect={vi.fn()} />);
  // A function, so that the second check queries the screen anew. The pattern leaves out buttons
  // like "Clear search", which appears once there is text.
  const names = () => screen.queryAllByRole('button', { name: / Stone$/ }).map(({ ariaLabel }) => ariaLabel);
  expect(names()).toEqual(['Mia Stone', 'Léo Stone']);
  // ' leo ' finds Léo only when outer spaces, case and accents don't count.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: ' leo ' } });
  expect(names()).toEqual(['Léo Stone']);
});
