// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { GoalsScreen } from './GoalsScreen';

// Vitest lifts this call above the imports, so the screen already gets the replaced check when it
// loads. The module's other exports stay real.
vi.mock('../../../components/page/platformChecks', async (original) => ({
  ...(await original<object>()),
  hasFinePointer: () => true,
}));

const screens = setUpClinicalScreens();
const { clinical } = screens;

/**
 * Editing rights are on unless a test passes false, which shows the screen as a mere reader gets
 * it.
 */
function open(canEditCarePlan = true) {
  const params = {
    carePlanId: clinical.id('mia'),
    subDomainConceptId: clinical.id('Labeling/entry'),
    subDomainName: 'Labeling',
    domainName: 'Communication',
    canEditCarePlan,
  };
  renderRoute('Goals', params, GoalsScreen);
}
/**
 * Reads the names from the database, not from the screen, so a test can tell a stored name from
 * one that is only shown. The pattern matches code systems whose URL ends in a slash and the
 * clinician's id.
 */
const ownGoals = () =>
  clinical.rows<{ name: string }>(
    `SELECT csc.kvtemr_name AS name FROM kvtemr_codesystemconcept csc
     JOIN kvtemr_codesystem cs ON cs.id = csc.kvtemr_codesystem_id
     WHERE cs.kvtemr_url LIKE '%/' || ? ORDER BY name`,
    clinical.id('clinician'),
  );
/**
 * Comes back right after Return is pressed, before the goal is stored, so a caller has to wait for
 * the new row itself.
 */
async function addGoal(name: string) {
  await press('Add custom goal');
  const input = await screen.findByLabelText('Add custom goal input');
  fireEvent.change(input, { target: { value: name } });
  fireEvent.keyDown(input, { key: 'Enter' });
}

it('adds a goal under its trimmed name, and leads on to its targets', async () => {
  open();
  // Blanks alone must add nothing, which the single stored name below confirms.
  await addGoal('  ');
  await addGoal(' Says hello ');
  await screen.findByText('Just added');
  expect(await ownGoals()).toEqual([{ name: 'Says hello' }]);

  await press('Goal: Says hello, just added');
  await screen.findByText(/^Targets .*"goalDefinitionId":"[^"]+","goalName":"Says hello"/);
});

it('keeps the name of a goal that could not be added', async () => {
  open();
  await press('Add custom goal');
  // Each transaction fails from here until mockRestore, so the same Return can succeed afterwards.
  const write = vi.spyOn(databaseService, 'transaction').mockRejectedValue(new Error('disk full'));
  const input = await screen.findByLabelText('Add custom goal input');
  fireEvent.change(input, { target: { value: 'Says hello' } });
  fireEvent.keyDown(input, { key: 'Enter' });
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to add the goal/));
  write.mockRestore();
  // The failed add put the name back into the row, so nothing is typed again before this Return.
  fireEvent.keyDown(await screen.findByDisplayValue('Says hello'), { key: 'Enter' });
  await screen.findByRole('button', { name: 'Goal: Says hello, just added' });
});

it('writes the edits of the goals when they are saved', async () => {
  open();
  await addGoal('Says hello');
  await screen.findByRole('button', { name: 'Goal: Says hello, just added' });
  await addGoal('Waves');
  await screen.findByRole('button', { name: 'Goal: Waves, just added' });
  await press('Edit custom goals');
  const [first, second] = await screen.findAllByLabelText('Edit goal name');
  fireEvent.change(first as Element, { target: { value: ' Greets ' } });
  fireEvent.change(second as Element, { target: { value: 'Waves back' } });
  // The button's label holds the edited name, not the stored 'Waves', so the rename must have
  // reached the row by now.
  await press('Delete Waves back');
  await press('Delete');

  // A write that fails must not look like one that worked.
  const write = vi.spyOn(databaseService, 'transaction').mockRejectedValue(new Error('disk full'));
  await press('Save edits');
  await waitFor(() => expect(screens.alerts.last()).toMatchObject({ title: 'Error' }));
  // The edit mode is still open with the typed name in it, so the same press can simply be
  // repeated.
  expect(screen.getByDisplayValue('Greets', { exact: false })).toBeTruthy();
  write.mockRestore();

  await press('Save edits');
  await screen.findByRole('button', { name: 'Goal: Greets, just added' });
  // 'Waves back' was never written: the deletion took the pending rename with it. ' Greets ' was
  // stored without its blanks.
  expect(await ownGoals()).toEqual([{ name: 'Greets' }]);
});

it('writes the other edits when a renamed goal was deleted on another device', async () => {
  open();
  await addGoal('Says hello');
  await screen.findByRole('button', { name: 'Goal: Says hello, just added' });
  await addGoal('Waves');
  await screen.findByRole('button', { name: 'Goal: Waves, just added' });
  await press('Edit custom goals');
  // Leaves two renames pending, 'Says hello back' and 'Waves back'.
  for (const input of await screen.findAllByLabelText('Edit goal name')) {
    fireEvent.change(input, { target: { value: `${(input as HTMLInputElement).value} back` } });
  }
  // Deletes the goal behind the screen's back. The first save still tries to rename it and reports
  // an error; after the reload only one field is left.
  await clinical.rows("DELETE FROM kvtemr_codesystemconcept WHERE kvtemr_name = 'Says hello'");
  await press('Save edits');
  await waitFor(() => expect(screens.alerts.last()).toMatchObject({ title: 'Error' }));
  await waitFor(() => expect(screen.getAllByLabelText('Edit goal name')).toHaveLength(1));
  const save = screen.getByRole('button', { name: 'Save edits' });
  // The button stays disabled until the reload after the failed save is over, and a click before
  // that would do nothing.
  await waitFor(() => expect(save.ariaDisabled).not.toBe('true'));
  fireEvent.click(save);
  await screen.findByRole('button', { name: 'Goal: Waves back, just added' });
});

it('lets only an editor add, edit and open the library', async () => {
  open(false);
  await screen.findByText('No goals found in this care plan.');
  expect(screen.queryByRole('button', { name: /Add custom goal|Edit|Library/ })).toBeNull();
  // Takes the first screen away, or its elements would be found beside those of the second.
  cleanup();
  open();
  await press('Browse Goal Library');
  await screen.findByText(/^CodeSystemDataLibrary/);
});
