// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { addPromptLevels } from '../../../queries/targets/promptingWorkflow';
import { saveTargetSettings } from '../../../queries/targets/saveTargetSettings';
import { loadTargetConfig } from '../../../queries/targets/targetConfig';
import { changeTargetPhase } from '../../../queries/targets/targetPhases';
import {
  listTargetProviderIds,
  updateTargetAssignedProviders,
} from '../../../queries/targets/targetProviders';
import { loadFromBundledDb } from '../../../services/observations/loading/loadFromBundledDb';
import { syncService } from '../../../services/sync/syncService';
import {
  loadPhaseProgressionConfig,
  savePhaseProgressionConfig,
} from '../../../services/targets/phases/phaseRuleStorage';
import { defaultPhaseProgressionConfig } from '../../../services/targets/phases/phaseRules';
import { CloneTargetScreen } from './CloneTargetScreen';
import { LibraryTargetConfigScreen } from './LibraryTargetConfigScreen';
import { PromptingWorkflowConfigScreen } from './PromptingWorkflowConfigScreen';
import { PromptLibraryScreen } from './PromptLibraryScreen';
import { QuickChangePhaseScreen } from './QuickChangePhaseScreen';
import { TargetConfigurationScreen } from './TargetConfigurationScreen';
import { TaskAnalysisStepsConfigScreen } from './TaskAnalysisStepsConfigScreen';

/**
 * `clinical` is the database behind the screens: `id` turns a short name such as 'mia-trials' into
 * the id of its row, `rows` runs SQL, and `queued` lists the changes that wait to be sent. Tests
 * write through it to play a colleague or another device.
 */
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * Replaces the whole text in one change event and sends no keys, so tests that need Enter fire it
 * themselves. It doesn't wait either: the field has to be on the screen already.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
/** Opens the picker of a row and chooses the option. */
async function pick(label: string, option: string) {
  // The select is there only after this press, and its options are awaited because they may load
  // later. The option is found by its text, but the change event needs its value.
  await press(`${label}, open picker`);
  const select = screen.getByRole<HTMLSelectElement>('combobox', { name: label });
  const { value } = await within(select).findByRole<HTMLOptionElement>('option', { name: option });
  fireEvent.change(select, { target: { value } });
}
/** The screen below is told once the edits are stored. */
const isStored = () => screen.findByText(/"historyRefreshNeeded":true/);
/**
 * Undefined once the row is deleted.
 */
const targetRow = async (id: string) => (await clinical.rows('SELECT * FROM msemr_goal WHERE id = ?', id))[0];
/**
 * The table holds other measures of a target too, such as its scores, so the steps are picked by
 * their measure. The order is that of the sequence, which lets tests compare positions.
 */
const stepsOf = (id: string) =>
  clinical.rows<{ id: string; text: string }>(
    `SELECT id, kvtemr_detailtext AS text FROM kvtemr_goaltarget
     WHERE kvtemr_goalid_id = ? AND kvtemr_measure_id = ? ORDER BY kvt_sequence`,
    id,
    clinical.id('STEP'),
  );
/**
 * Matches rows that carry the target's id, so prompts that all targets share, such as Gesture,
 * don't appear in the result.
 */
const levelsOf = (id: string) =>
  clinical.rows<{ name: string }>(
    `SELECT kvt_name AS name FROM kvt_promptlevel WHERE kvt_target_id = ? AND kvt_sequence < 1000
     ORDER BY kvt_sequence`,
    id,
  );
/**
 * The inner join gives no row when the target has no active prompt, and the result is then
 * undefined.
 */
const activePromptOf = async (id: string) =>
  (
    await clinical.rows<{ name: string }>(
      'SELECT level.kvt_name AS name FROM msemr_goal g JOIN kvt_promptlevel level ON level.id = g.kvt_activeprompt_id WHERE g.id = ?',
      id,
    )
  )[0]?.name;

it('edits a target: what changed is stored, the rest is left alone', async () => {
  const targetId = clinical.id('mia-trials');
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  await press('Configuration tab');
  type('Target name', 'Names colours');
  await pick('Minimum Trials', '8');
  // The stored number of expected trials is below 8, so the form has a problem and `canSave` is
  // false. Raising the expected trials to 10 resolves it, as 8 is no longer above them.
  await screen.findByText('The number of minimum trials cannot exceed the number of expected trials.');
  expect(screen.getByRole('button', { name: 'Save configuration' }).ariaDisabled).toBe('true');
  await pick('Expected Trials', '10');
  await press('Save configuration');
  // The button goes once nothing is left to save, which is after the write and the reload. After a
  // failure the edits would stay and this would time out, so the rows can be read from here on.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
  expect(await targetRow(targetId)).toMatchObject({
    msemr_name: 'Names colours',
    kvt_minimumtrials: 8,
    kvt_expectedtrials: 10,
  });
  // Three columns changed in one update, and nothing else was queued: no write for providers,
  // steps or phase rules that were not touched.
  expect(await clinical.queued()).toEqual(['update msemr_goal']);
});

it('assigns everybody without taking off a provider whom the device cannot list', async () => {
  const targetId = clinical.id('mia-trials');
  // No provider has this id, so the list on the screen cannot show it, and 'Select all' cannot
  // tick it.
  const unlisted = 'a-provider-elsewhere';
  await updateTargetAssignedProviders(targetId, [unlisted]);
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  await press('Configuration tab');
  await press(/^Assign to/);
  fireEvent.click(await screen.findByRole('checkbox', { name: 'Select all' }));
  await press('Done');
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
  // The order doesn't matter, but the unlisted id has to be there still. Storing just the ticked
  // providers would have lost it.
  expect(await listTargetProviderIds(targetId)).toEqual(
    expect.arrayContaining([unlisted, clinical.id('clinician'), clinical.id('supervisor')]),
  );
});

it('asks for mastery criteria again when phases no longer change by rules', async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  const targetId = clinical.id('mia-future');
  // With stored rules the phases change by themselves, which is the state that the choice of
  // 'Count' below ends. The minimum count can then be entered and has to be stored.
  await savePhaseProgressionConfig({ kind: 'target', targetId }, defaultPhaseProgressionConfig());
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  // This target shows its configuration at once, so no tab is pressed first as with 'mia-trials'.
  await pick('Form of Measure', 'Count');
  await pick('Minimum Count', '7');
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
  expect((await loadTargetConfig(targetId))?.minimumCount).toBe(7);
});

it('keeps the form of measure with which a colleague recorded data meanwhile', async () => {
  // Has to stand before the render, since it records the listeners that the screen registers while
  // mounting. The real method still runs.
  const report = vi.spyOn(syncService, 'onStatusChange');
  const targetId = clinical.id('mia-future');
  await saveTargetSettings({ kind: 'target', id: targetId }, { formOfMeasure: 'DTT' }, '2026-01-01');
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  await pick('Form of Measure', 'Count');
  await pick('Minimum Count', '7');
  // Any observation of another target serves as a template. Stored below under a new id and this
  // target's id, it makes the target one with data while the form is open.
  const [recorded] = await clinical.rows(
    'SELECT * FROM msemr_observation WHERE kvt_target_id = ? LIMIT 1',
    clinical.id('mia-trials'),
  );
  await clinical.put('msemr_observation', { ...recorded, id: 'first', kvt_target_id: targetId });
  act(() => {
    // The first argument of each recorded call is a listener. Calling it with 'completed' plays
    // the end of a sync, upon which the form reloads.
    for (const [onStatus] of report.mock.calls) onStatus('completed');
  });
  // Nobody pressed save. The data lock the form of measure, so that edit no longer counts, nor
  // does the count that was entered for it, and the form has nothing left to save.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
});

describe('a colleague changes the target while its form is open', () => {
  beforeEach(() => {
    // Replaces the push, so writes made here as the colleague or through the form start no sync.
    // The reload then comes when a test calls what `open` returned, and not before.
    vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  });

  /** Opens the form; gives what brings the colleague's changes. */
  async function open(targetId: string) {
    const report = vi.spyOn(syncService, 'onStatusChange');
    renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
    await press('Configuration tab');
    return () =>
      act(() => {
        // The calls are read when the returned function runs, not when the form opens, so
        // listeners that were registered in between are told as well.
        for (const [onStatus] of report.mock.calls) onStatus('completed');
      });
  }
  // Holds also when the edits fell away without a press on save, which the test about a score and
  // a count relies on.
  const isSaved = () =>
    waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());

  /** Closes the sheet that was opened last: those before it still fade out. */
  async function finish() {
    const buttons = await screen.findAllByRole('button', { name: 'Done' });
    fireEvent.click(buttons.at(-1) as HTMLElement);
  }

  it('and what both did is stored', async () => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const targetId = clinical.id('mia-trials');
    const colleague = clinical.id('supervisor');
    const owner = { kind: 'target', targetId } as const;
    const rules = defaultPhaseProgressionConfig(targetId);
    // Starts from the default rules, no providers and no techniques, so whatever is found at the
    // end was put there by one of the two people.
    await savePhaseProgressionConfig(owner, rules);
    await updateTargetAssignedProviders(targetId, []);
    await saveTargetSettings(
      { kind: 'target', id: targetId },
      { interventionTechniqueIds: [] },
      '2026-01-01',
    );
    const sync = await open(targetId);

    await press(/^Assign to/);
    fireEvent.click(await screen.findByRole('checkbox', { name: 'Ada Moss' }));
    // Written while the sheet is still open and with no sync yet: the form doesn't know of this
    // provider when the own choice is finished.
    await updateTargetAssignedProviders(targetId, [colleague]);
    await finish();
    await press(/^Intervention Techniques/);
    fireEvent.click(await screen.findByRole('checkbox', { name: 'Modeling' }));
    await finish();
    await press('Moves back to Active, Below 80% across 2 consecutive sessions');
    await pick('In a row', '4');
    await finish();
    const technique = { interventionTechniqueIds: [clinical.id('Reinforcement')] };
    await saveTargetSettings({ kind: 'target', id: targetId }, technique, '2026-01-01');
    // The colleague changes another rule than the one edited here: the count for 'mastered'
    // becomes 9, while the form holds 4 for the way back to Active.
    await savePhaseProgressionConfig(owner, {
      ...rules,
      rules: rules.rules.map((rule) => (rule.changeTo === 'mastered' ? { ...rule, count: 9 } : rule)),
    });
    sync();
    // Waits until the reload has brought the colleague's technique in; the own edit must now lie
    // over the new values, not over those the form was opened with.
    await screen.findByRole('button', { name: /^Intervention Techniques: .*Reinforcement/ });
    await press('Save configuration');
    await isSaved();
    // Both providers are there: the own tick is stored as an addition, not as the whole list,
    // which was empty when the form opened. The techniques below behave the same way.
    expect((await listTargetProviderIds(targetId)).sort()).toEqual(
      [clinical.id('clinician'), colleague].sort(),
    );
    expect((await loadTargetConfig(targetId))?.interventionTechniques.sort()).toEqual([
      'Modeling',
      'Reinforcement',
    ]);
    // The rules are one field: those of who saves last.
    const counts = (await loadPhaseProgressionConfig(owner)).rules.map(({ count }) => count);
    // The 4 replaced the 2 of the default rule. The colleague's 9 is gone, since the rules are
    // saved as a whole. Sorting as text is good enough for single digits.
    expect(counts.sort()).toEqual([1, 3, 3, 3, 4]);
  });

  it('and removes it: the save says so', async () => {
    const id = clinical.id('mia-future');
    await open(id);
    type('Instructions', 'Use the cards.');
    // No sync follows, so the form still shows the target and lets it be saved. The save itself
    // has to notice that the row is gone.
    await clinical.rows('DELETE FROM msemr_goal WHERE id = ?', id);
    await press('Save configuration');
    await waitFor(() =>
      expect(screens.alerts.last()?.message).toBe('This target was removed in the meantime.'),
    );
    // Comes from the reload after the failed save, which finds no target any more.
    await screen.findByText('Target not found.');
  });

  it('and a score is not taken for a count', async () => {
    const owner = { kind: 'target', id: clinical.id('mia-future') } as const;
    // The mastery threshold holds a score or a count, depending on the form of measure: 80 is a
    // percentage here, and the colleague's 7 below is a count.
    await saveTargetSettings(owner, { formOfMeasure: 'DTT', masteryThreshold: 80 }, '2026-01-01');
    const sync = await open(owner.id);
    await pick('Minimum Score', '90%');
    const count = { formOfMeasure: 'SkillAcquisitionCount', masteryThreshold: 7 };
    await saveTargetSettings(owner, count, '2026-01-01');
    sync();
    // Save was never pressed. The edit of 90 belonged to a score, and over a count it would demand
    // 90 of something, so it has to fall away with the change of measure.
    await isSaved();
    expect(await screen.findByRole('button', { name: /^Minimum Count/ })).toBeTruthy();
    expect((await loadTargetConfig(owner.id))?.minimumCount).toBe(7);
  });

  it('and a text that both have changed is that of who saves last', async () => {
    const targetId = clinical.id('mia-trials');
    const sync = await open(targetId);
    type('Instructions', 'Use the cards.');
    // Instructions are changed by both, the material by the colleague alone. The first tests who
    // wins, the second that a save leaves untouched fields as they are.
    await saveTargetSettings(
      { kind: 'target', id: targetId },
      { instructions: 'Never use the red cards: allergy.', requiredMaterial: 'Cards' },
      '2026-01-01',
    );
    sync();
    // Shows that the reload has landed. Saving earlier would not test edits that lie over newer
    // values.
    await screen.findByDisplayValue('Cards');
    await press('Save configuration');
    await isSaved();
    expect(await targetRow(targetId)).toMatchObject({
      kvt_instructions: 'Use the cards.',
      kvt_requiredmaterial: 'Cards',
    });
  });
});

it('sets how long a rate is observed, without which a session takes no data for it', async () => {
  const targetId = clinical.id('mia-future');
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  await pick('Form of Measure', 'Rate');
  await press('Observation Period, open picker');
  fireEvent.change(screen.getByLabelText('Observation Period minutes'), { target: { value: '5' } });
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
  // Entered in minutes and stored in seconds: 5 × 60 = 300.
  expect((await loadTargetConfig(targetId))?.observationPeriod).toBe(300);
  // The other way to set the period: the rate is observed for as long as the session lasts. The
  // form takes this second edit on top of what it has just saved.
  fireEvent.click(screen.getByRole('switch', { name: 'Session duration toggle' }));
  await press('Save configuration');
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Save configuration' })).toBeNull());
  expect((await loadTargetConfig(targetId))?.isSessionDuration).toBe(true);
});

it('keeps the phase of a target that is taught when its configuration has a gap', async () => {
  const targetId = clinical.id('mia-trials');
  // Takes the techniques off a target that is already taught, which leaves the gap. It must not
  // set the target back: the status stays Active and data can still be added, while the
  // configuration names what is needed.
  await saveTargetSettings({ kind: 'target', id: targetId }, { interventionTechniqueIds: [] }, '2026-01-01');
  renderRoute('TargetConfiguration', { targetId, canEditCarePlan: true }, TargetConfigurationScreen);
  await screen.findByLabelText('Target status: Active');
  await screen.findByRole('button', { name: 'Add data' });
  await press('Configuration tab');
  await screen.findByText('Missing: Intervention techniques');
});

it('shows a target to who may not edit the care plan, and lets nothing change', async () => {
  // Without `canEditCarePlan` in the params the user counts as no editor, though the role set up
  // above is that of a supervisor.
  renderRoute('TargetConfiguration', { targetId: clinical.id('mia-trials') }, TargetConfigurationScreen);
  await press('Configuration tab');
  // The line of a field would cut a long name off.
  expect(screen.queryByLabelText('Target name')).toBeNull();
  // The text of label and value run together without a space, so this proves that the name is
  // shown as plain text next to its label.
  expect(screen.getByText('Target').parentElement?.textContent).toBe('TargetNames colors');
  expect(screen.queryByRole('button', { name: 'Remove target' })).toBeNull();
  expect(screen.queryByRole('button', { name: /^Add (data|comment)/ })).toBeNull();
});

// The second target has data and can be removed all the same, since `canRemove` asks only for
// active data. The question is read but not answered, so nothing is deleted.
it.each([
  ['mia-future', 'Are you sure you want to remove this target?'],
  ['mia-baseline', 'Are you sure you want to remove this target and all data collected for it?'],
])('asks before %s is removed, and names the data that go with it', async (target, question) => {
  const params = { targetId: clinical.id(target), canEditCarePlan: true };
  renderRoute('TargetConfiguration', params, TargetConfigurationScreen);
  await press('Configuration tab');
  await press('Remove target');
  expect(screens.alerts.last()?.message).toBe(question);
});

it('tells that the phase rules of a chain wait until all steps are taught', async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  const isTold = async (target: string) => {
    // The helper renders twice within one test. Without this the first screen would stay, and its
    // notice could be found for the second target.
    cleanup();
    const params = { targetId: clinical.id(target), canEditCarePlan: true };
    renderRoute('TargetConfiguration', params, TargetConfigurationScreen);
    await press('Configuration tab');
    // Waits for the part of the form where the notice would stand. Otherwise its absence could
    // just mean that nothing has loaded.
    await screen.findByRole('switch', { name: 'Automatic phase progression' });
    return screen.queryByText('Applies once all steps are taught.') !== null;
  };
  expect(await isTold('mia-chain')).toBe(true);
  expect(await isTold('mia-steps')).toBe(false);
});

it('changes the phase only to one that is in reach', async () => {
  const targetId = clinical.id('mia-mastered');
  // The last argument puts a route below the screen, to which it returns after storing. `isStored`
  // reads the params that route has been given.
  renderRoute('QuickChangePhase', { targetId }, QuickChangePhaseScreen, [
    { name: 'TargetConfiguration', params: { targetId } },
  ]);
  // A mastered target cannot go back to Baseline, but Active is open to it, as the press below
  // shows.
  expect((await screen.findByRole('button', { name: 'Baseline' })).ariaDisabled).toBe('true');
  await press('Active');
  await isStored();
  expect((await targetRow(targetId))?.kvtemr_lifecyclestatus).toBe('Active');
});

it('offers the phases that are in reach once a session has recorded data meanwhile', async () => {
  const landSync = catchSyncs();
  const targetId = clinical.id('mia-trials');
  // The params claim that there are no data, while the database holds observations for this
  // target. The screen starts from the params and has to correct itself when the sync lands.
  const params = { targetId, hasData: false, hasActiveData: false };
  renderRoute('QuickChangePhase', params, QuickChangePhaseScreen);
  const future = () => screen.findByRole('button', { name: 'Future' });
  // An enabled button may carry no aria-disabled at all, so this rules out 'true' instead of
  // asking for 'false'.
  expect((await future()).ariaDisabled).not.toBe('true');
  landSync();
  await waitFor(async () => expect((await future()).ariaDisabled).toBe('true'));
});

it('moves a target into the phase that is shown when a colleague has changed it since', async () => {
  const targetId = clinical.id('mia-trials');
  renderRoute('QuickChangePhase', { targetId }, QuickChangePhaseScreen, [
    { name: 'TargetConfiguration', params: { targetId } },
  ]);
  await screen.findByRole('button', { name: 'Active' });
  // Changes the phase behind the open screen, with no sync to tell it. Active still looks like the
  // current phase there, yet pressing it has to write and not be skipped as no change.
  await changeTargetPhase(targetId, 'OnHold');
  await press('Active');
  await isStored();
  expect((await targetRow(targetId))?.kvtemr_lifecyclestatus).toBe('Active');
});

it('clones a target once, however often the button is pressed', async () => {
  const targetId = clinical.id('mia-trials');
  renderRoute('CloneTarget', { targetId, canEditCarePlan: true }, CloneTargetScreen);
  await screen.findByLabelText('Target name');
  type('Target name', 'Names more colors');
  const save = screen.getByRole('button', { name: 'Save' });
  // The second click comes with no wait in between, while the first clone is still being stored.
  // It has to be ignored, or two targets of the same name would be found below.
  fireEvent.click(save);
  fireEvent.click(save);
  // From here the new target would open over whatever lies below.
  expect(screen.getByRole('button', { name: 'Cancel' }).ariaDisabled).toBe('true');
  // Waits until the screen has moved on to a target's configuration, which happens after the clone
  // is stored.
  await screen.findByText(/^TargetConfiguration /);
  const clones = await clinical.rows("SELECT id FROM msemr_goal WHERE msemr_name = 'Names more colors'");
  expect(clones).toHaveLength(1);
});

it('changes the steps of a task analysis and how they are chained', async () => {
  const targetId = clinical.id('mia-steps');
  // Recorded answers would fix the steps, and neither removing nor moving would be offered.
  await clinical.rows('DELETE FROM kvt_goaltargetobservation');
  const [water, soap, dry] = await stepsOf(targetId);
  renderRoute('TaskAnalysisStepsConfig', { targetId, chaining: 0 }, TaskAnalysisStepsConfigScreen, [
    { name: 'TargetConfiguration', params: { targetId } },
  ]);
  await press('Remove step 2');
  // After the removal the list is water, dry. The second 'Move up' button belongs to dry, so the
  // order becomes dry, water, and 'Step 1' below renames dry.
  fireEvent.click(screen.getAllByRole('button', { name: 'Move up' })[1] as HTMLElement);
  type('Step 1', 'Dry your hands');
  await press('Add step');
  type('Step 3', 'Hang up the towel');
  // Enter in the last step opens another one below, so 'Step 4' can be typed into without pressing
  // 'Add step' again.
  fireEvent.keyDown(screen.getByLabelText('Step 3'), { key: 'Enter' });
  type('Step 4', 'Turn off the light');
  fireEvent.keyDown(screen.getByLabelText('Step 4'), { key: 'Enter' });
  await screen.findByLabelText('Step 5');
  await pick('Chaining', 'Forward chaining');
  await press('Save');
  await isStored();
  const steps = await stepsOf(targetId);
  // Moved and renamed steps keep their ids: they are updated in place, not deleted and created
  // anew. Only the two typed steps get new rows.
  expect(steps.slice(0, 2)).toEqual([
    { id: dry?.id, text: 'Dry your hands' },
    { id: water?.id, text: water?.text },
  ]);
  expect(steps.map(({ id }) => id)).not.toContain(soap?.id);
  // Enter in step 4 had opened an empty step 5. It is not stored, so just two steps follow the
  // first two.
  expect(steps.slice(2).map(({ text }) => text)).toEqual(['Hang up the towel', 'Turn off the light']);
  const changes = await clinical.rows<{ label: string }>(
    "SELECT kvtemr_valuetext AS label FROM msemr_observation WHERE kvt_target_id = ? AND kvtemr_valuetext LIKE '%chaining'",
    targetId,
  );
  // A change of chaining is recorded as an observation of the target. Exactly one is expected, for
  // the one choice that was made.
  expect(changes).toEqual([{ label: 'Forward chaining' }]);
});

it('shows the steps as another tab has changed them, until somebody edits them here', async () => {
  const landSync = catchSyncs();
  const targetId = clinical.id('mia-steps');
  await clinical.rows('DELETE FROM kvt_goaltargetobservation');
  renderRoute('TaskAnalysisStepsConfig', { targetId, chaining: 0 }, TaskAnalysisStepsConfigScreen, [
    { name: 'TargetConfiguration', params: { targetId } },
  ]);
  const [water, soap] = await stepsOf(targetId);
  const rename = (id: string | undefined, text: string) =>
    clinical.rows('UPDATE kvtemr_goaltarget SET kvtemr_detailtext = ? WHERE id = ?', text, id ?? '');
  await screen.findByDisplayValue(water?.text ?? '');
  // Nothing has been edited yet, so the sync may replace what is shown. The new text appears in
  // the field without any action here.
  await rename(water?.id, 'Open the tap');
  landSync();
  await screen.findByDisplayValue('Open the tap');
  type('Step 1', 'Open the cold tap');
  // This time no sync is played, so the open form holds the old text of step 2. Saving must write
  // the edited step and leave this one alone, or the new text would be lost.
  await rename(soap?.id, 'Fetch the soap');
  await press('Save');
  await isStored();
  expect((await stepsOf(targetId)).slice(0, 2).map(({ text }) => text)).toEqual([
    'Open the cold tap',
    'Fetch the soap',
  ]);
});

it('fixes the steps once a session has recorded answers to them meanwhile', async () => {
  const landSync = catchSyncs();
  const targetId = clinical.id('mia-steps');
  // The params say that no data exist, but unlike in the tests above the recorded answers were not
  // deleted. The sync makes the screen look again, and the steps can then no longer be removed.
  renderRoute('TaskAnalysisStepsConfig', { targetId, hasData: false }, TaskAnalysisStepsConfigScreen);
  await screen.findByRole('button', { name: 'Remove step 1' });
  landSync();
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Remove step 1' })).toBeNull());
});

it('renames the steps on which data were recorded, and adds others behind them', async () => {
  const targetId = clinical.id('mia-steps');
  const recorded = await stepsOf(targetId);
  renderRoute('TaskAnalysisStepsConfig', { targetId, hasData: true }, TaskAnalysisStepsConfigScreen, [
    { name: 'TargetConfiguration', params: { targetId } },
  ]);
  await press('Add step');
  expect(screen.queryByRole('button', { name: /^(Remove step 1|Move up)/ })).toBeNull();
  type('Step 4', 'Hang up the towel');
  // Enter in a recorded step must not open a new one, since that would stand between steps that
  // data refer to. New steps go to the end.
  fireEvent.keyDown(screen.getByLabelText('Step 1'), { key: 'Enter' });
  expect(screen.queryByLabelText('Step 5')).toBeNull();
  await press('Save');
  await isStored();
  const steps = await stepsOf(targetId);
  // The recorded steps come back with the same ids, texts and order; the new one stands behind
  // them with an id of its own.
  expect(steps).toEqual([...recorded, { id: expect.any(String), text: 'Hang up the towel' }]);
});

it('adds prompts from the library, orders and removes them', async () => {
  const targetId = clinical.id('mia-trials');
  for (const name of ['Picture', 'Mirror', 'Touch']) {
    // The name also serves as the id, which is enough for rows that live within this test.
    await clinical.put('kvt_promptleveldefinition', { id: name, kvt_name: name, statecode: 'Active' });
  }
  renderRoute('PromptLibrary', { targetId }, PromptLibraryScreen);
  for (const name of ['Picture', 'Mirror', 'Touch']) {
    fireEvent.click(await screen.findByRole('checkbox', { name }));
  }
  await press('Save');
  await isStored();
  // Ticked as Picture, Mirror, Touch, but stored in alphabetical order: the order of the clicks
  // doesn't count.
  expect(await levelsOf(targetId)).toEqual([{ name: 'Mirror' }, { name: 'Picture' }, { name: 'Touch' }]);

  cleanup();
  renderRoute('PromptingWorkflowConfig', { targetId }, PromptingWorkflowConfigScreen);
  await screen.findByText('Prompts fade in this order: Mirror → Picture → Touch → Independent');
  // This is a check in itself: getByRole throws if the button isn't there.
  screen.getByRole('button', { name: 'Add from library' });
  // They are listed the other way round.
  await press('Remove Mirror');
  // With Mirror gone the list shows Touch above Picture. Moving the first one down gives Picture,
  // Touch on the screen, which read from the bottom is the order Touch, Picture that is stored.
  fireEvent.click(screen.getAllByRole('button', { name: 'Move down' })[0] as HTMLElement);
  await press('Save');
  await waitFor(async () =>
    expect(await levelsOf(targetId)).toEqual([{ name: 'Touch' }, { name: 'Picture' }]),
  );
  // Touch is now the first prompt in the order of fading and becomes the active one. It is awaited
  // on its own, as it may be written after the levels.
  await waitFor(async () => expect(await activePromptOf(targetId)).toBe('Touch'));
});

it.each(['Most to Least', 'Least to Most', null])('orders prompts as sessions do: %s', async (strategy) => {
  const targetId = clinical.id('mia-prompted');
  const prompts = ['Mirror', 'Picture', 'Touch'];
  await addPromptLevels(
    targetId,
    prompts.map((name) => ({ name, description: null, scoreAsCorrect: false })),
  );
  // They stood among those that all targets share.
  await clinical.rows('UPDATE kvt_promptlevel SET kvt_sequence = kvt_sequence - 5 WHERE kvt_sequence > 5');
  renderRoute('PromptingWorkflowConfig', { targetId }, PromptingWorkflowConfigScreen);
  await screen.findByText('Mirror');
  // With null the stored order is saved as it is shown. With a strategy one prompt is also moved,
  // so the order cannot come from the strategy alone.
  if (strategy) {
    await pick('Strategy', strategy);
    fireEvent.click(screen.getAllByRole('button', { name: 'Move down' })[0] as HTMLElement);
  }
  const names = [...prompts, 'Full Physical', 'Partial Physical', 'Gesture', 'Independent', 'Incorrect'];
  // The matches come in the order of the document, which is the order on the screen. The count
  // that is checked next makes sure that no name is left out or found twice before the orders are
  // compared.
  const shown = screen.getAllByText((text) => names.includes(text)).map(({ textContent }) => textContent);
  expect(shown).toHaveLength(names.length);
  await press('Save');
  await isStored();
  const { items } = await loadFromBundledDb(clinical.id('session-today-1300'));
  const target = items.find(({ id }) => id === targetId);
  // Not every kind of item in a session has prompt levels. If the target isn't found, the empty
  // list makes the comparison below fail instead of passing unnoticed.
  const offered = target && 'promptLevels' in target ? target.promptLevels : [];
  // Sessions call the last answer 'No' where this screen says 'Incorrect', so the name is
  // translated before comparing.
  expect(offered?.map(({ name }) => (name === 'No' ? 'Incorrect' : name))).toEqual(shown);
});

it('shows the prompt level that sessions use: that of the newest change', async () => {
  const targetId = clinical.id('mia-trials');
  // Dated far ahead, so it is newer than any change the test data hold. The target's own row is
  // not touched, so showing Gesture proves that the newest change decides.
  await clinical.put('kvt_promptlifecycleactivity', {
    id: 'of another device',
    kvt_target_id: targetId,
    kvt_promptlevel_id: clinical.id('prompt-gesture'),
    kvt_changedon: '2099-01-01 10:00:00',
  });
  renderRoute('PromptingWorkflowConfig', { targetId }, PromptingWorkflowConfigScreen);
  await press('Active Prompt, open picker');
  const { selectedOptions } = screen.getByRole<HTMLSelectElement>('combobox', { name: 'Active Prompt' });
  expect(selectedOptions[0]?.text).toBe('Gesture');
});

it('stores no prompt level that was chosen and given up for prompts that fade within a trial', async () => {
  const targetId = clinical.id('mia-prompted');
  const before = await activePromptOf(targetId);
  renderRoute('PromptingWorkflowConfig', { targetId }, PromptingWorkflowConfigScreen);
  await pick('Prompts Fade', 'Across Sessions');
  // Picks a prompt other than the current one. Choosing the same one would let the test pass even
  // if the choice were stored.
  await pick('Active Prompt', before === 'Gesture' ? 'Partial Physical' : 'Gesture');
  await pick('Prompts Fade', 'Within Trials');
  // An unrelated change, so that there is something to save after the prompt was given up.
  await pick('Strategy', 'Least to Most');
  await press('Save');
  await isStored();
  expect(await activePromptOf(targetId)).toBe(before);
});

it('fills the default configuration in from a target, and saves it after a look', async () => {
  await clinical.put('msemr_plandefinitiongoal', { id: 'colors', msemr_name: 'Colors', statuscode: '1' });
  const params = {
    planDefGoalId: 'colors',
    carePlanId: clinical.id('mia'),
    prefillFromTargetId: clinical.id('mia-trials'),
  };
  renderRoute('LibraryTargetConfig', params, LibraryTargetConfigScreen);
  await screen.findByRole('button', { name: 'Minimum Score, open picker' });
  // Filling in is a draft: nothing is queued until save is pressed.
  expect(await clinical.queued()).toEqual([]);
  await press('Save');
  await isStored();
  const details = await clinical.rows(
    `SELECT measure.msemr_code AS code, detail.kvtemr_detailinteger AS value FROM msemr_plandefinitiongoaltarget detail
     JOIN msemr_codeableconcept measure ON measure.id = detail.msemr_goalmeasure_id
     WHERE detail.kvtemr_goalid_id = 'colors' ORDER BY code`,
  );
  // The two criteria of 'mia-trials', a score of 80 over 3 sessions in a row, are now details of
  // the library target.
  expect(details).toEqual([
    { code: 'Consecutive-Sessions', value: 3 },
    { code: 'DTT', value: 80 },
  ]);
});

it('adds a prompt whose name was just typed', async () => {
  const targetId = clinical.id('mia-trials');
  renderRoute('PromptLibrary', { targetId }, PromptLibraryScreen);
  await press('Add prompt');
  const input = await screen.findByPlaceholderText('Name of the prompt');
  fireEvent.change(input, { target: { value: 'Tap the shoulder' } });
  // Leaving the field adds the prompt, with no Enter. Save is clicked right after it without
  // waiting, so it has to include a prompt that is still being added.
  act(() => input.blur());
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  await isStored();
  expect(await levelsOf(targetId)).toEqual([{ name: 'Tap the shoulder' }]);
});

it('keeps the name of a new prompt that could not be added', async () => {
  renderRoute('PromptLibrary', { targetId: clinical.id('mia-trials') }, PromptLibraryScreen);
  await press('Add prompt');
  const input = await screen.findByPlaceholderText('Name of the prompt');
  fireEvent.change(input, { target: { value: 'Gesture' } });
  // Only the next transaction fails, and it is set up after the screen has opened, so it hits the
  // adding of the prompt.
  vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
  fireEvent.keyDown(input, { key: 'Enter' });
  await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/^Could not add the prompt/));
  // The name is still in its field, so the user can try again without typing it anew.
  await screen.findByDisplayValue('Gesture');
});
