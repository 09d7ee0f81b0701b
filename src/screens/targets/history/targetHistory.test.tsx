// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import {
  CONDITION_CHANGE_CODE_ID,
  DTT_NO_ID,
  DTT_YES_ID,
  MANUAL_CONDITION_CHANGE_CATEGORY_ID,
  OBSERVATION_CODE_IDS,
} from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { hasUnsavedForms } from '../../../ground/platform/unsavedForms';
import { excludeObservation } from '../../../queries/observations/excludeObservation';
import { loadTargetStatus } from '../../../queries/targets/loadTargetStatus';
import { loadPromptingWorkflow, savePromptingWorkflow } from '../../../queries/targets/promptingWorkflow';
import { insertTargetComment, updateTargetComment } from '../../../queries/targets/saveTargetComment';
import { markCommentSeen } from '../../../queries/targets/targetComments';
import { loadBehaviorHistoryItems, loadTargetHistoryItems } from '../../../queries/targets/targetHistory';
import { setActivePromptLevel } from '../../../queries/targets/targetPrompts';
import { saveObservationNoteEdit } from '../../../services/observations/persistence/targetNotes';
import { syncService } from '../../../services/sync/syncService';
import { savePhaseProgressionConfig } from '../../../services/targets/phases/phaseRuleStorage';
import type { PhaseRule } from '../../../services/targets/phases/phaseRules';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { type HistoryAddOptions, historyAddActions, listHistoryAddActions } from './add/historyAddActions';
import { ConditionChangeScreen } from './change/ConditionChangeScreen';
import { PhaseChangeScreen } from './change/LifecycleChangeScreen';
import { withDay } from './change/withDay';
import {
  DTTDataPointScreen,
  DurationDataPointScreen,
  PromptDataPointScreen,
  RateDataPointScreen,
  TaskAnalysisDataScreen,
} from './dataPoint/dataPointScreens';
import { TargetCommentScreen } from './TargetCommentScreen';

const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;
/**
 * A function rather than a constant, so the id is looked up while a test runs and not while the
 * module loads.
 */
const targetId = () => clinical.id('mia-trials');
/**
 * Waits for this piece of route parameters to show up as text, which the tests take as the sign
 * that a save has finished. Rows read before that could still be the old ones.
 */
const isStored = () => screen.findByText(/"historyRefreshNeeded":true/);

beforeEach(() => {
  // Answers true for every flag, whichever is asked for. Comment reading, for one, stays undefined
  // while its flag is off.
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  clinical.signIn('supervisor');
});

// Each row gives a case name, the options that differ from the defaults below, and the labels in
// the order in which they must be listed. The two baseline rows differ only in `hasData`: a
// condition change is offered in baseline only once there is data. The last row names a behavior
// but no learner, and loses the action that adds data while keeping the other two.
it.each<[string, Partial<HistoryAddOptions>, string[]]>([
  ['a target in baseline', { normalisedStatus: 'baseline' }, ['Add baseline data', 'Add comment']],
  [
    'a target in baseline with data',
    { normalisedStatus: 'baseline', hasData: true },
    ['Add baseline data', 'Add condition change', 'Add comment'],
  ],
  [
    'a taught target',
    { normalisedStatus: 'in-progress' },
    ['Add data', 'Add condition change', 'Add comment'],
  ],
  ['a mastered target', { normalisedStatus: 'mastered' }, ['Add comment']],
  ['a target of others', { normalisedStatus: 'in-progress', canEditCarePlan: false }, []],
  [
    'an objective of ABC observations without its learner',
    { normalisedStatus: 'in-progress', formOfMeasure: 'abc', behaviorName: 'Throwing' },
    ['Add condition change', 'Add comment'],
  ],
])('offers what can be added to %s', (_case, options, labels) => {
  // The row's options are spread last, so they win over these defaults. The navigation is an empty
  // object because the actions are only listed here and none of them is run.
  const actions = historyAddActions({
    targetId: 'target',
    formOfMeasure: 'DTT',
    normalisedStatus: null,
    navigation: {} as HistoryAddOptions['navigation'],
    hasData: false,
    showComment: true,
    ...options,
  });
  expect(listHistoryAddActions(actions).map(({ label }) => label)).toEqual(labels);
});

it('lists when a behavior occurred whose rate is taken over the whole session', async () => {
  const id = clinical.id('mia-session-rate');
  const [recorded] = await loadTargetHistoryItems(id);
  const observationId = recorded?.id ?? '';
  // The time is built from local parts (months count from 0, so this is 2 March, 13:05) and stored
  // in UTC. The screen turns it back into local time, so 1:05 PM is expected in whatever time zone
  // the test runs.
  await clinical.put('msemr_observationcomponent', {
    id: 'occurrence',
    msemr_observation_id: observationId,
    msemr_valuedatetime: new Date(2026, 2, 2, 13, 5).toISOString(),
    kvt_sequence: 1,
  });
  renderRoute('RateDataPoint', { targetId: id, observationId }, RateDataPointScreen);
  await screen.findByText('Occurrence 1');
  await screen.findByText('1:05 PM');
});

it('names the steps that a trial answered, also when somebody had changed how many are taught', async () => {
  const id = clinical.id('mia-chain');
  const [recorded] = await loadTargetHistoryItems(id);
  // This change says that one step is taught, yet the screen must name steps 1–3. The range
  // therefore has to come from the steps that the trial answered, not from the number taught.
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'by rule',
    kvt_goal_id: id,
    kvt_stepstaught: 1,
    kvt_changedon: '2020-01-01 10:00:00',
    statecode: 'Active',
  });
  // Supplies the words before the dot in the expected line: the text of a condition change becomes
  // the name of the chaining.
  await clinical.put('msemr_observation', {
    id: 'chained anew',
    kvt_target_id: id,
    msemr_code_id: CONDITION_CHANGE_CODE_ID,
    kvt_category_id: MANUAL_CONDITION_CHANGE_CATEGORY_ID,
    kvtemr_valuetext: 'Backward chaining',
    msemr_effectivetypedatetime: '2019-01-01 10:00:00',
    statecode: 'Active',
  });
  renderRoute('TaskAnalysisData', { targetId: id, observationId: recorded?.id }, TaskAnalysisDataScreen);
  await screen.findByText(/^Backward chaining · Steps 1–3 scored/);
});

it('takes discrete trials by hand, one press each', async () => {
  renderRoute(
    'DTTDataPoint',
    { targetId: targetId(), targetStatus: 'in-progress', canEdit: true },
    DTTDataPointScreen,
  );
  await press('Add a trial with Yes');
  await press('Add a trial with No');
  await press('Add a trial with Yes');
  // The live region tells screen readers which trial was added last, so after three presses it
  // must say 3 and not repeat an earlier number.
  expect(document.querySelector('[role="status"][aria-live]')?.textContent).toBe('Trial 3');
  await press('Save');
  await isStored();
  // Trials entered by hand belong to no session, which sets them apart from data recorded in one.
  // Yes, No, Yes makes 2 of 3, or 66.7%, and the history rounds that to 67%.
  const [newest] = (await loadTargetHistoryItems(targetId())).filter(({ sessionId }) => sessionId === null);
  expect(newest).toMatchObject({ type: 'dtt', scoreDisplay: '2/3 (67%)' });
});

it('takes prompted trials of a day on which another prompt level was in force', async () => {
  const id = clinical.id('mia-prompted');
  // `entries()` counts from 0, so Full gets sequence 1 and Partial 2. The name doubles as the row
  // id, which lets the query at the end look for 'Full' directly.
  for (const [place, name] of ['Full', 'Partial'].entries()) {
    const level = { kvt_name: name, kvt_target_id: id, kvt_sequence: place + 1 };
    await clinical.put('kvt_promptlevel', { id: name, ...level });
  }
  const workflow = await loadPromptingWorkflow(id);
  // The loaded workflow is spread first so that only the kind of fading changes and the other
  // settings are saved back as they were.
  await savePromptingWorkflow(id, { changes: { ...workflow, fadingId: PROMPT_FADING_ACROSS_SESSIONS_ID } });
  // Partial is in force now, while the trial below is entered for Full. If the form used the
  // active level instead of the chosen one, the query for Full would find no rows.
  await setActivePromptLevel(id, 'Partial', true);
  const params = { targetId: id, targetStatus: 'in-progress', canEdit: true };
  renderRoute('PromptDataPoint', params, PromptDataPointScreen);
  await press('Add trial');
  const full = await screen.findByRole('option', { name: 'Full' });
  // The value is read from the option itself, so the test depends on the visible name alone and
  // not on how the form encodes a level.
  fireEvent.change(screen.getByLabelText('Prompt Level'), { target: { value: full.getAttribute('value') } });
  await press('Save');
  await isStored();
  const trials = await clinical.rows(
    'SELECT msemr_valuequantityvalue AS score FROM msemr_observationcomponent WHERE kvt_componentresponse_id = ?',
    'Full',
  );
  // Compares the whole list, so a second row for the same trial would fail as much as a missing
  // one.
  expect(trials).toEqual([{ score: 1 }]);
});

it('says of what can not be read that it is there', async () => {
  // Must come before the mock below, because this lookup reads the database too.
  const [recorded] = await loadTargetHistoryItems(targetId());
  // From here every call of `executeSql` fails. A failed read and an empty result must look
  // different: 'Data point not found.' would tell the user that a record is gone when it merely
  // could not be read.
  const read = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database is locked'));
  const params = { targetId: targetId(), observationId: recorded?.id };
  renderRoute('DTTDataPoint', params, DTTDataPointScreen);
  await screen.findByText(/^This could not be loaded/);
  expect(screen.queryByText('Data point not found.')).toBeNull();
  // The database has to answer again before the retry, which then loads the data point on the same
  // screen without a new visit.
  read.mockRestore();
  await press('Try again');
  await screen.findByText('Recorded by');
});

it('follows the comment of a data point, and saves it only over the text that was shown', async () => {
  clinical.signIn('clinician');
  useAuthStore.setState({ userId: clinical.id('clinician') });
  const sessionId = clinical.id('session-ready');
  // Other programs give data points other ids.
  await clinical.put('msemr_observation', {
    id: 'data',
    kvt_target_id: targetId(),
    kvt_encounterservice_id: sessionId,
    kvt_performer_id: clinical.id('clinician'),
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    kvtemr_valuetext: 'Tired',
    msemr_status: 'final',
    statecode: 'Active',
  });
  // Reads the stored text directly, because the field may show something else than what was saved.
  const note = async () =>
    (await clinical.rows("SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = 'data'"))[0]
      ?.text;
  const params = { targetId: targetId(), observationId: 'data', canEdit: true };
  // The spy still calls the real method and only records the listeners. It has to be in place
  // before the screen is rendered, or the screen's own listener would be missed.
  const report = vi.spyOn(syncService, 'onStatusChange');
  renderRoute('DTTDataPoint', params, DTTDataPointScreen);
  const field = await screen.findByLabelText('Target comment');
  // Changes the stored comment without the screen, as a sync from another device would. The field
  // may only follow after the listeners have been told.
  await saveObservationNoteEdit('data', 'Tired. Bit his hand.');
  // Reports a finished sync to each listener that was registered, without running one. `act` lets
  // React apply the resulting state updates before the test goes on.
  act(() => {
    for (const [listener] of report.mock.calls) listener('completed');
  });
  await waitFor(() => expect(field).toHaveProperty('value', 'Tired. Bit his hand.'));

  fireEvent.change(field, { target: { value: 'Tired. Bit his hand. Went home.' } });
  // The stored text changes once more while the user is typing, this time with no report. The
  // screen still builds on 'Tired. Bit his hand.', which is no longer what is stored.
  await saveObservationNoteEdit('data', 'Nurse called.');
  await press('Send target comment');
  // As the stored text is not the one that was shown, saving must not replace it. Both are kept,
  // the stored one first and the user's on a new line.
  await waitFor(async () => expect(await note()).toBe('Nurse called.\nTired. Bit his hand. Went home.'));
});

it('asks for a duration type before durations are entered', async () => {
  const id = clinical.id('mia-total-duration');
  // Takes away the setting on which the form depends. The screen must then say so instead of
  // taking durations that have no type.
  await clinical.rows(
    'DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ? AND kvtemr_detailinteger = 1',
    id,
  );
  renderRoute('DurationDataPoint', { targetId: id, canEdit: true }, DurationDataPointScreen);
  await screen.findByText(/^This target has no Duration type set\./);
});

it('takes a data point out of analysis only with a reason, and says who did', async () => {
  await clinical.put('msemr_observation', {
    id: 'data',
    kvt_target_id: targetId(),
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    msemr_valuetypequantityvalue: 60,
    msemr_effectivetypedatetime: '2026-03-05 10:00:00',
    msemr_status: 'final',
    statecode: 'Active',
  });
  renderRoute(
    'DTTDataPoint',
    { targetId: targetId(), observationId: 'data', canEdit: true },
    DTTDataPointScreen,
  );
  // The first press opens the form for the reason; the second, on a button of the same name, tries
  // to submit it while it is empty and gets the error.
  await press('Exclude from analysis');
  await press('Exclude from analysis');
  await screen.findByText('A reason for exclusion is required.');
  fireEvent.change(screen.getByLabelText('Reason'), { target: { value: 'Wrong learner' } });
  // A typed reason counts as unsaved work until it is submitted.
  expect(hasUnsavedForms()).toBe(true);
  await press('Exclude from analysis');
  await screen.findByText('Excluded from analysis');
  // Looks at the history as it is loaded from the database, so the exclusion is known to be stored
  // and not just shown on the screen.
  const [item] = (await loadTargetHistoryItems(targetId())).filter(({ id }) => id === 'data');
  expect(item?.isExcludedFromAnalysis).toBe(true);
  await press('Restore to analysis');
  await screen.findByText('Included in analysis');
});

it('lists the sessions that moved a target as its rule counted them, without data excluded since', async () => {
  // Asks for one session below 67. Both sessions below score 2 of 3, or 66.67, which is just under
  // the limit.
  const rule: PhaseRule = {
    id: 'rule',
    phase: 'in-progress',
    changeTo: 'baseline',
    comparison: 'below',
    score: 67,
    count: 1,
    basis: 'sessions',
    minimumProviders: null,
  };
  const owner = { kind: 'target', targetId: targetId() } as const;
  await savePhaseProgressionConfig(owner, {
    enabled: true,
    phases: ['baseline', 'in-progress', 'mastered'],
    rules: [rule],
  });
  const change = { kvt_goal_id: targetId(), statecode: 'Active' };
  // Puts the target in progress on 1 June, before both sessions, so they fall in the phase to
  // which the rule applies.
  await clinical.put('kvt_goallifecycleactivity', {
    ...change,
    id: 'started',
    kvt_lifecyclestatus: 'Active',
    kvt_changedon: '2030-06-01 10:00:00',
  });
  for (const day of [3, 4]) {
    const started = `2030-06-0${day} 10:00:00`;
    const session = {
      id: `session-${day}`,
      statuscode: 'Submitted',
      statecode: 'Active',
      kvt_periodstart: started,
      // It was entered for the wrong day first, and moved.
      kvt_actualperiodend: `2030-06-0${day - 1} 11:00:00`,
    };
    await clinical.put('kvt_encounterassignment', session);
    await clinical.put('msemr_observation', {
      id: `data-${day}`,
      kvt_target_id: targetId(),
      kvt_encounterservice_id: `session-${day}`,
      msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
      msemr_status: 'final',
      statecode: 'Active',
      CreatedAt: started,
    });
    // Trials 1 and 2 are Yes and trial 3 is No, which gives each session 2 of 3.
    for (const trial of [1, 2, 3]) {
      await clinical.put('msemr_observationcomponent', {
        id: `${day}-${trial}`,
        msemr_observation_id: `data-${day}`,
        msemr_obscomponentcode_id: trial === 3 ? DTT_NO_ID : DTT_YES_ID,
      });
    }
  }
  // The criteria id ties this change to the rule saved above; the screen needs that link to
  // describe the rule and find its sessions.
  await clinical.put('kvt_goallifecycleactivity', {
    ...change,
    id: 'moved back',
    kvt_lifecyclestatus: 'Accepted',
    kvt_changedon: '2030-06-05 12:00:00',
    kvt_phasechangecriteria_id: 'rule',
  });
  // Excluded after the move was written: the change itself stays, but the session of 4 June may no
  // longer be listed as a reason for it.
  await excludeObservation({ observationId: 'data-4', reason: 'Wrong learner' });
  renderRoute(
    'PhaseChange',
    { targetId: targetId(), activityId: 'moved back', canEdit: true },
    PhaseChangeScreen,
  );
  await screen.findByText('Below 67% in 1 session');
  // The day comes from the start of the session. Its actual end lies on 2 June, so taking that
  // instead would show 6/02/30.
  expect(screen.getByText('6/03/30')).toBeTruthy();
  // The score is cut to 66% here, not rounded to 67% as in the history list. Rounded, it would
  // seem to contradict 'Below 67%' in the line above.
  expect(screen.getByText('2/3 (66%)')).toBeTruthy();
  expect(screen.queryByText('6/04/30')).toBeNull();
});

it('lists and opens the change that an objective’s phase follows, also when it was deactivated', async () => {
  const objectiveId = clinical.id('mia-throwing-frequency');
  // The far future date makes this the objective's newest change, so its phase follows from it
  // although the row is inactive.
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'deactivated',
    kvt_goal_id: objectiveId,
    kvt_lifecyclestatus: 'OnHold',
    kvt_changedon: '2090-06-05 12:00:00',
    statecode: 'Inactive',
  });
  // The status, the history list and the screen are checked in turn because they have to agree: a
  // phase that is shown must have a change that can be found and opened.
  expect(await loadTargetStatus(objectiveId, true)).toBe('on-hold');
  const [newest] = await loadBehaviorHistoryItems(objectiveId);
  expect(newest).toMatchObject({ id: 'deactivated', changeLabel: 'On hold' });
  const params = { targetId: objectiveId, activityId: 'deactivated', historyListsInactive: true };
  renderRoute('PhaseChange', params, PhaseChangeScreen);
  await screen.findByText('On hold');
});

it('moves no phase change before a change of the taught steps, which repeats the phase of its time', async () => {
  const change = { kvt_goal_id: targetId(), statecode: 'Active', kvt_lifecyclestatus: 'Active' };
  // A change of the taught steps also carries a status, here Active. If the pause of 6 June were
  // moved to 3 June, this row would come after it and make the target active again.
  await clinical.put('kvt_goallifecycleactivity', {
    ...change,
    id: 'step',
    kvt_changedon: '2020-06-04 12:00:00',
    kvt_stepstaught: 2,
  });
  await clinical.put('kvt_goallifecycleactivity', {
    ...change,
    id: 'paused',
    kvt_changedon: '2020-06-06 12:00:00',
    kvt_lifecyclestatus: 'OnHold',
  });
  const params = { targetId: targetId(), activityId: 'paused', canEdit: true };
  renderRoute('PhaseChange', params, PhaseChangeScreen);
  await press('Select date of change');
  // Days that can't be picked stay in the calendar and are only marked as disabled, so `getByRole`
  // finds them as well. It throws when the button is missing, so a wrong month can't pass as 'not
  // offered'.
  const isOffered = (day: string) => screen.getByRole('button', { name: day }).ariaDisabled !== 'true';
  expect(isOffered('Friday, June 5, 2020')).toBe(true);
  expect(isOffered('Wednesday, June 3, 2020')).toBe(false);
});

it('keeps a moved change between its neighbours, and out of the future', () => {
  const day = (date: number, hours = 0) => new Date(2026, 2, date, hours);
  const now = day(20, 12);
  // The change being moved is at 15:00 on 10 March, its earlier neighbour at 18:00 on 5 March, and
  // now is noon on 20 March. There is no later neighbour unless one is given.
  const moved = (to: Date, later?: Date) => withDay(day(10, 15), to, { earlier: day(5, 18), later }, now);
  // Only the day changes; the time of day, 15:00, is kept.
  expect(moved(day(7))).toEqual(day(7, 15));
  // 15:00 on 5 March would lie before the neighbour at 18:00, so the result is one second after
  // it, 18:00:01.
  expect(moved(day(5)).getTime()).toBe(day(5, 18).getTime() + 1000);
  // 15:00 on 20 March is still to come at noon, so the present moment is taken.
  expect(moved(day(20))).toEqual(now);
  // 14 March lies past the later neighbour at 9:00 on 12 March, so the result is one second before
  // that, 8:59:59.
  expect(moved(day(14), day(12, 9)).getTime()).toBe(day(12, 9).getTime() - 1000);
});

it('shows a condition change on the day for which it was entered, also further west', async () => {
  // The stored time, read as UTC, is 21:00 on 4 March in Los Angeles. Converting it to the local
  // day would show the change one day early.
  vi.stubEnv('TZ', 'America/Los_Angeles');
  await clinical.put('msemr_observation', {
    id: 'condition',
    kvt_target_id: targetId(),
    msemr_code_id: CONDITION_CHANGE_CODE_ID,
    kvtemr_valuetext: 'New room',
    // Midnight in New York.
    msemr_effectivetypedatetime: '2026-03-05 05:00:00',
    statecode: 'Active',
  });
  const items = await loadTargetHistoryItems(targetId());
  // Put back before the assertion, so that a failed expectation doesn't leave the other time zone
  // to later tests.
  vi.unstubAllEnvs();
  expect(items.find(({ id }) => id === 'condition')?.date).toBe('2026-03-05');
});

it('records a condition change, and a comment for the technicians', async () => {
  renderRoute('ConditionChange', { targetId: targetId(), canEdit: true }, ConditionChangeScreen);
  // The spaces around the words must not be saved: the history is expected to hold 'New room'
  // without them.
  fireEvent.change(await screen.findByLabelText('Condition'), { target: { value: ' New room ' } });
  await press('Save');
  await isStored();
  renderRoute('TargetComment', { targetId: targetId() }, TargetCommentScreen);
  fireEvent.change(await screen.findByLabelText('Comment'), { target: { value: 'Slow down' } });
  await press('Save');
  await waitFor(async () => {
    // Read as the clinician, not as the supervisor who wrote the comment, since whether it is
    // unread depends on who is asking.
    const items = await loadTargetHistoryItems(targetId(), { userId: clinical.id('clinician') });
    expect(items).toEqual(
      expect.arrayContaining([
        expect.objectContaining({ type: 'conditionChange', changeLabel: 'New room' }),
        expect.objectContaining({ type: 'note', noteText: 'Slow down', isUnreadBtComment: true }),
      ]),
    );
  });
});

it('has nothing to save, or to discard, once what was edited is as it was', async () => {
  const pickDay = async (day: string) => {
    await press('Select date of change');
    await press(day);
  };
  const params = { targetId: targetId(), label: 'New room', date: '2020-06-04T10:05:00.000Z', canEdit: true };
  // The label and date come with the route parameters; this test stores no row with that id.
  renderRoute('ConditionChange', { ...params, observationId: 'condition' }, ConditionChangeScreen);
  await pickDay('Friday, June 5, 2020');
  expect(hasUnsavedForms()).toBe(true);
  // Picking the saved day must bring back its time of day as well, as `usePickedDate` does. With
  // another time on the same day, the form would still count as changed.
  await pickDay('Thursday, June 4, 2020');
  expect(hasUnsavedForms()).toBe(false);

  renderRoute('DTTDataPoint', { targetId: targetId(), canEdit: true }, DTTDataPointScreen);
  await press('Add a trial with Yes');
  expect(hasUnsavedForms()).toBe(true);
  // Removing the only trial leaves the form as empty as it was when opened, so there is nothing
  // left to lose.
  await press('Remove trial 1');
  expect(hasUnsavedForms()).toBe(false);
});

it('leaves a comment read that was saved again with the same words', async () => {
  const id = await insertTargetComment(targetId(), 'Slow down');
  // The mark is made for the words that were read, so a comment whose words change can count as
  // unread again.
  await markCommentSeen({ userId: 'reader', observationId: id, noteText: 'Slow down' });
  // The two texts differ only in a space at the end. That is no new wording, so the reader's mark
  // must still hold.
  await updateTargetComment(id, 'Slow down ', 'Slow down');
  expect(await loadTargetHistoryItems(targetId(), { userId: 'reader' })).toContainEqual(
    expect.objectContaining({ id, isUnreadBtComment: false }),
  );
});
