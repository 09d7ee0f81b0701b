// @vitest-environment jsdom
import { useNavigation } from '@react-navigation/native';
import { fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { Text } from 'react-native';
import { expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { CarePlanTab } from './CarePlanTab';
import { useCarePlanTab } from './useCarePlanTab';

/**
 * Set up once for the whole file; the tests share this `clinical` handle to look up ids by name
 * and to write rows.
 */
const { clinical } = setUpClinicalScreens('supervisor');

/** A learner's screen of which only the care plan is there. */
function LearnerScreen({ isEditor }: { readonly isEditor: boolean }) {
  const navigation = useNavigation<CarePlanNavigation>();
  const [focusCount, setFocusCount] = useState(0);
  // The state lives here in the screen, as `CarePlanTab` only takes the finished `plan`. Search
  // stays closed, so only folded groups hide rows.
  const plan = useCarePlanTab({
    patientName: 'Mia Stone',
    isEditor,
    isShown: true,
    focusCount,
    search: { isOpen: false, query: '', setQuery: () => {} },
  });
  // Imitates the return from a screen that added a goal. The parameters name the goal and its time
  // frame, and the higher `focusCount` makes the rows load again. Without that load,
  // `hasReadForGoal` would stay false whenever the time frame was already the right one, and the
  // goal would never be unfolded.
  const comeBackWithGoal = () => {
    navigation.setParams({
      scrollToGoalId: clinical.id('mia-communication'),
      initialTab: 'inProgress',
    });
    setFocusCount(focusCount + 1);
  };
  return (
    <>
      <Text onPress={comeBackWithGoal}>Come back</Text>
      <CarePlanTab plan={plan} />
    </>
  );
}
const open = (patientId: string, isEditor = true) =>
  renderRoute('StudentDetails', { patientId }, () => <LearnerScreen isEditor={isEditor} />, []);
const selectedTab = () => screen.getByRole('tab', { selected: true }).textContent;

it('leads from the rows to goals, behaviors and targets', async () => {
  open(clinical.id('mia'), false);
  await press('Goal: Names and asks for things');
  await screen.findByText(/^GoalDetails .*"domainName":"Communication","subDomainName":"Labeling"/);
  await press('Target: Names colors');
  // `canEditCarePlan` is false because the screen was opened with `isEditor` false, which also
  // keeps the add button away below.
  await screen.findByText(/^TargetConfiguration .*"canEditCarePlan":false/);
  await press('Behavior: Throwing things');
  await screen.findByText(/^BehaviorDetails /);
  await press('Target: Reduce Rate');
  await screen.findByText(/^ObjectiveDetails /);
  expect(screen.queryByRole('button', { name: 'Add to care plan' })).toBeNull();
});

it('opens on the future when nothing is in progress yet', async () => {
  // One goal with a category and no targets: the first read of In Progress comes back empty, the
  // read of Future finds the goal, and the tab moves there. This needs a route without
  // `initialTab`.
  await clinical.put('msemr_careplan', {
    id: 'first-goal',
    msemr_title: 'Says hello',
    msemr_planintent: 'Plan',
    msemr_patientidentifier_id: 'kim',
  });
  await clinical.put('msemr_careplancategory', {
    id: 'first-category',
    msemr_careplan_id: 'first-goal',
    msemr_plancategoryidentifier_id: clinical.id('Labeling'),
  });
  open('kim');
  await screen.findByRole('button', { name: 'Goal: Says hello' });
  expect(selectedTab()).toBe('Future');
  // Only the first load may move to Future, so choosing In Progress by hand now stays there and
  // shows its empty state.
  fireEvent.click(screen.getByRole('tab', { name: 'In Progress time frame' }));
  await screen.findByText('There are no targets in progress.');
});

it('shows what a sync brings while it is open', async () => {
  const landSync = catchSyncs();
  open(clinical.id('mia'));
  await screen.findByRole('button', { name: 'Goal: Names and asks for things' });
  // The new title shows only once `landSync` makes the open tab read its rows again.
  await clinical.rows(
    'UPDATE msemr_careplan SET msemr_title = ? WHERE id = ?',
    'Asks for help',
    clinical.id('mia-communication'),
  );
  landSync();
  await screen.findByRole('button', { name: 'Goal: Asks for help' });
});

it.each(['In Progress', 'Past'])('unfolds the group of a goal to show, coming back to %s', async (tab) => {
  open(clinical.id('mia'));
  // Folds the group, which stays folded across time frames because `collapsedGroups` belongs to
  // the screen's state.
  await press('Communication section, expanded');
  fireEvent.click(screen.getByRole('tab', { name: `${tab} time frame` }));
  // Waits until the spinner is gone, with or without rows; otherwise the missing target below
  // would prove nothing.
  await screen.findByTestId(/^care-plan-(list|empty-state)$/);
  expect(screen.queryByRole('button', { name: 'Target: Names colors' })).toBeNull();
  fireEvent.click(screen.getByText('Come back'));
  await screen.findByRole('button', { name: 'Target: Names colors' });
});

it('narrows the plan to active targets, and says when it can not be read', async () => {
  open(clinical.id('mia'));
  await screen.findByRole('button', { name: 'Target: Names shapes' });
  fireEvent.click(screen.getByLabelText('Show active only toggle'));
  // An active target being back shows that the filtered read has landed, so the absence checked
  // next is meaningful.
  await screen.findByRole('button', { name: 'Target: Names colors' });
  expect(screen.queryByRole('button', { name: 'Target: Names shapes' })).toBeNull();

  // Reads fail only from here on. Past is a new question without earlier rows, so the failure text
  // appears instead of the rows shown before.
  vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database closed'));
  fireEvent.click(screen.getByRole('tab', { name: 'Past time frame' }));
  await screen.findByText(/^The care plan could not be loaded/);
  expect(screen.queryByTestId('care-plan-empty-state')).toBeNull();
});
