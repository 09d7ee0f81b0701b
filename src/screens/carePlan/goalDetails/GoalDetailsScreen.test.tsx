// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { GoalDetailsScreen } from './GoalDetailsScreen';

/**
 * One supervisor setup serves all the tests below; its `clinical` store is both seeded and read
 * back through SQL.
 */
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * Renders the screen as its route would, always within Mia's care plan. Editing is allowed unless
 * a test passes false.
 */
function open(goalId: string, canEditCarePlan = true) {
  const params = { goalId, carePlanId: clinical.id('mia'), patientName: 'Mia Stone', canEditCarePlan };
  renderRoute('GoalDetails', params, GoalDetailsScreen);
}
/**
 * Finds the phase headings by the level 2 that GoalTargetList gives them, in document order.
 */
const headings = () => screen.getAllByRole('heading', { level: 2 }).map(({ textContent }) => textContent);
/**
 * Undefined when no row has the id, which is how the last test sees that a goal is gone.
 */
const titleOf = async (id: string) =>
  (
    await clinical.rows<{ title: string }>('SELECT msemr_title AS title FROM msemr_careplan WHERE id = ?', id)
  )[0]?.title;

it('lists the targets by phase, and opens one', async () => {
  open(clinical.id('mia-communication'), false);
  await screen.findByText('Names letters');
  // The counts add up to ten targets, so the list of names below has indexes 0 to 9.
  expect(headings()).toEqual(['In Progress (7)', 'Future (2)', 'Past (1)']);
  const names = screen.getAllByRole('button', { name: /^Target: / }).map((row) => row.ariaLabel);
  expect(names[0]).toBe('Target: Names shapes');
  // Index 6 is the seventh and last target in progress. Indexes 7 and 8 are the two future ones,
  // and 9 is the past one, so this slice checks the order across all three phases.
  expect(names.slice(6)).toEqual([
    'Target: Names foods',
    'Target: Names letters',
    'Target: Names numbers',
    'Target: Waves goodbye',
  ]);
  expect(screen.queryByRole('button', { name: /Edit|Add targets/ })).toBeNull();
  await press('Target: Names letters');
  await screen.findByText(/^TargetConfiguration .*"canEditCarePlan":false/);
});

it('renames a goal, and asks before a new name is dropped', async () => {
  const goalId = clinical.id('mia-communication');
  open(goalId);
  await press('Edit');
  const input = () => screen.getByLabelText('Goal name');
  // A blank name counts as changed, but `save` returns early for it. The form therefore stays open
  // and the next `input()` still finds the field.
  fireEvent.change(input(), { target: { value: '   ' } });
  await press('Save');
  fireEvent.change(input(), { target: { value: ' Speaks ' } });
  await press('Cancel');
  // The question is left unanswered, so the draft survives and the following Save can store it,
  // trimmed from ' Speaks ' to 'Speaks'.
  expect(screens.alerts.last()).toMatchObject({
    title: 'Discard Changes?',
    buttons: ['Keep Editing', 'Discard'],
  });
  await press('Save');
  await screen.findByText('Speaks');
  expect(await titleOf(goalId)).toBe('Speaks');
  // A single queued update shows that the blank attempt wrote nothing.
  expect(await clinical.queued()).toEqual(['update msemr_careplan']);
});

it('saves a new name over the one that a colleague has given meanwhile', async () => {
  const goalId = clinical.id('mia-communication');
  open(goalId);
  await press('Edit');
  fireEvent.change(screen.getByLabelText('Goal name'), { target: { value: 'Speaks' } });
  // Changes the stored title behind the open form. The draft lives apart from the loaded goal, so
  // it must outlast this.
  await clinical.rows("UPDATE msemr_careplan SET msemr_title = 'Asks for help' WHERE id = ?", goalId);
  await press('Save');
  await screen.findByText('Speaks');
  expect(await titleOf(goalId)).toBe('Speaks');
});

it('removes only a goal without targets', async () => {
  open(clinical.id('mia-communication'));
  await press('Edit');
  await press('Remove goal');
  // This goal has targets, so its remove row is disabled and the press may not raise the question.
  expect(screens.alerts.count()).toBe(0);
  cleanup();

  await clinical.put('msemr_careplan', { id: 'empty', msemr_title: 'Empty', msemr_planintent: 'Plan' });
  open('empty');
  await screen.findByText('No in progress targets');
  await press('Edit');
  // The unsaved name makes the leave guard active, so this also covers leaving after a removal
  // with a draft still open. Only the question about the removal is answered.
  fireEvent.change(screen.getByLabelText('Goal name'), { target: { value: 'Emptier' } });
  await press('Remove goal');
  await screens.alerts.press('Remove');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Remove goal' })).toBeNull());
  expect(await titleOf('empty')).toBeUndefined();
});
