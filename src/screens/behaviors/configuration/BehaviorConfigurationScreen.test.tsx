// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
} from '../../../config/measures';
import { databaseService } from '../../../database/databaseService';
import { loadTargetStatus } from '../../../queries/targets/loadTargetStatus';
import { syncService } from '../../../services/sync/syncService';
import { BehaviorConfigurationScreen } from './BehaviorConfigurationScreen';

/**
 * Set up once for the whole file; `clinical` signs in, looks up ids and runs SQL on the database
 * behind the screens. The tests use both to compare what the screen shows with what is stored.
 */
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * Signs in, shows the screen for the named objective and returns its id. It doesn't wait for the
 * read of the configuration, so a test has to await something on the form, such as
 * `findByText('Maximum Count')`, before it looks at fields synchronously. The two extra routes
 * give the screen somewhere to return to: the removal test expects `ObjectiveDetails` to be gone
 * and `BehaviorDetails` to show.
 */
function open(objective: string) {
  clinical.signIn('supervisor');
  const behaviorId = clinical.id(objective);
  renderRoute(
    'BehaviorConfiguration',
    { behaviorId, patientId: clinical.id('mia'), canEditCarePlan: true },
    BehaviorConfigurationScreen,
    [{ name: 'BehaviorDetails' }, { name: 'ObjectiveDetails' }],
  );
  return behaviorId;
}
const save = () => screen.getByRole('button', { name: 'Save configuration' });
/**
 * `save` throws when the button isn't rendered, so this can be asked only while the form or its
 * header is on the screen.
 */
const canSave = () => save().ariaDisabled !== 'true';
/**
 * Takes two presses: the first opens the field whose label starts with "Phase: ", whatever the
 * current phase is, and the second picks the option by its text.
 */
const choosePhase = async (phase: string) => {
  await press(/^Phase: /);
  await press(phase);
};
/**
 * Returns the values of all rows for this measure, not just the first. An expectation such as
 * `toEqual([5])` therefore also fails if a save adds a second row beside the old one. The column
 * is lowered for the comparison, so the measure id has to be passed in lower case.
 */
const integerOf = async (objectiveId: string, measureId: string) =>
  (
    await clinical.rows<{ value: number }>(
      `SELECT kvtemr_detailinteger AS value FROM kvtemr_goaltarget
       WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ?`,
      objectiveId,
      measureId,
    )
  ).map(({ value }) => value);

// Changes one setting of each kind, lets the first save fail and saves again from the same form.
// The edits have to survive the failure, and the phase must end up with one new activity, not two.
it('saves every setting, and a second try after a failure repeats no change of the phase', async () => {
  const id = open('mia-throwing-frequency');
  await screen.findByText('Maximum Count');
  // Without an edit there is nothing to save.
  expect(canSave()).toBe(false);
  await press('Maximum Count, open picker');
  fireEvent.change(screen.getByRole('combobox', { name: 'Maximum Count' }), { target: { value: '5' } });
  // Opening the second picker has to close the first, which is why the combobox of Maximum Count
  // is gone on the next line.
  await press('Consecutive Weeks, open picker');
  expect(screen.queryByRole('combobox', { name: 'Maximum Count' })).toBeNull();
  fireEvent.change(screen.getByLabelText('Instructions'), { target: { value: 'Stay calm.' } });
  // The label lists the assigned names, so "Assign to: A, B" gives a team size of 2. Taken before
  // the click, it is the base for the expected number of participants.
  const teamSize = screen.getByRole('button', { name: /^Assign to: / }).ariaLabel?.split(', ').length ?? 0;
  await press(/^Assign to: /);
  // Skips the first checkbox and clicks the second. That provider has to be assigned already,
  // since the test expects one participant fewer afterwards.
  const [, firstProvider] = await screen.findAllByRole('checkbox');
  fireEvent.click(firstProvider as Element);
  await press('Done');
  await choosePhase('On hold');

  // Rejects just the next transaction; later calls reach the real database again, so the second
  // press of the button can succeed.
  vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
  await press('Save configuration');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save configuration/));
  // The button has to come back once the failed save is over, otherwise the second press would do
  // nothing.
  await waitFor(() => expect(canSave()).toBe(true));
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByText('Maximum Count')).toBeNull());

  expect(await integerOf(id, GOALTARGET_MEASURE_MAXIMUM_COUNT)).toEqual([5]);
  // This picker was opened but its value was left alone, so it must still be 2 and not the
  // stepper's `nullDefault` of 1.
  expect(await integerOf(id, GOALTARGET_MEASURE_CONSECUTIVE_WEEKS)).toEqual([2]);
  const [goal] = await clinical.rows(
    `SELECT kvt_instructions AS instructions, (SELECT count(*) FROM kvt_goallifecycleactivity gla
       WHERE gla.kvt_goal_id = g.id AND gla.kvt_lifecyclestatus = 'OnHold') AS holds,
       (SELECT count(*) FROM msemr_careteamparticipant ctp WHERE ctp.msemr_careteam_id = g.kvt_careteam_id) AS providers
     FROM msemr_goal g WHERE id = ?`,
    id,
  );
  // A second try that wrote the phase again would give `holds: 2`. With a team of 3 at the start,
  // `providers` would have to be 2.
  expect(goal).toEqual({ instructions: 'Stay calm.', holds: 1, providers: teamSize - 1 });
});

// Here the failure comes from within the database, after a transaction has begun, so it checks
// that the phase and the instructions are stored together or not at all.
it('stores all of a configuration or nothing', async () => {
  const id = open('mia-throwing-frequency');
  // Queries anew at each call, so it can be compared before the save, after the failure and after
  // the second try.
  const storedInstructions = async () =>
    (await clinical.rows('SELECT kvt_instructions AS text FROM msemr_goal WHERE id = ?', id))[0]?.text;
  fireEvent.change(await screen.findByLabelText('Instructions'), { target: { value: 'Stay calm.' } });
  await choosePhase('On hold');
  const before = await storedInstructions();
  // Aborts an update of the instructions alone. The phase is kept in a table of its own, which the
  // trigger doesn't touch, so a phase written separately would stay behind and show up in
  // `loadTargetStatus`.
  await clinical.rows(
    `CREATE TEMP TRIGGER full_disk BEFORE UPDATE OF kvt_instructions ON msemr_goal
     BEGIN SELECT RAISE(ABORT, 'disk full'); END`,
  );
  await press('Save configuration');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save configuration/));
  // Has to go before the second try, which would otherwise fail on the same update.
  await clinical.rows('DROP TRIGGER full_disk');
  expect(await storedInstructions()).toBe(before);
  expect(await loadTargetStatus(id, true)).toBe('in-progress');

  // Nothing is entered again: the form still holds both edits after the failure.
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByText('Maximum Count')).toBeNull());
  expect(await storedInstructions()).toBe('Stay calm.');
  expect(await loadTargetStatus(id, true)).toBe('on-hold');
});

// Writes a maximum count of 7 after the form has read the old one, then edits just the
// instructions. A save that wrote every field back would restore the old count.
it('keeps the settings that a colleague changed while others were edited', async () => {
  const id = open('mia-throwing-frequency');
  // Waiting for the field ensures that the form has loaded before the colleague's change is
  // stored.
  const instructions = await screen.findByLabelText('Instructions');
  await clinical.rows(
    'UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = 7 WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ?',
    id,
    GOALTARGET_MEASURE_MAXIMUM_COUNT,
  );
  fireEvent.change(instructions, { target: { value: 'Stay calm.' } });
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByText('Maximum Count')).toBeNull());
  expect(await integerOf(id, GOALTARGET_MEASURE_MAXIMUM_COUNT)).toEqual([7]);
});

it('keeps the duration type with which a colleague has recorded data meanwhile', async () => {
  // Kept in full, so the same rows can be put back after the picker has been used.
  const recorded = await clinical.rows<{ id: string }>(
    'SELECT * FROM msemr_observation WHERE kvt_target_id = ?',
    clinical.id('mia-throwing-duration'),
  );
  // With data present the Duration Type would be locked, so they have to be gone before the screen
  // opens.
  await clinical.rows('DELETE FROM msemr_observation');
  const id = open('mia-throwing-duration');
  const stored = await integerOf(id, GOALTARGET_MEASURE_DURATION_TYPE);
  await press('Duration Type, open picker');
  const picker = screen.getByRole('combobox', { name: 'Duration Type' });
  // The types are 0 and 1, so `1 - stored` is the other one: a stored 0 selects 1.
  fireEvent.change(picker, { target: { value: String(1 - Number(stored[0])) } });
  // The form still believes that there are no data; the save itself has to find them and refuse.
  for (const row of recorded) await clinical.put('msemr_observation', row);
  await press('Save configuration');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save configuration/));
  expect(await integerOf(id, GOALTARGET_MEASURE_DURATION_TYPE)).toEqual(stored);
});

// Closes the gap between a save's check for data and its write: the data arrive in a transaction
// that is already open when the save is pressed.
it('keeps the duration type also when a sync brings such data while another one is saved', async () => {
  const id = clinical.id('mia-throwing-duration');
  // Parks the observations under another target instead of deleting them, so the objective opens
  // without data and one update can bring them back.
  await clinical.rows("UPDATE msemr_observation SET kvt_target_id = 'to come' WHERE kvt_target_id = ?", id);
  open('mia-throwing-duration');
  const stored = await integerOf(id, GOALTARGET_MEASURE_DURATION_TYPE);
  await press('Duration Type, open picker');
  const picker = screen.getByRole('combobox', { name: 'Duration Type' });
  fireEvent.change(picker, { target: { value: String(1 - Number(stored[0])) } });
  // The save is pressed while this transaction is open, gets 50 turns of the event loop to read,
  // and then the rows return to the objective. A check made only before the save's own transaction
  // would miss them.
  await databaseService.transaction(async (tx) => {
    await press('Save configuration');
    // Whatever the save can read before the sync has written.
    for (let turn = 0; turn < 50; turn += 1) await new Promise((resolve) => setImmediate(resolve));
    await tx.executeSql("UPDATE msemr_observation SET kvt_target_id = ? WHERE kvt_target_id = 'to come'", [
      id,
    ]);
  });
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to save configuration/));
  expect(await integerOf(id, GOALTARGET_MEASURE_DURATION_TYPE)).toEqual(stored);
});

it('leaves alone what an objective with data or in a closed phase has', async () => {
  open('mia-throwing-duration');
  await screen.findByText('Duration Type');
  // Data lock the type of the duration, but the mastery criterion on the next line stays editable.
  expect(screen.getByRole('button', { name: 'Duration Type, open picker' }).ariaDisabled).toBe('true');
  expect(screen.getByRole('button', { name: 'Maximum Duration, open picker' }).ariaDisabled).not.toBe('true');
  expect(screen.queryByRole('button', { name: 'Remove objective' })).toBeNull();
  // Unmounts the first screen, or the queries below would also find its fields.
  cleanup();

  // A stored status of `Cancelled` is shown as the phase "Deactivated", in which the whole form is
  // read-only.
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'stopped',
    kvt_goal_id: clinical.id('mia-throwing-rate'),
    kvt_lifecyclestatus: 'Cancelled',
    kvt_changedon: new Date().toISOString(),
    statecode: 'Active',
  });
  open('mia-throwing-rate');
  expect((await screen.findByRole('button', { name: 'Phase: Deactivated' })).ariaDisabled).toBe('true');
  expect(screen.getByLabelText('Instructions')).toMatchObject({ readOnly: true });
});

it('returns to the details instead when the first data come in from a session that still runs', async () => {
  await clinical.rows('DELETE FROM msemr_observation');
  const id = open('mia-throwing-frequency');
  // Stands in for one sync and brings in the first observation, after the form has offered the
  // removal. The goal must then stay, and the button must go.
  vi.spyOn(syncService, 'sync').mockImplementationOnce(() =>
    clinical.put('msemr_observation', {
      id: 'of a technician',
      kvt_target_id: id,
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: 2,
      msemr_effectivetypedatetime: '2030-01-01T10:00:00Z',
      statecode: 'Active',
    }),
  );
  await press('Remove objective');
  await screens.alerts.press('Remove');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to remove objective/));
  expect(screen.queryByRole('button', { name: 'Remove objective' })).toBeNull();
  expect(await clinical.rows('SELECT id FROM msemr_goal WHERE id = ?', id)).toHaveLength(1);
});

it('removes an objective without data, and returns past its details', async () => {
  await clinical.rows('DELETE FROM msemr_observation');
  const id = open('mia-throwing-frequency');
  const instructions = await screen.findByLabelText('Instructions');
  fireEvent.change(instructions, { target: { value: 'Stay calm.' } });
  // The alert is not answered, so the form stays open with its edits and the removal can be tried
  // from it.
  await press('Cancel');
  expect(screens.alerts.last()).toMatchObject({ title: 'Discard Changes?' });
  // An observation without a value or a time, and with another code than a count, has to prevent
  // the removal as well.
  const recordedMeanwhile = {
    id: 'new',
    kvt_target_id: id,
    msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
  };
  await clinical.put('msemr_observation', { ...recordedMeanwhile, statecode: 'Active' });
  await press('Remove objective');
  await screens.alerts.press('Remove');
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Failed to remove objective/));

  // Once the data are gone the same form can remove the objective, so the refusal before must not
  // have closed it.
  await clinical.rows('DELETE FROM msemr_observation');
  await press('Remove objective');
  await screens.alerts.press('Remove');
  await waitFor(() => expect(screen.queryByText(/^ObjectiveDetails/)).toBeNull());
  expect(screen.getByText(/^BehaviorDetails/)).toBeTruthy();
  expect(await clinical.rows('SELECT id FROM msemr_goal WHERE id = ?', id)).toEqual([]);
});
