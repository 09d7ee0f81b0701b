// @vitest-environment jsdom
import { fireEvent, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { hasUnsavedForms } from '../../../ground/platform/unsavedForms';
import * as targetDefinitions from '../../../queries/targets/targetDefinitions';
import { renameTarget } from '../../../queries/targets/targets';
import type { StudentsParams } from '../../../routes/routes';
import { TargetsScreen } from './TargetsScreen';
import { mergeTargetRows } from './targetListItems';

// Vitest hoists this call above the imports, so the screen is loaded with the replaced check
// already in place. The other exports of the module stay real.
vi.mock('../../../components/page/platformChecks', async (original) => ({
  ...(await original<object>()),
  hasFinePointer: () => true,
}));

const screens = setUpClinicalScreens();
const { clinical } = screens;

// Gives the clinician two library targets for the naming goal. The name doubles as id, so the SQL
// in the tests can refer to a target by its name. The author's id is written in upper case, and
// the rows must still count as the clinician's own.
beforeEach(async () => {
  for (const name of ['Names rooms', 'Names tools']) {
    await clinical.put('msemr_plandefinitiongoal', {
      id: name,
      msemr_name: name,
      kvt_author_id: clinical.id('clinician').toUpperCase(),
      kvt_careplandefinitionconcept_id: clinical.id('goal-naming'),
      kvt_minimumtrials: 4,
      statuscode: '1',
    });
  }
});

/**
 * Starts as an editor who does not come from a goal's details, so the footer button also works
 * without a choice. A test overrides just the parameters it is about.
 */
function open(more: Partial<StudentsParams['Targets']> = {}) {
  const params = {
    carePlanId: clinical.id('mia'),
    goalDefinitionId: clinical.id('goal-naming'),
    goalName: 'Names and asks for things',
    canEditCarePlan: true,
    ...more,
  };
  renderRoute('Targets', params, TargetsScreen);
}
/**
 * Waits for the row to load. A target that is already in the care plan has the role of a button,
 * so this finds only targets that can still be chosen.
 */
const choose = async (name: string) => fireEvent.click(await screen.findByRole('checkbox', { name }));
/**
 * Gives one row for each link between a target and a goal, so a target that was stored or linked
 * twice would show up twice. The order by rowid is the order in which the targets were written.
 */
const plannedTargets = () =>
  clinical.rows<{ name: string; goal: string }>(
    `SELECT g.msemr_name AS name, cp.id AS goal FROM msemr_goal g
     JOIN msemr_careplangoal link ON link.kvtemr_goal_id = g.id JOIN msemr_careplan cp ON cp.id = link.msemr_careplan_id
     WHERE g.kvt_Instantiatescanonical_id IN ('Names rooms', 'Names tools') ORDER BY g.rowid`,
  );

it("adds the chosen targets to the learner's goal once, even when the first attempt breaks off", async () => {
  open();
  // Chosen in the opposite order to that of their creation, so the last expectation also shows
  // that targets are added in the order of choice.
  await choose('Names tools');
  await choose('Names rooms');
  // Bound before the spy is installed, so the mock can pass work on to the real method without
  // calling itself.
  const transaction = databaseService.transaction.bind(databaseService);
  let writes = 0;
  const broken = vi.spyOn(databaseService, 'transaction').mockImplementation((work) => {
    writes += 1;
    // The third transaction fails when one target is already stored: the plan then holds 1 of the
    // 2. The second attempt must bring it to 2, not 3.
    return writes === 3 ? Promise.reject(new Error('disk full')) : transaction(work);
  });
  await press('Add');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to add the selected targets/));
  broken.mockRestore();
  expect(await plannedTargets()).toHaveLength(1);

  // Nothing is ticked again in between: what is left of the choice has to survive the failure.
  await press('Add');
  const goal = clinical.id('mia-communication');
  await screen.findByText(new RegExp(`^StudentDetails .*"initialTab":"future","scrollToGoalId":"${goal}"`));
  expect(await plannedTargets()).toEqual([
    { name: 'Names tools', goal },
    { name: 'Names rooms', goal },
  ]);
});

it("shows the targets without the way to the system's library when that can't be read", async () => {
  vi.spyOn(targetDefinitions, 'listLibraryTargetDefinitions').mockRejectedValueOnce(new Error('busy'));
  open();
  // Waiting for a row comes first, because the link is also absent while the list is still loading
  // and the next line would then prove nothing.
  await screen.findByRole('checkbox', { name: 'Names tools' });
  expect(screen.queryByRole('button', { name: 'Browse Target Library' })).toBeNull();
});

it('offers a target of an earlier episode of care for the new one', async () => {
  const targetId = clinical.id('mia-trials');
  // Makes a target that the learner already has look as if it stemmed from "Names rooms".
  await clinical.rows(
    `UPDATE msemr_goal SET kvt_Instantiatescanonical_id = 'Names rooms', msemr_name = 'Names rooms' WHERE id = ?`,
    targetId,
  );
  open({ episodeOfCareId: 'next episode' });
  await choose('Names rooms');
  await press('Add');
  await screen.findByText(/^StudentDetails .*"scrollToGoalId"/);
  const goals = (await plannedTargets()).map(({ goal }) => goal);
  // Two targets now stem from "Names rooms": the earlier one stays under its goal, and the new one
  // must hang from a goal of its own.
  expect(goals).toEqual([clinical.id('mia-communication'), expect.any(String)]);
  expect(goals[1]).not.toBe(goals[0]);
});

it('lets a target be renamed that was made from the goal itself', async () => {
  const goalId = clinical.id('goal-naming');
  // Points the target at the goal's definition instead of a library target, which makes it one
  // that edit mode lists among those of the care plan.
  await clinical.rows(
    'UPDATE msemr_goal SET kvt_Instantiatescanonical_id = ? WHERE id = ?',
    goalId,
    clinical.id('mia-trials'),
  );
  const storedName = async () => {
    const sql = 'SELECT msemr_name AS name FROM msemr_goal WHERE id = ?';
    return (await clinical.rows(sql, clinical.id('mia-trials')))[0]?.name;
  };
  open();
  await press('Edit custom targets');
  const name = await screen.findByDisplayValue('Names colors');
  // One such target is enough to replace the plain note, whose promise would not hold for it.
  expect(screen.queryByText(/They won't change targets that are already in the care plan/)).toBeNull();
  fireEvent.change(name, { target: { value: 'Names hues' } });
  // Typing the stored name back in counts as no change, so the form must not be left marked as
  // unsaved.
  fireEvent.change(name, { target: { value: 'Names colors' } });
  expect(hasUnsavedForms()).toBe(false);
  fireEvent.change(name, { target: { value: 'Names hues' } });
  expect(hasUnsavedForms()).toBe(true);
  // Changes the stored name behind the open form. "Names hues" in the database afterwards can then
  // come only from the saved edit.
  await renameTarget(clinical.id('mia-trials'), 'Names colours');
  await press('Save edits');
  await screen.findByRole('button', { name: /^Names hues/ });
  expect(await storedName()).toBe('Names hues');

  await press('Edit custom targets');
  fireEvent.change(await screen.findByDisplayValue('Names hues'), { target: { value: 'Names hues ' } });
  // Sets a trap for the save: if the added blank counted as a rename, "Names hues" would overwrite
  // "Names colours".
  await renameTarget(clinical.id('mia-trials'), 'Names colours');
  await press('Save edits');
  await screen.findByRole('button', { name: /^Names hues/ });
  // A blank is no new name.
  expect(await storedName()).toBe('Names colours');
});

it('creates a target of the own library under a new name only, and chooses it', async () => {
  open({ comingFrom: 'GoalDetails' });
  const addButton = () => screen.getByRole('button', { name: 'Add' });
  await press('Add custom target');
  const input = await screen.findByLabelText('Add custom target input');
  // Differs from "Names rooms" by a leading blank and by case alone, and must still be refused as
  // a duplicate.
  fireEvent.change(input, { target: { value: ' names ROOMS' } });
  fireEvent.keyDown(input, { key: 'Enter' });
  await waitFor(() => expect(screens.alerts.last()?.title).toBe('Duplicate Target'));
  // On the way from a goal's details the button needs a choice, and the refused name has made
  // none.
  expect(addButton().ariaDisabled).toBe('true');

  fireEvent.change(input, { target: { value: 'Names birds ' } });
  fireEvent.keyDown(input, { key: 'Enter' });
  const row = await screen.findByRole('checkbox', { name: 'Names birds' });
  expect(row.ariaChecked).toBe('true');
  expect(addButton().ariaDisabled).not.toBe('true');
});

it('shows how a target starts', async () => {
  open({ canEditCarePlan: false });
  // Each row has an expand button with the same label, so the right one is looked up within the
  // element that holds this checkbox.
  const row = (await screen.findByRole('checkbox', { name: 'Names rooms' })).parentElement as HTMLElement;
  fireEvent.click(within(row).getByRole('button', { name: 'Expand target details' }));
  await screen.findByText('Minimum trials');
  // Without edit rights none of the buttons that change something may appear, neither in the
  // footer nor in the header.
  expect(screen.queryByRole('button', { name: /^Add|^Save|^Edit/ })).toBeNull();
});

it('renames own targets when the edits are saved, and deletes recorded data only after a question', async () => {
  // A target in the learner's care plan that is then tied to "Names rooms", so that deleting this
  // row reaches recorded data.
  await clinical.put('msemr_goal', { id: 'loose', msemr_name: 'Loose target' });
  await clinical.put('msemr_careplangoal', {
    id: 'loose-link',
    msemr_careplan_id: clinical.id('mia-communication'),
    kvtemr_goal_id: 'loose',
  });
  await clinical.rows(
    `UPDATE msemr_goal SET kvt_Instantiatescanonical_id = 'Names rooms' WHERE id = 'loose'`,
  );
  open();
  await press('Edit custom targets');
  fireEvent.change(await screen.findByDisplayValue('Names tools'), { target: { value: 'Names machines ' } });
  await press('Delete Names rooms');
  await press('Delete');
  // The question is open but not answered yet, so the record must still be there.
  expect(await clinical.rows(`SELECT id FROM msemr_goal WHERE id = 'loose'`)).toHaveLength(1);
  await screens.alerts.press('Delete');
  await waitFor(() => expect(screen.queryByDisplayValue('Names rooms')).toBeNull());
  // A confirmed deletion takes effect at once, whereas the new name typed above waits for "Save
  // edits".
  expect(await clinical.rows(`SELECT id FROM msemr_goal WHERE id = 'loose'`)).toEqual([]);

  await press('Save edits');
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Names machines' }));
  const [renamed] = await clinical.rows(
    `SELECT msemr_name AS name FROM msemr_plandefinitiongoal WHERE id = 'Names tools'`,
  );
  // Typed with a blank at the end, stored without it.
  expect(renamed).toEqual({ name: 'Names machines' });

  await press('Edit custom targets');
  fireEvent.change(screen.getByDisplayValue('Names machines'), { target: { value: 'Names engines' } });
  await press('Delete Names engines');
  await press('Delete');
  // The button carries the typed name, but the question cites the stored one, which is what will
  // be removed.
  expect(screens.alerts.last()?.message).toBe('"Names machines" will be removed from your target list.');
  await screens.alerts.press('Delete');
  await waitFor(() => expect(screen.queryByDisplayValue('Names engines')).toBeNull());
  // The unsaved name of the deleted row must go with it, or the form would go on counting as
  // changed.
  expect(hasUnsavedForms()).toBe(false);
  expect(
    await targetDefinitions.fetchTargetsForGoal(clinical.id('goal-naming'), clinical.id('clinician')),
  ).toMatchObject([{ description: 'Names rooms' }]);
  await press('Save edits');
  await screen.findByRole('button', { name: 'Save & Add Targets Later' });
});

it('lists each name once, preferring the target that is in the care plan', () => {
  const own = (id: string, description: string) => ({
    id,
    description,
    formOfMeasure: 'DTT',
    status: 'Active' as const,
    achievementStatusId: null,
    detailType: '',
    sortOrder: 0 as const,
    carePlanTargetId: null,
    sdInstructions: null,
    instructions: null,
    requiredMaterial: null,
    authorId: 'me',
  });
  // "Claps" is taken from the plan as g3, so d1 drops out. "waves " and "Waves" count as one name,
  // and d3 wins over d2 because g1 was made from it. "Bows" has no own counterpart and stays as
  // g2.
  const rows = mergeTargetRows(
    [own('d1', 'Claps'), own('d2', 'waves '), own('d3', 'Waves')],
    [
      { goalId: 'g1', planDefGoalId: 'd3', description: 'Waves' },
      { goalId: 'g2', planDefGoalId: 'of another author', description: 'Bows' },
      { goalId: 'g3', planDefGoalId: null, description: 'Claps' },
    ],
  );
  // Targets with no own library row go by their plan id, while d3 keeps its library id and points
  // to g1 through carePlanTargetId.
  expect(rows.map(({ id, carePlanTargetId }) => [id, carePlanTargetId])).toEqual([
    ['g2', 'g2'],
    ['g3', 'g3'],
    ['d3', 'g1'],
  ]);
});
