/*
 * Exercises trials of a task analysis target through the real store and a test database: answers
 * per step, scores, taking back, failed writes and changed steps. Before each test a target is
 * opened and a trial started, and targetId and trialId, shared by the helpers, point to it. An
 * answer shows in the store at once and is written afterwards, so tests call settle before they
 * read stored rows. Starting another trial moves trialId, after which the helpers answer, undo and
 * read that one.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { GOALTARGET_MEASURE_TA_CHAINING } from '../../config/measures';
import {
  TA_CHAINING_BACKWARD,
  TA_CHAINING_FORWARD,
  TA_NO_ID,
  TA_PROBE_STOPPED_ID,
  TA_YES_ID,
} from '../../config/taskAnalysis';
import { databaseService } from '../../database/databaseService';
import { excludeObservation } from '../../queries/observations/excludeObservation';
import { refusedRowKey } from '../../queries/refusedRows';
import { resetSessionChainSetups } from '../../services/observations/loading/sessionChainSetups';
import { OBSERVATION_CATEGORY_IDS } from '../../services/observations/targetRules';
import { parseUtcMs } from '../../shared/time/dates';
import { useDataCollectionStore } from './useDataCollectionStore';

const session = setUpCollectionSession();
const { clinical, store, row, open, settle, summary, entries } = session;

let targetId: string;
let trialId: string;
// Runs before every test here, also ahead of the beforeEach inside a describe, which can therefore
// count on an open target.
beforeEach(async () => {
  targetId = await open('mia-steps');
  startTrial();
});

/**
 * The newest trial comes first in currentTrials, so index 0 is the one just started.
 */
function startTrial() {
  store().startNewTrial(targetId);
  trialId = store().currentTrials[0]?.id ?? '';
}

const answer = (step: number, result: boolean | 'na') =>
  store().collectTaskAnalysisStep(targetId, trialId, step, result);
const undo = (step: number) => store().undoTaskAnalysisStep(targetId, trialId, step);
const results = () => store().currentTrials[0]?.steps.map(({ result }) => result);
/**
 * Reads the trial that trialId names at the time of the call. Sorted by time, the rows follow the
 * order of the answers, which lets tests compare them by index.
 */
const answers = () =>
  clinical.rows<{ concept: string; time: string }>(
    `SELECT kvt_valuecodeableconcept_id AS concept, kvt_datetime AS time FROM kvt_goaltargetobservation
     WHERE kvt_observationcomponent_id = ? ORDER BY kvt_datetime`,
    trialId,
  );

describe('a trial', () => {
  it('goes from an open target once another device has taken it back, and the next one can begin', async () => {
    for (const step of [1, 2, 3]) answer(step, true);
    await settle();
    // This second trial has no answer yet, so it exists in the store but not among the stored
    // entries.
    startTrial();
    // Rows are deleted behind the store's back, as a sync would do with another device's deletion.
    // The store learns of it only from the reload below.
    await clinical.rows('DELETE FROM msemr_observation WHERE id = ?', session.summaryId('mia-steps'));
    await clinical.rows(
      'DELETE FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
      session.summaryId('mia-steps'),
    );
    await store().loadTargetsForSession(session.sessionId(), 'in-progress', 'sync_refresh');
    await vi.waitFor(() => expect(store().currentTarget).toMatchObject({ totalTrials: 0, score: null }));
    // The stored trial is gone, while the unanswered one keeps its id, and its first answer is
    // then stored under that id.
    expect(store().currentTrials).toMatchObject([{ id: trialId }]);
    answer(1, true);
    await settle();
    expect(await entries('mia-steps')).toMatchObject([{ id: trialId }]);
  });

  it('is stored with its first answer, and as completed with its last', async () => {
    answer(1, true);
    await settle();
    expect(await entries('mia-steps')).toMatchObject([
      { id: trialId, kvt_sequence: 1, statuscode: 'InProgress' },
    ]);
    answer(2, false);
    answer(3, 'na');
    // Read without settling: the list is updated before the write is done. N/A counts neither way,
    // so one Yes and one No give 1 of 2, or 50.
    expect(row('mia-steps')).toMatchObject({
      totalTrials: 1,
      correctTrials: 1,
      score: 50,
      lastResponse: 'N/A',
    });
    await settle();
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'Completed' }]);
    expect(await summary('mia-steps')).toMatchObject({
      msemr_valuerationumeratorvalue: 1,
      msemr_valueratiodenominatorvalue: 2,
    });
    const times = (await answers()).map(({ time }) => Date.parse(time));
    // Answers given in the same instant are dated a second apart: t, t + 1,000 and t + 2,000 ms.
    // Without that, sorting by time could not restore their order.
    expect([times[1], times[2]]).toEqual([(times[0] ?? 0) + 1_000, (times[0] ?? 0) + 2_000]);

    const shown = results();
    // Opening the target again builds the trial from its stored rows, which must give the same
    // results as the live one.
    await open('mia-steps');
    expect(results()).toEqual(shown);
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-steps')).toMatchObject({
      totalTrials: 1,
      correctTrials: 1,
      score: 50,
      lastResponse: 'N/A',
    });
  });

  it('can be completed after two devices have each added a step under the same number', async () => {
    const [step] = await clinical.rows(
      'SELECT * FROM kvtemr_goaltarget WHERE id = ?',
      clinical.id('mia-steps-step-3'),
    );
    // Two rows share sequence 4 and differ in id, so the sequence alone can't identify a step.
    for (const id of ['added here', 'added there']) {
      await clinical.put('kvtemr_goaltarget', { ...step, id, kvt_sequence: 4, kvtemr_detailtext: id });
    }
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    await open('mia-steps');
    startTrial();
    // The steps are answered by their place, 1 to 5, not by the stored sequence. If both added
    // steps took number 4, one would stay open and the trial could never be completed.
    for (const number of [1, 2, 3, 4, 5]) answer(number, true);
    await settle();
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'Completed' }]);
    expect(await answers()).toHaveLength(5);
  });

  it('stays completed when the target gets another step', async () => {
    for (const step of [1, 2, 3]) answer(step, step < 3);
    await settle();
    const [step] = await clinical.rows(
      'SELECT * FROM kvtemr_goaltarget WHERE id = ?',
      clinical.id('mia-steps-step-3'),
    );
    // Added only after the trial was completed, so the trial must keep the three steps it was
    // answered with.
    await clinical.put('kvtemr_goaltarget', { ...step, id: 'new step', kvt_sequence: 4 });
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-steps');
    expect(results()).toEqual(['independent', 'independent', 'notCompleted']);
    // Steps 1 and 2 are Yes and step 3 is No: 2 of 3 is rounded to 67. Counting the new step would
    // give 50.
    expect(row('mia-steps')).toMatchObject({ totalTrials: 1, correctTrials: 2, score: 67 });
    startTrial();
    expect(results()).toHaveLength(4);
  });

  it('is listed with its score also when the data point is excluded from analysis', async () => {
    for (const step of [1, 2, 3]) answer(step, step < 3);
    await settle();
    await excludeObservation({ observationId: session.summaryId('mia-steps'), reason: 'Wrong learner' });
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-steps')).toMatchObject({ totalTrials: 1, correctTrials: 2, score: 67 });
  });

  it('answers each step once, until the answer is taken back', async () => {
    answer(1, true);
    // Ignored, because the step already has an answer: the first one stands until it is undone.
    answer(1, false);
    expect(results()).toEqual(['independent', 'notAttempted', 'notAttempted']);
    await undo(1);
    expect(results()).toEqual(['notAttempted', 'notAttempted', 'notAttempted']);
    // With its only answer gone the trial leaves nothing behind, neither an entry nor an empty
    // summary.
    expect([await summary('mia-steps'), await entries('mia-steps')]).toEqual([undefined, []]);
    answer(1, false);
    await settle();
    expect(await answers()).toMatchObject([{ concept: TA_NO_ID }]);
  });

  it('dates an answer by the clock also after the earlier ones came back from the server', async () => {
    // A zone behind UTC: a time without a zone, wrongly read as local, would land four or five
    // hours in the future and pull the next answer along with it.
    vi.stubEnv('TZ', 'America/New_York');
    answer(1, true);
    await settle();
    // The server's rows name no zone.
    await clinical.rows(
      "UPDATE kvt_goaltargetobservation SET kvt_datetime = replace(substr(kvt_datetime, 1, 19), 'T', ' ')",
    );
    // Makes the store take up the rewritten times before the next answer is dated after them.
    await open('mia-steps');
    answer(2, true);
    await settle();
    const latest = Math.max(...(await answers()).map(({ time }) => parseUtcMs(time)));
    // An answer may lie up to a second ahead of the clock to stay behind the one before it, hence
    // two seconds and not zero.
    expect(latest - Date.now()).toBeLessThan(2_000);
    vi.unstubAllEnvs();
  });

  it('is scored without an answer to an earlier one that the server refused', async () => {
    for (const step of [1, 2, 3]) answer(step, true);
    await settle();
    const [refused] = await clinical.rows<{ id: string }>(
      'SELECT id FROM kvt_goaltargetobservation WHERE kvt_observationcomponent_id = ?',
      trialId,
    );
    // Marks this one answer as refused; its row stays in the table, so the scoring has to look for
    // the mark.
    await databaseService.setLocalVariable(
      refusedRowKey('kvt_goaltargetobservation', refused?.id ?? ''),
      'x',
    );
    startTrial();
    for (const step of [1, 2, 3]) answer(step, true);
    await settle();
    // The first trial counts 2 of 2 without the refused answer and the second 3 of 3, together 5
    // of 5.
    expect(await summary('mia-steps')).toMatchObject({
      msemr_valuerationumeratorvalue: 5,
      msemr_valueratiodenominatorvalue: 5,
    });
  });

  it('loses its score on the server too when its last answer is taken back', async () => {
    for (const step of [1, 2, 3]) answer(step, true);
    await settle();
    // Empties the queue as if all had been sent, so that what is found in it below comes from the
    // undo alone.
    await clinical.clearQueue();
    await undo(3);
    // The trial is no longer complete, and no other one is, so there is nothing to score.
    expect(await summary('mia-steps')).toMatchObject({ msemr_valueratiodenominatorvalue: null });
    const changes = await clinical.queuedChanges();
    // The emptied field has to be named among the changed ones, or the server would keep the old
    // score.
    expect(changes.find(({ tableName }) => tableName === 'msemr_observation')).toMatchObject({
      operation: 'update',
      dirtyFields: expect.stringContaining('msemr_valueratiodenominatorvalue'),
    });
  });

  it('is scored as it is stored, also when the target is closed in the middle of taking answers back', async () => {
    for (const step of [1, 2, 3]) answer(step, true);
    await settle();
    // Not awaited on purpose: the new trial, its answers and the closing of the target all come
    // while this may still be running. It has already taken the first trial's id, so moving
    // trialId doesn't redirect it.
    void undo(3);
    startTrial();
    for (const step of [1, 2, 3]) answer(step, false);
    store().clearCurrentTarget();
    await settle();
    // The first trial lacks its last answer and doesn't count. The second has three times No, so 0
    // of 3.
    expect(await summary('mia-steps')).toMatchObject({
      msemr_valuerationumeratorvalue: 0,
      msemr_valueratiodenominatorvalue: 3,
    });
  });

  it('that is given up stays incomplete, and the next one shows the results of the first', async () => {
    answer(1, true);
    store().markTrialIncomplete(trialId);
    // Answers to a trial that was given up must not turn it into a completed one, even when they
    // fill its last step.
    answer(2, true);
    answer(3, true);
    await settle();
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'Incomplete' }]);
    // An incomplete trial isn't counted, but the target still shows that it has data.
    expect(row('mia-steps')).toMatchObject({ totalTrials: 0, hasObservations: true });
    startTrial();
    for (const step of [1, 2, 3]) answer(step, step > 1);
    startTrial();
    // The given-up trial keeps its number, so this is the third. Its previous results come from
    // the second trial, where step 1 was No and the others Yes.
    expect(store().currentTrials[0]).toMatchObject({ trialNumber: 3, status: 'in-progress' });
    expect(store().currentTrials[0]?.steps.map(({ previousResult }) => previousResult)).toEqual([
      'notCompleted',
      'independent',
      'independent',
    ]);
  });

  it('opens a step again whose answer can not be stored', async () => {
    answer(1, true);
    await settle();
    // Only the next transaction fails; later ones work again.
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    answer(2, true);
    // The answer is shown before its write has failed. Only step 2 is then opened again, as step 1
    // was stored before.
    expect(results()).toEqual(['independent', 'independent', 'notAttempted']);
    await vi.waitFor(() => expect(results()).toEqual(['independent', 'notAttempted', 'notAttempted']));
    expect(session.saveError()).toMatch('Failed to save observation.');
  });

  // The changes are functions because the table is built before any test runs, when trialId is not
  // set yet.
  it.each([
    ['take back an answer', () => undo(1)],
    ['give up a trial', () => store().markTrialIncomplete(trialId)],
  ])('says so when it could not %s, and shows what is stored', async (_what, change) => {
    answer(1, true);
    await settle();
    // Taken after settling, so it equals what is stored, and the failed change has to lead back to
    // it.
    const stored = store().currentTrials;
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    await change();
    await vi.waitFor(() => expect(session.saveError()).toMatch('Failed to save observation.'));
    expect(store().currentTrials).toEqual(stored);
  });

  it('refuses an answer whose step the target has no more', () => {
    const { currentTarget, currentTrials } = store();
    // Takes the steps from the target and the links to them from the trial, so that no stored step
    // can be found for the answer.
    useDataCollectionStore.setState({
      currentTarget: currentTarget && { ...currentTarget, taskAnalysisSteps: [] },
      currentTrials: currentTrials.map((trial) => ({
        ...trial,
        steps: trial.steps.map((step) => ({ ...step, goalTargetId: undefined })),
      })),
    });
    answer(1, true);
    expect(results()).toEqual(['notAttempted', 'notAttempted', 'notAttempted']);
    expect(session.saveError()).toMatch(/^A task analysis answer was not saved: its step no longer matches/);
  });
});

it('goes on after other steps are taught and the session has forgotten which ones it began with', async () => {
  // Changes the taught steps in the database and drops the remembered setup of the session.
  // Without the reset the reload could go on with the steps the session began with.
  const teach = async (chaining: number) => {
    await clinical.rows(
      `UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = ?, kvtemr_detailquantity = 2
       WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ?`,
      chaining,
      clinical.id('mia-chain'),
      GOALTARGET_MEASURE_TA_CHAINING,
    );
    resetSessionChainSetups();
    await store().loadTargetsForSession(session.sessionId());
    targetId = await open('mia-chain');
  };
  await teach(TA_CHAINING_FORWARD);
  startTrial();
  answer(1, true);
  await settle();
  await teach(TA_CHAINING_BACKWARD);
  // Step 1 was answered under the old setup and stays in the trial, beside the two steps taught
  // now. The next trial has just those two.
  expect(results()).toEqual(['independent', 'notAttempted', 'notAttempted']);
  for (const step of [2, 3]) answer(step, true);
  await settle();
  expect(await entries('mia-chain')).toMatchObject([{ statuscode: 'Completed' }]);
  startTrial();
  expect(results()).toHaveLength(2);
});

describe('a baseline probe that stops at the first incorrect step', () => {
  // The target is already open and its trial started. The probe settings are put into the store
  // only, so the target must not be loaded again within the test.
  beforeEach(() => {
    const { currentTarget } = store();
    const probe = { taStopAtFirstIncorrect: true, observationCategoryId: OBSERVATION_CATEGORY_IDS.Baseline };
    useDataCollectionStore.setState({ currentTarget: currentTarget && { ...currentTarget, ...probe } });
  });

  it('closes the steps after a No, and opens them with it', async () => {
    answer(1, true);
    answer(2, false);
    expect(results()).toEqual(['independent', 'notCompleted', 'probeStopped']);
    await settle();
    const stored = await answers();
    // Compared without order: the No and the stop it causes carry the same time, so the query may
    // return them either way round.
    expect(stored.map(({ concept }) => concept).toSorted()).toEqual(
      [TA_YES_ID, TA_NO_ID, TA_PROBE_STOPPED_ID].toSorted(),
    );
    expect(stored[1]?.time).toBe(stored[2]?.time);
    // Undoing the No also deletes the stop stored for step 3, which leaves one answer and an
    // unfinished trial.
    await undo(2);
    expect(results()).toEqual(['independent', 'notAttempted', 'notAttempted']);
    expect(await answers()).toHaveLength(1);
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'InProgress' }]);
  });
});

it('takes answers only while the scoring settings are known', async () => {
  // Not awaited, to catch the time in which the settings are still being read. An answer then is
  // dropped, as it could not be scored yet.
  const refreshed = store().refreshTaScoringSettings();
  expect(store().taSettings).toBe('pending');
  answer(1, true);
  expect(results()?.[0]).toBe('notAttempted');
  await refreshed;
  expect(store().taSettings).toBe('ready');
  // A failed read doesn't reject the refresh: it ends normally and leaves 'failed' as the state,
  // even though the settings were known before.
  vi.spyOn(databaseService, 'executeSql').mockRejectedValueOnce(new Error('busy'));
  await store().refreshTaScoringSettings();
  expect(store().taSettings).toBe('failed');
});
