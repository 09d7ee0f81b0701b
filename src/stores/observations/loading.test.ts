/*
 * Checks the loading of the list and of an open target through the store, against the rows of a
 * test database. A test records through the store's methods or writes rows directly, as a sync or
 * another tab would, then loads again and compares the row with the open target, which have to
 * agree. Recording stores in the background, and settle() waits for it where a test goes on to the
 * stored rows. What a load starts for the open target is not awaited by it, which is why some
 * tests wait with vi.waitFor.
 */
import { describe, expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_PROMPT_FADING, INTERVENTION_MEASURE_CONCEPT_ID } from '../../config/measures';
import { getAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { shellCollaborator } from '../../ground/platform/shellCollaborators';
import { insertPaperDataObservation } from '../../queries/observations/insertPaperDataObservation';
import * as observations from '../../queries/observations/observations';
import { rememberListedAssignments } from '../../queries/sessions/listedAssignments';
import { isSessionRecorded } from '../../queries/sessions/sessionDataState';
import type { SessionSkillTarget } from '../../queries/sessions/sessionTargets';
import { loadPromptingWorkflow, savePromptingWorkflow } from '../../queries/targets/promptingWorkflow';
import { saveTargetSettings, type TargetSettingChanges } from '../../queries/targets/saveTargetSettings';
import { saveTaskAnalysisSteps } from '../../queries/targets/saveTaskAnalysisSteps';
import * as targetDetails from '../../queries/targets/targetDetails';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { changeTargetPhase } from '../../queries/targets/targetPhases';
import { setActivePromptLevel } from '../../queries/targets/targetPrompts';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { measureAsRecorded } from '../../services/observations/loading/measureAsRecorded';
import { loadDataPoint } from '../../services/observations/manualEntries/loadDataPoint';
import { loadRecordableTarget } from '../../services/observations/manualEntries/loadRecordableTarget';
import { saveTargetObservationNoteEdit } from '../../services/observations/persistence/targetNotes';
import { isTarget } from '../../services/observations/TargetListItem';
import {
  findCollectedTargets,
  isTimedTarget,
  settleSummaries,
} from '../../services/sessions/ending/scoreCollectedTargets';
import { removeStopwatchState, saveStopwatchState } from '../../services/sessions/stopwatchStorage';
import { loadSessionScores } from '../../services/targets/phases/loadSessionScores';
import { BEGINNINGS } from '../../shared/measures/entries';
import { MEASURES } from '../../shared/measures/MEASURES';
import { observationNoteText } from '../../shared/observations/observationNotes';
import { normalizeStepList } from '../../shared/targets/measureRules';
import {
  PROMPT_FADING_ACROSS_SESSIONS_ID,
  PROMPT_FADING_WITHIN_TRIALS_ID,
  PROMPT_STRATEGY_MOST_TO_LEAST_ID,
} from '../../shared/targets/promptLevels';
import { serializeStopwatch, stopwatchKey } from '../../shared/time/stopwatchFormat';
import { useAuthStore } from '../auth/useAuthStore';
import { useDataCollectionStore } from './useDataCollectionStore';

const session = setUpCollectionSession();
const { clinical, store, row, open, settle } = session;

const load = (name: string, status?: 'submitted') => store().loadTargetsForSession(clinical.id(name), status);
/**
 * The list holds more than targets, so what is not one is left out before names are taken.
 */
const names = () =>
  store()
    .listItems.filter(isTarget)
    .map(({ name }) => name);

// Two plain trials, one right, give [2, 1]; the prompted one that follows is right and makes it
// [3, 2], or 67%. The same three trials are then read in four other ways: as an insight, as a data
// point, as a settled summary and as session scores.
it('counts the trials from before prompting began in the middle of a session', async () => {
  const id = await open('mia-trials');
  store().addDttObservation(id, true);
  store().addDttObservation(id, false);
  await settle();
  const workflow = {
    fadingId: PROMPT_FADING_WITHIN_TRIALS_ID,
    strategyId: PROMPT_STRATEGY_MOST_TO_LEAST_ID,
  };
  await savePromptingWorkflow(id, { changes: workflow });
  const totals = async () => {
    // Loads each time, so that the totals come from what is stored and not from what the store has
    // counted itself.
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    const { totalTrials, correctTrials } = row('mia-trials');
    return [totalTrials, correctTrials];
  };
  expect(await totals()).toEqual([2, 1]);

  // Opened again, because an open target keeps its way of answering until then and would not yet
  // be prompted.
  await open('mia-trials');
  store().addPromptObservation(id, clinical.id('prompt-independent'), 'Independent', true);
  await settle();
  expect(await totals()).toEqual([3, 2]);
  const { insights } = await loadCategorizedInsights(session.sessionId(), [row('mia-trials')]);
  expect(insights).toMatchObject([{ scoreString: '67%' }]);
  const recordable = await loadRecordableTarget(id, 'prompt', null);
  const dataPoint = recordable && (await loadDataPoint(session.summaryId('mia-trials'), recordable.target));
  expect(dataPoint?.entries.map(({ isCorrect }) => isCorrect)).toEqual([true, false, true]);
  await settleSummaries(session.sessionId(), await findCollectedTargets(session.sessionId()), true);
  expect(await session.summary('mia-trials')).toMatchObject({
    msemr_valuerationumeratorvalue: 2,
    msemr_valueratiodenominatorvalue: 3,
  });
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'Incomplete' WHERE id = ?",
    session.sessionId(),
  );
  const scores = await loadSessionScores(id, { since: '2020-01-01T00:00:00Z' });
  expect(scores.find(({ sessionId }) => sessionId === session.sessionId())).toMatchObject({
    trials: 3,
    correct: 2,
  });
});

// The trials were stored as prompted. With the prompting gone they must still be found, counted (1
// of 3, 33%) and reached by the editing of plain trials.
it('counts and corrects prompted trials also after the target stopped being prompted', async () => {
  const id = await open('mia-prompted');
  store().addPromptObservation(id, clinical.id('prompt-independent'), 'Independent', true);
  store().addPromptObservation(id, clinical.id('prompt-gesture'), 'Gesture', false);
  store().addPromptObservation(id, clinical.id('prompt-gesture'), 'Gesture', false);
  await settle();
  // Ends the prompting in the stored row alone; the store learns of it with the next load.
  await clinical.rows(
    'UPDATE kvtemr_goaltarget SET kvtemr_detailcode_id = NULL WHERE kvtemr_goalid_id = ? AND kvtemr_measure_id = ?',
    id,
    GOALTARGET_MEASURE_PROMPT_FADING,
  );
  await store().loadTargetsForSession(session.sessionId(), 'in-progress');
  expect(row('mia-prompted')).toMatchObject({ totalTrials: 3, correctTrials: 1, score: 33 });

  await open('mia-prompted');
  store().enterEditMode();
  // All three answers are set, to two right and one wrong, so the sum is 2 of 3 in whatever order
  // the entries stand.
  store().setEditDttCorrect(store().editComponents[1]?.id ?? '', true);
  store().setEditDttCorrect(store().editComponents[0]?.id ?? '', false);
  store().setEditDttCorrect(store().editComponents[2]?.id ?? '', true);
  expect(await store().saveEdits()).toBe(true);
  expect(row('mia-prompted')).toMatchObject({ totalTrials: 3, correctTrials: 2 });
  expect(await session.summary('mia-prompted')).toMatchObject({
    msemr_valuerationumeratorvalue: 2,
    msemr_valueratiodenominatorvalue: 3,
  });
});

describe('the list of a session', () => {
  // Durations are in milliseconds: 93_000 over three timings makes an average of 31_000. A count
  // has no score, which is null and not 0.
  it('shows what was collected, whichever measure a target has', async () => {
    await load('session-ready');
    const summaries = [
      'trials',
      'prompted',
      'count',
      'total-duration',
      'average-duration',
      'rate',
      'chain',
    ].map((name) => {
      const { totalTrials, score, lastResponse } = row(`mia-${name}`);
      return [name, totalTrials, score, lastResponse];
    });
    expect(summaries).toEqual([
      ['trials', 5, 80, 'No'],
      ['prompted', 5, 80, 'Gesture'],
      ['count', 7, null, undefined],
      ['total-duration', 3, 93_000, '36s'],
      ['average-duration', 3, 31_000, '36s'],
      ['rate', 2, 1.5, undefined],
      ['chain', 1, 67, 'No'],
    ]);
  });

  // Opening reads the single entries and may write the row anew, so a total that was derived
  // otherwise in the list would jump.
  it('shows the same totals once a target was opened', async () => {
    await load('session-ready');
    for (const name of ['mia-session-rate', 'mia-count', 'mia-trials']) {
      const { totalTrials } = row(name);
      await open(name);
      expect([name, row(name).totalTrials]).toEqual([name, totalTrials]);
    }
  });

  // No single entries exist for these sums, so the totals have to come from the summary. Its
  // durations are in seconds: 65 becomes 65_000. Three of four becomes 75. A duration of 0 is a
  // confirmed zero without a timing, not missing data.
  it('counts data that stand in summaries alone', async () => {
    const put = (target: string, values: Record<string, number>) =>
      clinical.put('msemr_observation', {
        id: session.summaryId(target),
        kvt_encounterservice_id: session.sessionId(),
        kvt_target_id: clinical.id(target),
        ...values,
      });
    await put('mia-count', { msemr_valuetypequantityvalue: 4 });
    await put('mia-total-duration', { msemr_valuetypequantityvalue: 65 });
    await put('mia-prompted', { msemr_valuerationumeratorvalue: 3, msemr_valueratiodenominatorvalue: 4 });
    await put('mia-throwing-duration', { msemr_valuetypequantityvalue: 0 });
    // Here the denominator, 7, is what the row shows as its total, not the value or the numerator.
    await put('mia-session-rate', {
      msemr_valuetypequantityvalue: 0.25,
      msemr_valuerationumeratorvalue: 1_680,
      msemr_valueratiodenominatorvalue: 7,
      msemr_valueboolean: 1,
    });
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-count')).toMatchObject({ totalTrials: 4, hasObservations: true });
    expect(row('mia-total-duration')).toMatchObject({ totalTrials: 1, score: 65_000 });
    expect(row('mia-prompted')).toMatchObject({ totalTrials: 4, correctTrials: 3, score: 75 });
    expect(row('mia-throwing-duration')).toMatchObject({ totalTrials: 0, score: 0, confirmedZero: true });
    expect(row('mia-session-rate').totalTrials).toBe(7);
    await open('mia-session-rate');
    expect([row('mia-session-rate').totalTrials, store().currentTarget?.totalTrials]).toEqual([7, 7]);
  });

  // Three of four, without the answers behind them. The detail finds no entry from which to tell
  // the last answer, and must not blank the one that the list gave.
  it('keeps the last answer of a sum when its target is opened', async () => {
    await clinical.put('msemr_observation', {
      id: session.summaryId('mia-trials'),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id('mia-trials'),
      msemr_valuerationumeratorvalue: 3,
      msemr_valueratiodenominatorvalue: 4,
    });
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-trials').lastResponse).toBe('No');
    await open('mia-trials');
    expect([row('mia-trials').lastResponse, store().currentTarget?.lastResponse]).toEqual(['No', 'No']);
  });

  // 20 stored seconds and 30_000 new milliseconds make two timings with 50_000 together, in the
  // list as in the detail. Counting one source alone would give 1.
  it('counts a timing that an older device stored by itself with the new ones', async () => {
    await clinical.put('msemr_observation', {
      id: 'older timing',
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id('mia-total-duration'),
      msemr_code_id: OBSERVATION_CODE_IDS.TotalDuration,
      msemr_valuetypequantityvalue: 20,
      kvtemr_valueinteger: 20,
    });
    store().addInlineDurationObservation(clinical.id('mia-total-duration'), 30_000);
    await session.settle();
    const shown = () => [row('mia-total-duration').totalTrials, row('mia-total-duration').score];
    await store().loadTargetsForSession(session.sessionId());
    expect(shown()).toEqual([2, 50_000]);
    await open('mia-total-duration');
    expect(shown()).toEqual([2, 50_000]);
  });

  // One observation for each trial, and no summary is put in. The remainders 1, 0, 1 make two of
  // three prompted trials right, 67%. Each task analysis trial has two of its three steps right,
  // so three trials hold 6 of 9, also 67%: correctTrials counts steps there.
  it('shows the same of trials that older devices kept one by one, once their target was opened', async () => {
    const put = (target: string, codeId: string, trial: number, values: Record<string, string | number>) =>
      clinical.put('msemr_observation', {
        id: `${target} ${trial}`,
        kvt_encounterservice_id: session.sessionId(),
        kvt_target_id: clinical.id(target),
        msemr_code_id: codeId,
        statecode: 'Active',
        ...values,
      });
    for (const trial of [1, 2, 3]) {
      await put('mia-prompted', OBSERVATION_CODE_IDS.Prompt, trial, {
        msemr_valuerationumeratorvalue: trial % 2,
      });
      await put('mia-steps', OBSERVATION_CODE_IDS.TaskAnalysis, trial, {
        msemr_valuestring: `Trial ${trial}`,
      });
      for (const step of [1, 2, 3]) {
        await clinical.put('msemr_observationcomponent', {
          id: `${trial}-${step}`,
          msemr_observation_id: `mia-steps ${trial}`,
          kvt_sequence: step,
          msemr_valuequantityvalue: Number(step < 3),
        });
      }
    }
    await store().loadTargetsForSession(session.sessionId());
    const totals = { 'mia-prompted': [3, 2, 67], 'mia-steps': [3, 6, 67] };
    for (const [name, shown] of Object.entries(totals)) {
      const listed = () => [row(name).totalTrials, row(name).correctTrials, row(name).score];
      expect(listed()).toEqual(shown);
      await open(name);
      expect(listed()).toEqual(shown);
    }
    // The history does not add them up: each stored trial is an item with its own score. They are
    // sorted as text because their order is not what is tested.
    const inHistory = async (name: string) =>
      (await loadTargetHistoryItems(clinical.id(name)))
        .filter(({ sessionId }) => sessionId === session.sessionId())
        .map(({ scoreDisplay }) => scoreDisplay)
        .toSorted();
    expect(await inHistory('mia-prompted')).toEqual(['0/1 (0%)', '1/1 (100%)', '1/1 (100%)']);
    expect(await inHistory('mia-steps')).toEqual(['2/3 (67%)', '2/3 (67%)', '2/3 (67%)']);
  });

  async function writeOnPaper(names: readonly string[], value: string) {
    for (const name of names) {
      await insertPaperDataObservation({
        id: name,
        encounterAssignmentId: session.sessionId(),
        targetId: clinical.id(name),
        formOfMeasure: '',
        value,
        observedDateIso: '2026-01-01T10:00:00Z',
      });
    }
  }

  // The same '5' is five entries for a count, one timing of 5_000 milliseconds for a duration and
  // a score of 5 for a rate. For trials and a chain it tells no share of right answers, so the
  // score is null, yet hasObservations is true and they stay on the submitted list.
  it('keeps the values of a paper sheet when targets are opened and the session is submitted', async () => {
    const onPaper = ['mia-count', 'mia-trials', 'mia-total-duration', 'mia-rate', 'mia-chain'];
    await writeOnPaper(onPaper, '5');
    await store().loadTargetsForSession(session.sessionId());
    const shown = () =>
      onPaper.map((name) => [row(name).totalTrials, row(name).score, row(name).hasObservations]);
    const values = [
      [5, null, true],
      [0, null, true],
      [1, 5_000, true],
      [1, 5, true],
      [1, null, true],
    ];
    expect(shown()).toEqual(values);
    // One after another: an opening that begins before the last one ends would take its place.
    for (const name of onPaper) await open(name);
    expect(shown()).toEqual(values);
    const { insights } = await loadCategorizedInsights(
      session.sessionId(),
      store().listItems.filter(isTarget),
    );
    const noted = onPaper.map((name) => insights.find(({ id }) => id === clinical.id(name))?.scoreString);
    expect(noted).toEqual(['5', '', '5s', '5 Per Minute', '']);
    await store().loadTargetsForSession(session.sessionId(), 'submitted');
    // A submitted session hides targets without data; the full length shows that a null score is
    // not taken for that.
    expect(names()).toHaveLength(onPaper.length);
  });

  // For trials a '0' gives no score, only confirmedZero; for a duration it is also a score of 0.
  // Where a real sum of 2 of 3 stands beside the sheet, the sum wins with 67% and there is no
  // confirmed zero.
  it('takes a "0" from a paper sheet for data without a score, also once its target was open', async () => {
    const onPaper = ['mia-trials', 'mia-prompted', 'mia-total-duration'];
    await writeOnPaper(onPaper, '0');
    await clinical.put('msemr_observation', {
      id: session.summaryId('mia-prompted'),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id('mia-prompted'),
      msemr_valuerationumeratorvalue: 2,
      msemr_valueratiodenominatorvalue: 3,
    });
    await store().loadTargetsForSession(session.sessionId(), 'submitted');
    const shown = () =>
      onPaper.map((name) => [row(name).totalTrials, row(name).score, row(name).confirmedZero]);
    const values = [
      [0, null, true],
      [3, 67, false],
      [0, 0, true],
    ];
    expect(shown()).toEqual(values);
    for (const name of onPaper) await open(name);
    expect(shown()).toEqual(values);
  });

  // No settle() is needed before the load, as it waits for pending writes itself. Two items remain
  // for one target, since the list also holds an item that is not a target.
  it('holds only targets with data once the session is submitted', async () => {
    store().addInlineCountObservation(clinical.id('mia-count'));
    await store().loadTargetsForSession(session.sessionId(), 'submitted');
    expect(names()).toEqual(['Greets others']);
    expect(store().listItems).toHaveLength(2);
    expect(shellCollaborator('dataCollection')?.describeTargets()).toBe(
      '1 of 18 shown; 17 no data; assignment filter applied',
    );
  });

  // Both loads run at once. The names are empty before either ends, because another session clears
  // the rows right away; the first load then finds that it is no longer the last and leaves the
  // store to the second.
  it('is that of the session asked for last', async () => {
    const first = load('session-ready');
    const second = load('session-tomorrow');
    expect(names()).toEqual([]);
    await Promise.all([first, second]);
    expect(store()).toMatchObject({
      encounterServiceId: clinical.id('session-tomorrow'),
      patientId: clinical.id('leo'),
      isLoading: false,
    });
  });

  // The user changes after the load has begun, so the check that follows the reading has to catch
  // it. The second half does the same with all stores reset, where nothing may be written into the
  // emptied state.
  it('never belongs to a user or an account that is gone', async () => {
    const switched = load('session-ready');
    useAuthStore.setState({ userId: 'somebody else' });
    await switched;
    expect(names()).toEqual([]);
    const closed = load('session-ready');
    resetAllStores();
    await closed;
    expect(store()).toMatchObject({ listItems: [], patientId: null, isLoading: false });
  });

  it('misses no data point that is recorded while it is read', async () => {
    // Held before the spy takes its place; the mock would otherwise call itself without end.
    const { executeSql } = databaseService;
    let isRecorded = false;
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) => {
      // The last statement of the load: the sums have been read by then.
      if (sql.includes('AS seconds') && !isRecorded) {
        // Set before the recording, so that statements which run because of it do not record a
        // second time.
        isRecorded = true;
        store().addInlineCountObservation(clinical.id('mia-count'));
      }
      return executeSql(sql, params);
    });
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-count').totalTrials).toBe(1);
  });

  // The row of the session is gone, so the load fails. The rows on screen were read for the same
  // session and stay, but without an epoch that would make them look fresh.
  it('stays on screen when the session can not be read again', async () => {
    const before = names();
    rememberListedAssignments([{ id: session.sessionId() }]);
    await clinical.rows('DELETE FROM kvt_encounterassignment WHERE id = ?', session.sessionId());
    await store().loadTargetsForSession(session.sessionId());
    expect(store()).toMatchObject({
      error: `Encounter assignment not found: ${session.sessionId()}`,
      listLoadedAtWriteEpoch: null,
    });
    expect(names()).toEqual(before);
  });

  it('shows no target without its data when these can not be read', async () => {
    store().addInlineDttObservation(clinical.id('mia-trials'), true);
    await settle();
    const { executeSql } = databaseService;
    // Fails the statements with this column alone. A list made without them would show 0 trials
    // for a target that has 1, so the whole load has to fail and leave the old rows.
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('AS scoreCorrect') ? Promise.reject(new Error('busy')) : executeSql(sql, params),
    );
    await store().loadTargetsForSession(session.sessionId());
    expect(store().error).toBe('busy');
    expect(row('mia-trials').totalTrials).toBe(1);
  });

  // Equal right after a load; a recorded entry raises the epoch of the app and leaves that of the
  // list behind.
  it('knows whether data were written since it was read', async () => {
    await store().loadTargetsForSession(session.sessionId());
    expect(store().listLoadedAtWriteEpoch).toBe(getAppDataWriteEpoch());
    store().addInlineCountObservation(clinical.id('mia-count'));
    await settle();
    expect(store().listLoadedAtWriteEpoch).toBeLessThan(getAppDataWriteEpoch());
  });
});

describe('an open target', () => {
  // An entry, a draft and an edit are open at once while the list is loaded again. State objects
  // are replaced and not changed, so before keeps what stood there ahead of the load.
  it('keeps what is being entered while its list is loaded again', async () => {
    const id = await open('mia-trials');
    store().addDttObservation(id, true);
    store().setCurrentNoteDraft('half a sen');
    store().enterEditMode();
    const before = store();
    await store().loadTargetsForSession(session.sessionId(), 'in-progress', 'sync_refresh');
    const { currentComponents, currentNoteDraft, editComponents } = store();
    expect({ currentComponents, currentNoteDraft, editComponents }).toEqual({
      currentComponents: before.currentComponents,
      currentNoteDraft: before.currentNoteDraft,
      editComponents: before.editComponents,
    });
  });

  // The count stays 1 and only the id of the entry changes, so a comparison of totals would miss
  // it. That is why followListRow reads the entries of an open count again even when its total is
  // the same.
  it('shows the entry that took the place of another one, so that Undo takes back what is there', async () => {
    const id = await open('mia-count');
    store().addCountObservation(id);
    await settle();
    const replace =
      "UPDATE msemr_observationcomponent SET id = 'of another device' WHERE msemr_observation_id = ?";
    await clinical.rows(replace, session.summaryId('mia-count'));
    await store().loadTargetsForSession(session.sessionId(), 'in-progress', 'sync_refresh');
    // The load does not wait for this reading, and Undo before it would still meet the old id.
    await vi.waitFor(() => expect(store().currentComponents).toMatchObject([{ id: 'of another device' }]));
    store().undoLastObservation(id);
    await settle();
    expect(await session.entries('mia-count')).toEqual([]);
  });

  // Three races: two openings, of which the later one stays; a close during an opening; a reset
  // during one. In the last two the answer that arrives late must not open the target, nor leave
  // isTargetDetailLoading set.
  it('is the one opened last, and none after it was closed or the account has gone', async () => {
    await Promise.all([open('mia-trials'), open('mia-count')]);
    expect(store().currentTarget?.name).toBe('Greets others');
    const opening = open('mia-trials');
    store().clearCurrentTarget();
    await opening;
    expect(store()).toMatchObject({ currentTarget: null, isTargetDetailLoading: false });
    const openingBefore = open('mia-trials');
    resetAllStores();
    await openingBefore;
    expect(store()).toMatchObject({ currentTarget: null, isTargetDetailLoading: false });
  });

  it('shows every entry, however many there are', async () => {
    store().addInlineCountObservation(clinical.id('mia-count'));
    await settle();
    // Numbers 2 to 600 add 599 entries to the one recorded by the store, 600 in all. They are
    // written directly, with nothing but their ids and their sequence.
    await clinical.rows(
      `WITH RECURSIVE numbers(n) AS (SELECT 2 UNION ALL SELECT n + 1 FROM numbers WHERE n < 600)
       INSERT INTO msemr_observationcomponent (id, msemr_observation_id, kvt_sequence)
       SELECT 'entry-' || n, ?, n FROM numbers`,
      session.summaryId('mia-count'),
    );
    await open('mia-count');
    expect(store().currentTarget?.totalTrials).toBe(600);
  });

  // Rejects once, so the next opening works and has to take the failure back. The last target is
  // not in the list of this session, which counts as a failure too.
  it('does not open without its data, or when the session does not list it', async () => {
    vi.spyOn(observations, 'getObservationsForTarget').mockRejectedValueOnce(new Error('busy'));
    await open('mia-trials');
    expect(store()).toMatchObject({ targetLoadFailed: true, currentTarget: null });
    await open('mia-count');
    expect(store().targetLoadFailed).toBe(false);
    await open('mia-future');
    expect(store().targetLoadFailed).toBe(true);
  });

  // The trial was recorded as wrong. Making its level count as correct afterwards must not turn 0
  // of 1 into 1 of 1, so the score has to come from the trial and not from its level.
  it('keeps the score of a prompted trial when its level counts otherwise since', async () => {
    const id = await open('mia-prompted');
    const { id: level = '', name = '' } =
      store().currentTarget?.promptLevels?.find(({ isIndependent }) => !isIndependent) ?? {};
    store().addPromptObservation(id, level, name, false);
    await settle();
    await clinical.rows('UPDATE kvt_promptlevel SET kvt_scoreascorrect = 1 WHERE id = ?', level);
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-prompted');
    expect(store().currentTarget).toMatchObject({ totalTrials: 1, correctTrials: 0, score: 0 });
  });

  it('offers the shared prompt levels, whether they name no target or an empty one', async () => {
    const offered = async () => {
      await store().loadTargetsForSession(session.sessionId());
      return row('mia-prompted').promptLevels?.map(({ name }) => name);
    };
    const levels = await offered();
    // Without this check two empty lists would be equal and prove nothing.
    expect(levels).not.toHaveLength(0);
    await clinical.rows("UPDATE kvt_promptlevel SET kvt_target_id = '' WHERE kvt_target_id IS NULL");
    expect(await offered()).toEqual(levels);
  });

  it('names the level of earlier trials also once their target has faded to the next one', async () => {
    const id = clinical.id('mia-prompted');
    for (const [place, name] of ['Full', 'Partial'].entries()) {
      await clinical.put('kvt_promptlevel', {
        id: name,
        kvt_name: name,
        kvt_target_id: id,
        kvt_sequence: place + 1,
      });
    }
    const workflow = await loadPromptingWorkflow(id);
    await savePromptingWorkflow(id, {
      changes: { ...workflow, fadingId: PROMPT_FADING_ACROSS_SESSIONS_ID },
    });
    await setActivePromptLevel(id, 'Full', true);
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-prompted');
    store().addPromptObservation(id, 'Full', 'Full', true);
    await settle();
    // The trial was given at Full. With Partial active by now, its name has to come from the level
    // stored with the trial and not from the active one.
    await setActivePromptLevel(id, 'Partial', true);
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-prompted');
    expect(store().currentComponents).toMatchObject([{ promptLevelName: 'Full', isCorrect: true }]);
  });

  it('shows the name and the score of a prompt level that was deleted since', async () => {
    const id = await open('mia-prompted');
    const { id: level = '', name = '' } =
      store().currentTarget?.promptLevels?.find(({ isIndependent }) => isIndependent) ?? {};
    store().addPromptObservation(id, level, name, true);
    await settle();
    // The row of the level stays, but with this sequence it is no longer offered, as the check on
    // promptLevels shows. The trial must keep its name and its score all the same.
    await clinical.rows('UPDATE kvt_promptlevel SET kvt_sequence = 1010101 WHERE id = ?', level);
    await store().loadTargetsForSession(session.sessionId());
    await open('mia-prompted');
    expect(store().currentTarget?.promptLevels?.some((other) => other.id === level)).toBe(false);
    expect(store().currentComponents).toMatchObject([{ promptLevelName: name, isCorrect: true }]);
  });
});

describe('an open target that is set up in another way meanwhile, as in another tab', () => {
  // Saves past the store, then loads the list. The load can begin to open the target anew without
  // waiting for it, so the helper waits until that is over. With no settings it serves as a plain
  // reload.
  const configure = async (name: string, settings: TargetSettingChanges) => {
    const owner = { kind: 'target', id: clinical.id(name) } as const;
    await saveTargetSettings(owner, settings, new Date().toISOString());
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    await vi.waitFor(() => expect(store().isTargetDetailLoading).toBe(false));
  };

  // A count and dtt are not both trials, so the load opens the target anew. That would be the
  // moment to lose the draft, which was never saved, as the empty savedNoteText shows.
  it('is recorded with its new measure, and keeps the comment that is being typed', async () => {
    const id = await open('mia-count');
    store().setCurrentNoteDraft('Tired');
    await configure('mia-count', { formOfMeasure: 'DTT' });
    expect(store()).toMatchObject({
      currentTarget: { id, formOfMeasureDetail: 'dtt' },
      currentNoteDraft: 'Tired',
      savedNoteText: '',
    });
    store().addDttObservation(id, true);
    await settle();
    expect(await session.summary('mia-count')).toMatchObject({ msemr_valuerationumeratorvalue: 1 });
  });

  // None of these changes makes the load open the target anew. The buttons and what stands above
  // them are held back by answersOf, while expectedTrials is not among them and goes over at once.
  it.each([
    ['mia-trials', PROMPT_FADING_WITHIN_TRIALS_ID],
    ['mia-prompted', null],
    ['mia-prompted', PROMPT_FADING_ACROSS_SESSIONS_ID],
    ['mia-steps', PROMPT_FADING_WITHIN_TRIALS_ID],
  ])('keeps its answers until it is opened again, however its prompts fade: %s', async (name, fadingId) => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const id = await open(name);
    const parts = ['formOfMeasureDetail', 'taPrompting', 'promptLevels', 'activePromptLevelId'] as const;
    const above = ['promptDelaySeconds', 'sdInstructions'] as const;
    const answers = () => [...parts, ...above].map((part) => store().currentTarget?.[part]);
    const before = answers();
    await setActivePromptLevel(id, clinical.id('prompt-gesture'), true);
    await savePromptingWorkflow(id, { changes: { fadingId, delaySeconds: 5 } });
    await configure(name, { expectedTrials: 9, sdInstructions: 'Your turn' });
    expect(store().currentTarget?.expectedTrials).toBe(9);
    expect(answers()).toEqual(before);
    await open(name);
    // Shows that the changes did arrive; otherwise the equality above would hold for want of any
    // change.
    expect(answers()).not.toEqual(before);
  });

  // The first trial is recorded while prompted, the second after the prompting ended, through the
  // same buttons that the open target has kept.
  it('names the prompt levels of its trials also when their prompting has ended', async () => {
    const id = await open('mia-prompted');
    const record = () => store().addPromptObservation(id, clinical.id('prompt-gesture'), 'Gesture', false);
    record();
    await savePromptingWorkflow(id, { changes: { fadingId: null } });
    await configure('mia-prompted', {});
    record();
    await settle();
    const shown = store().currentComponents;
    await configure('mia-prompted', {});
    // Compares the arrays by identity: a new one shows that the entries were read from the
    // database, so the names checked next are not just those entered.
    await vi.waitFor(() => expect(store().currentComponents).not.toBe(shown));
    const trial = { promptLevelName: 'Gesture', isCorrect: false };
    expect(store().currentComponents).toMatchObject([trial, trial]);
    expect(await session.entries('mia-prompted')).toMatchObject(
      [1, 2].map(() => ({ kvt_componentresponse_id: clinical.id('prompt-gesture') })),
    );
  });

  // A running stopwatch outweighs two changes that would take effect otherwise: the phase OnHold,
  // which takes the target off the list, and settings that change how it is measured. Once its
  // state is removed, the next load lets the target go.
  it.each([
    ['mia-total-duration', { formOfMeasure: 'DTT' }],
    ['mia-rate', { isSessionDuration: true }],
  ])('stays on the list as it is timed while its stopwatch runs: %s', async (name, settings) => {
    const id = clinical.id(name);
    const { formOfMeasureDetail } = row(name);
    // What changes after the end of a session counts in it only while it goes on.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = ?",
      session.sessionId(),
    );
    await saveStopwatchState(stopwatchKey(session.sessionId(), id), serializeStopwatch('running', 4_000));
    await changeTargetPhase(id, 'OnHold');
    await configure(name, settings);
    expect(row(name)).toMatchObject({ formOfMeasureDetail, isConfigured: true });
    await removeStopwatchState(stopwatchKey(session.sessionId(), id));
    await configure(name, {});
    expect(() => row(name)).toThrow('no target');
  });

  // Taken from MEASURES itself, so a measure added with a stopwatch entry is tested without a new
  // case. Both halves have to agree: measureAsRecorded leaves a timed target as it is, and
  // isTimedTarget knows the code under which its data are stored.
  it.each(Object.entries(MEASURES).filter(([, { entry }]) => BEGINNINGS[entry] === 'stopwatch'))(
    'keeps its measure while its stopwatch runs: %s',
    async (_kind, { storedCodes: [fomCode], observationCodes: [codeId = ''] }) => {
      const target = { goalId: 'timed', fomCode, isRateSessionDuration: false } as SessionSkillTarget;
      expect(await measureAsRecorded(session.sessionId(), [target], new Set(['timed']))).toEqual([target]);
      const collected = { targetId: 'timed', codeId, minimumTrials: 0, isPreliminary: null };
      expect(isTimedTarget(collected)).toBe(true);
    },
  );

  it('is timed as long as it is observed by now', async () => {
    await open('mia-rate');
    await configure('mia-rate', { observationPeriod: 120, isSessionDuration: false });
    expect(store().currentTarget).toMatchObject({ observationPeriodSeconds: 120 });
  });

  it('keeps its steps when they can not be read just now', async () => {
    await open('mia-steps');
    const steps = store().currentTarget?.taskAnalysisSteps;
    // Makes sure that there are steps to lose; two missing lists would be equal as well.
    expect(steps?.length).toBeGreaterThan(0);
    // The row then comes without steps, which followListRow takes for unreadable and not for
    // changed.
    vi.spyOn(targetDetails, 'loadStepsForTargets').mockRejectedValueOnce(new Error('busy'));
    await configure('mia-steps', {});
    expect(store().currentTarget?.taskAnalysisSteps).toEqual(steps);
  });

  // Step 1 is wrong and the other two are right: 2 of 3, or 67. Without step 1 it is 2 of 2, or
  // 100.
  it('scores in the list and when it is open without a step that was removed', async () => {
    const id = await open('mia-steps');
    store().startNewTrial(id);
    const [trial] = store().currentTrials;
    for (const { stepNumber } of trial?.steps ?? []) {
      store().collectTaskAnalysisStep(id, trial?.id ?? '', stepNumber, stepNumber > 1);
    }
    await settle();
    const { score } = row('mia-steps');
    const removedId = trial?.steps[0]?.goalTargetId ?? '';
    await clinical.rows('DELETE FROM kvtemr_goaltarget WHERE id = ?', removedId);
    // Empties the store, so that list and detail are built from the stored rows and not from the
    // trial still in memory.
    store().reset();
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    const listed = row('mia-steps').score;
    await open('mia-steps');
    expect([score, listed, store().currentTarget?.score, row('mia-steps').score]).toEqual([
      67, 100, 100, 100,
    ]);
  });

  // The trial in work keeps the steps with which it began, so it is completed by answers to those
  // alone. Were the added step put into it, the answers given here would leave it unfinished.
  it('asks for an added step from the trial on that follows the one in work', async () => {
    const id = await open('mia-steps');
    store().startNewTrial(id);
    const [begun] = store().currentTrials;
    const answer = (stepNumber: number) =>
      store().collectTaskAnalysisStep(id, begun?.id ?? '', stepNumber, true);
    answer(1);
    await settle();
    const chaining = { chaining: 0, stepsTaught: null };
    const steps = (begun?.steps ?? []).map(({ goalTargetId = '', description }) => ({
      id: goalTargetId,
      text: description,
    }));
    const added = { steps: [...steps, { id: null, text: 'Fold' }], chaining };
    await saveTaskAnalysisSteps(id, added, { steps, chaining });
    await configure('mia-steps', {});
    for (const { stepNumber } of begun?.steps.slice(1) ?? []) answer(stepNumber);
    await settle();
    await open('mia-steps');
    const texts = steps.map(({ text }) => ({ description: text }));
    expect(store().currentTrials).toMatchObject([{ status: 'completed', steps: texts }]);
    // A new trial stands first in the list, and it is the one that is given the added step.
    store().startNewTrial(id);
    expect(store().currentTrials[0]?.steps.at(-1)?.description).toBe('Fold');
  });

  // Goes through the cases in turn: a trial without an answer does not hold the new steps back;
  // one with an answer is left as it is; after it is finished, the next trial begins with the new
  // text; a correction in edit mode stays until it is saved.
  it('asks for the steps that it has by now, but in a trial that is being answered or corrected', async () => {
    const id = await open('mia-steps');
    store().startNewTrial(id);
    const rename = (text: string) =>
      clinical.rows(
        'UPDATE kvtemr_goaltarget SET kvtemr_detailtext = ? WHERE id = ?',
        text,
        store().currentTarget?.taskAnalysisSteps?.[0]?.id ?? '',
      );
    await rename('Fetch the soap');
    await configure('mia-steps', {});
    expect(store().currentTarget?.taskAnalysisSteps?.[0]?.description).toBe('Fetch the soap');
    store().startNewTrial(id);
    store().collectTaskAnalysisStep(id, store().currentTrials[0]?.id ?? '', 1, true);
    const { currentTrials } = store();
    await rename('Open the tap');
    await configure('mia-steps', {});
    // The very same array, not just an equal one: nothing was read over the trial in work.
    expect(store().currentTrials).toBe(currentTrials);

    const answerOthers = () => {
      const [trial] = store().currentTrials;
      for (const { stepNumber } of trial?.steps ?? [])
        store().collectTaskAnalysisStep(id, trial?.id ?? '', stepNumber, true);
    };
    answerOthers();
    store().startNewTrial(id);
    expect(store().currentTrials[0]?.steps[0]?.description).toBe('Open the tap');
    answerOthers();
    await settle();
    store().enterEditMode();
    store().setEditStepResult(store().editTrials[0]?.id ?? '', 1, 'notCompleted');
    await rename('Close the tap');
    await configure('mia-steps', {});
    expect(store().editTrials[0]?.steps[0]?.result).toBe('notCompleted');
    expect(await store().saveEdits()).toBe(true);
    await configure('mia-steps', {});
    expect(store().currentTrials).toMatchObject([{ steps: [{ result: 'notCompleted' }, {}, {}] }, {}]);
    store().startNewTrial(id);
    expect(store().currentTrials[0]?.steps[0]?.description).toBe('Close the tap');
  });
});

describe('the comment on a target', () => {
  // The stored text has three parts on lines of their own: the flag, the comment and the trail. An
  // edit has to replace the middle one alone.
  it('is stored without data, and keeps its flag and its exclusion trail when it is edited', async () => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    await open('mia-trials');
    store().setCurrentNoteDraft('  Needed breaks. ');
    expect(await store().saveCurrentTargetNote()).toBe(true);
    await store().setTargetCommentIncludeInNarrative(true);
    // Adds the trail without telling the store, so the edit has to start from the stored text and
    // not from what the store remembers.
    await clinical.rows(
      'UPDATE msemr_observation SET kvtemr_valuetext = kvtemr_valuetext || char(10) || ? WHERE id = ?',
      '[Restored to analysis] — Ada on 2026-01-01T10:00:00Z',
      session.summaryId('mia-trials'),
    );
    const version = store().targetCommentsVersion;
    expect(await store().saveTargetCommentEdit('Needed two breaks.')).toBe(true);
    expect(store()).toMatchObject({ targetCommentsVersion: version + 1, targetCommentEditedThisVisit: true });
    expect((await session.summary('mia-trials'))?.kvtemr_valuetext).toBe(
      '[include-in-narrative]\nNeeded two breaks.\n[Restored to analysis] — Ada on 2026-01-01T10:00:00Z',
    );
    await open('mia-trials');
    expect(store()).toMatchObject({
      savedNoteText: 'Needed two breaks.',
      targetCommentIncludeInNarrative: true,
    });
  });

  // First the draft equals what was saved, so followStoredNote may replace it. Then the draft has
  // words of its own, so it is left alone, and saving puts it on a line below what was written
  // elsewhere.
  it('is saved beside one that somebody else has written meanwhile, and both are shown', async () => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const id = await open('mia-trials');
    const saveElsewhere = (text: string) => saveTargetObservationNoteEdit(session.sessionId(), id, text);
    const stored = async () => observationNoteText((await session.summary('mia-trials'))?.kvtemr_valuetext);
    store().setCurrentNoteDraft('Tired');
    await store().saveCurrentTargetNote();
    await saveElsewhere('Tired. Bit his hand, nurse called.');
    await store().followStoredNote();
    expect(store().currentNoteDraft).toBe('Tired. Bit his hand, nurse called.');

    store().setCurrentNoteDraft('Tired. Went home early.');
    await saveElsewhere('Nurse called twice.');
    await store().followStoredNote();
    expect(store().currentNoteDraft).toBe('Tired. Went home early.');
    expect(await store().saveCurrentTargetNote()).toBe(true);
    const both = 'Nurse called twice.\nTired. Went home early.';
    expect(await stored()).toBe(both);
    await vi.waitFor(() => expect(store().currentNoteDraft).toBe(both));
  });

  // The save is begun but not awaited, and the same target is opened in another session before its
  // end is awaited. The joined text belongs to the first session; shown in the second, it could be
  // stored there with the next save.
  it('is not taken for that of another session in which the target was opened meanwhile', async () => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const id = await open('mia-trials');
    const stored = async () => observationNoteText((await session.summary('mia-trials'))?.kvtemr_valuetext);
    store().setCurrentNoteDraft('Tired');
    await store().saveCurrentTargetNote();
    store().setCurrentNoteDraft('Tired. Went home early.');
    await saveTargetObservationNoteEdit(session.sessionId(), id, 'Nurse called.');
    const leaving = store().saveCurrentTargetNote();
    await load('session-ready');
    await open('mia-trials');
    const { savedNoteText, currentNoteDraft } = store();
    expect(await leaving).toBe(true);
    expect(await stored()).toBe('Nurse called.\nTired. Went home early.');
    expect(store()).toMatchObject({ savedNoteText, currentNoteDraft });
  });

  it('leaves a mark when it is emptied, by which other devices learn of it', async () => {
    await open('mia-trials');
    store().setCurrentNoteDraft('About another learner.');
    await store().saveCurrentTargetNote();
    // The second round empties what is empty already. The pattern spans the whole text, so a
    // single line with the mark is left and nothing of the comment.
    for (let i = 0; i < 2; i++) {
      expect(await store().saveTargetCommentEdit(' ')).toBe(true);
      expect((await session.summary('mia-trials'))?.kvtemr_valuetext).toMatch(/^\[seen-by:[^\n]+\]$/);
    }
    const id = await open('mia-trials');
    expect(store().savedNoteText).toBe('');
    const history = await loadTargetHistoryItems(id);
    // The mark alone is no data: neither the history nor isSessionRecorded may count the session
    // for it.
    expect(history.some(({ sessionId }) => sessionId === session.sessionId())).toBe(false);
    // It can be planned anew for another day.
    expect(await isSessionRecorded(session.sessionId())).toBe(false);
  });

  it('is not flagged when that can not be stored', async () => {
    await open('mia-trials');
    // The flag is shown as set before it is stored, and goes back when the transaction fails.
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    const flagged = store().setTargetCommentIncludeInNarrative(true);
    expect(store().targetCommentIncludeInNarrative).toBe(true);
    await flagged;
    expect(store().targetCommentIncludeInNarrative).toBe(false);
    expect(session.saveError()).toMatch('Failed to save observation.');
  });
});

it('names techniques, and lists an unknown one by its id', async () => {
  expect(row('mia-count').interventionTechniques).toBe('Modeling, Reinforcement');
  // As some clients write ids.
  await clinical.rows(
    'UPDATE kvtemr_goaltarget SET kvtemr_detailtext = upper(kvtemr_detailtext) WHERE lower(kvtemr_measure_id) = ?',
    INTERVENTION_MEASURE_CONCEPT_ID,
  );
  await store().loadTargetsForSession(session.sessionId());
  expect(row('mia-count').interventionTechniques).toBe('Modeling, Reinforcement');
  await clinical.rows(
    "UPDATE msemr_codeableconcept SET id = upper(id) WHERE COALESCE(msemr_text, msemr_name) IN ('Modeling', 'Reinforcement')",
  );
  await store().loadTargetsForSession(session.sessionId());
  expect(row('mia-count').interventionTechniques).toBe('Modeling, Reinforcement');
  // Each on a line of its own, also where a name has a comma.
  await clinical.rows(
    "UPDATE msemr_codeableconcept SET msemr_text = 'Modeling, video' WHERE COALESCE(msemr_text, msemr_name) = 'Modeling'",
  );
  await store().loadTargetsForSession(session.sessionId());
  // The stored name has a comma, so splitting at commas would make three techniques of two.
  expect(normalizeStepList(row('mia-count').interventionTechniques)).toBe('Modeling, video\nReinforcement');
  // No concept has this id, so there is no name to show and the id itself is listed.
  await clinical.rows(
    "UPDATE kvtemr_goaltarget SET kvtemr_detailtext = 'unknown' WHERE lower(kvtemr_measure_id) = ?",
    INTERVENTION_MEASURE_CONCEPT_ID,
  );
  await store().loadTargetsForSession(session.sessionId());
  expect(row('mia-count').interventionTechniques).toBe('unknown');
});

// Set to values that a reset would change, to tell what it touches. The version is kept at 3:
// going back, it could repeat a number that was already used.
it('empties itself when the account goes away', () => {
  useDataCollectionStore.setState({ targetCommentsVersion: 3, isEditMode: true });
  resetAllStores();
  expect(store()).toMatchObject({
    listItems: [],
    patientId: null,
    isEditMode: false,
    targetCommentsVersion: 3,
  });
});
