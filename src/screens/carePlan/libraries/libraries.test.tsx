// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { CodeSystemDataLibraryScreen } from './CodeSystemDataLibraryScreen';
import { TargetDefinitionLibrary } from './TargetDefinitionLibrary';

const screens = setUpClinicalScreens();
const { clinical } = screens;

/**
 * Waits for the entry to appear, since the list is read from the database after the screen mounts.
 */
const entry = (name: string) => screen.findByRole('checkbox', { name });

/** Lets the given write fail, counted from now on; returns how to end it. */
function breakWrite(number: number): () => void {
  // Taken and bound before the spy is in place. Calling `databaseService.transaction` from inside
  // the mock would run the mock again instead of the real write.
  const transaction = databaseService.transaction.bind(databaseService);
  let writes = 0;
  const spy = vi.spyOn(databaseService, 'transaction').mockImplementation((work) => {
    // Only the write whose number matches is refused, and its work never starts. With 5, writes
    // one to four go through, the fifth is rejected and the sixth would run again.
    writes += 1;
    return writes === number ? Promise.reject(new Error('disk full')) : transaction(work);
  });
  return () => spy.mockRestore();
}

it('adds targets through own copies, none of them twice when the first attempt breaks off', async () => {
  // Targets that were made from no definition: none of their goals is the one that is asked for.
  await clinical.rows("UPDATE msemr_goal SET kvt_Instantiatescanonical_id = ''");
  renderRoute(
    'TargetDefinitionLibrary',
    { carePlanId: clinical.id('mia'), goalDefinitionId: clinical.id('goal-naming') },
    TargetDefinitionLibrary,
  );
  await press('Select all');
  await screen.findByText('2 selected');
  // A copy and its target for each entry.
  const repair = breakWrite(5);
  // No `goalId` is passed, so the goal is resolved first and its write counts too: one for the
  // goal, two and three for the first entry, four and five for the second. The break hits the
  // second entry's target, when its copy is already stored.
  await press('Save selections');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save targets/));
  repair();
  // The first entry was marked as taken right after its target was written, so the second attempt
  // leaves it out.
  expect((await entry('Names clothes')).ariaDisabled).toBe('true');
  await press('Save selections');
  const goal = clinical.id('mia-communication');
  await screen.findByText(new RegExp(`^StudentDetails .*"scrollToGoalId":"${goal}"`));

  // The join goes through the clinician's copies, so a target tied directly to a system definition
  // would be missing here, and one that was added twice would give an extra row.
  const added = await clinical.rows(
    `SELECT g.msemr_name AS name, copy.kvt_derivesfrom_id AS source FROM msemr_goal g
     JOIN msemr_plandefinitiongoal copy ON copy.id = g.kvt_Instantiatescanonical_id
     WHERE copy.kvt_author_id = ? ORDER BY name`,
    clinical.id('clinician'),
  );
  expect(added).toEqual([
    { name: 'Names clothes', source: clinical.id('definition-clothes') },
    { name: 'Names furniture', source: clinical.id('definition-furniture') },
  ]);
});

it('adds what is ticked after a save that broke off at its end', async () => {
  // With every goal of this plan made from 'listed', the `goalId` of the route leads to the plan
  // at once. No goal is resolved up front then; that happens only after the entries are written,
  // which is the step that breaks here.
  const goal = clinical.id('mia-communication');
  await clinical.rows(
    `UPDATE msemr_goal SET kvt_Instantiatescanonical_id = 'listed'
     WHERE id IN (SELECT kvtemr_goal_id FROM msemr_careplangoal WHERE msemr_careplan_id = ?)`,
    goal,
  );
  renderRoute(
    'TargetDefinitionLibrary',
    { carePlanId: clinical.id('mia'), goalDefinitionId: clinical.id('goal-naming'), goalId: 'listed' },
    TargetDefinitionLibrary,
  );
  fireEvent.click(await entry('Names clothes'));
  // After the copy and its target.
  const repair = breakWrite(3);
  await press('Save selections');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save targets/));
  repair();
  // Ticked only after the failure. The second save must read the selection anew rather than repeat
  // the first run, in which this entry was not ticked.
  fireEvent.click(await entry('Names furniture'));
  await press('Save selections');
  await screen.findByText(new RegExp(`^StudentDetails .*"scrollToGoalId":"${goal}"`));
  const [furniture] = await clinical.rows("SELECT id FROM msemr_goal WHERE msemr_name = 'Names furniture'");
  expect(furniture).toBeDefined();
});

it('takes goals over from the bank, and shows them as taken afterwards', async () => {
  const open = () =>
    renderRoute(
      'CodeSystemDataLibrary',
      { codeSystemId: clinical.id('Labeling/entry'), subDomainName: 'Labeling' },
      CodeSystemDataLibraryScreen,
    );
  open();
  fireEvent.click(await entry('Names and asks for things'));
  await screen.findByText('1 new goal selected');
  await press('Cancel');
  // No button of the alert is pressed, so the screen stays open with its selection, and the next
  // press can still add the goal.
  expect(screens.alerts.last()).toMatchObject({
    title: 'Discard Changes?',
    buttons: ['Keep Editing', 'Discard'],
  });
  await press('Add 1 selected goals');
  await waitFor(() => expect(screen.queryByText('Goal Library')).toBeNull());

  // Unmounts the first screen, so that the second one has to find out from what was saved that the
  // goal is taken.
  cleanup();
  open();
  const taken = await entry('Names and asks for things');
  expect([taken.ariaChecked, taken.ariaDisabled]).toEqual(['true', 'true']);
  // With nothing left to tick the button offers to deselect, but a taken entry stays taken, so
  // there is nothing for it to do.
  expect(screen.getByRole('button', { name: 'Deselect all goals' }).ariaDisabled).toBe('true');
  fireEvent.change(screen.getByLabelText('Search goal library'), { target: { value: 'zebra' } });
  await screen.findByText('No goals match your search');
});
