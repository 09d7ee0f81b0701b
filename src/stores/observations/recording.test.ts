/*
 * Records and takes back data points through the store and compares what it shows with what the
 * database holds. The store changes its rows and its open target at once and writes behind them,
 * so assertions before `settle` are about the screen and those after it about stored summaries and
 * entries. A further `loadTargetsForSession` shows whether a new read agrees. Failures are made by
 * replacing `databaseService.transaction`, and data from elsewhere by putting rows straight into
 * the tables or through `pull`.
 */
import { addHours } from 'date-fns';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { watchDeliveries } from '../../database/base/deliveryWatch';
import { databaseService } from '../../database/databaseService';
import { runWithAdmissionClosed } from '../../ground/platform/commandGate';
import { excludeObservation } from '../../queries/observations/excludeObservation';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { deleteTarget } from '../../queries/targets/targets';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { isUnconfirmedZeroBehavior } from '../../services/observations/targetRules';
import {
  notePulledSessionData,
  settlePulledSessionData,
} from '../../services/sessions/pulled/settlePulledSessionData';
import { primePull } from '../../services/sync/pull/primePull';
import { applyPulledBatch } from '../../services/sync/pull/writes/applyPulledBatch';
import { planPulledBatch } from '../../services/sync/pull/writes/planPulledBatch';
import { observeSyncNotices } from '../../services/sync/status/syncNotices';
import { connectSync, syncParts } from '../../services/sync/syncParts';
import { useAuthStore } from '../auth/useAuthStore';
import { useDataCollectionStore } from './useDataCollectionStore';

const session = setUpCollectionSession();
const { clinical, store, row, open, settle, summary, entries } = session;

/**
 * Compared in full with both the store's save error and the notices, so a change of the wording
 * has to be made here too.
 */
const NOT_SAVED = 'Failed to save observation. Please check your device storage and try again.';

/** The next transactions fail, as on a full disk. */
function refuseWrites(times: number) {
  // Each refusal is used up by one call, after which the spy passes calls on to the real
  // transaction. With `refuseWrites(2)` and three taps, the first two fail and the third is
  // stored.
  const transaction = vi.spyOn(databaseService, 'transaction');
  for (let time = 0; time < times; time++) transaction.mockRejectedValueOnce(new Error('disk full'));
}

/** The next transaction finds its worker gone, or gets no answer from it. The next worker is there at once. */
function loseWorker(moment: 'before' | 'after') {
  // The real function is taken before the spy replaces it; otherwise the call below would run into
  // the mock itself.
  const { transaction } = databaseService;
  vi.spyOn(databaseService, 'transaction').mockImplementationOnce(async (work) => {
    // Here the work is committed and only the answer is lost, so the caller gets the same error as
    // when nothing was stored. It can't tell the two cases apart by the error.
    if (moment === 'after') await transaction(work);
    throw new Error('DESKTOP_DB_WORKER_GONE');
  });
}

/** Entries come with a sync: id, summary and number of each. */
async function pull(values: unknown[][]) {
  const table = 'msemr_observationcomponent';
  const state = (await primePull([table])).states.get(table);
  if (!state) throw new Error('no such table');
  const rows = { columns: ['id', 'msemr_observation_id', 'kvt_sequence'], values };
  // The two functions that deal with pulled session data are connected before the batch is
  // applied, so that they take part in it. Without them the rows would arrive without the
  // session's own handling.
  connectSync({ ...syncParts, notePulledSessionData, settlePulledSessionData });
  await applyPulledBatch(await planPulledBatch(state, rows, watchDeliveries(), false), () => undefined);
}

describe('a data point', () => {
  it('is shown at once, and stored with its summary and their queue entries', async () => {
    const id = await open('mia-trials');
    const pushAfterMutation = vi.fn();
    clinical.connectQueries({ pushAfterMutation });
    store().addDttObservation(id, true);
    store().addDttObservation(id, false);
    // Nothing has been awaited since the taps, so these figures come from memory alone: 1 correct
    // of 2 is 50.
    expect(row('mia-trials')).toMatchObject({
      totalTrials: 2,
      correctTrials: 1,
      score: 50,
      lastResponse: 'No',
    });
    // The open target lists its newest entry first, while `entries` gives the stored ones in the
    // order of recording.
    expect(store().currentComponents.map(({ isCorrect }) => isCorrect)).toEqual([false, true]);

    await settle();
    expect(await summary('mia-trials')).toMatchObject({
      kvt_target_id: id,
      kvt_encounterservice_id: session.sessionId(),
      kvt_performer_id: clinical.id('clinician'),
      msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
      msemr_status: 'preliminary',
      msemr_valuerationumeratorvalue: 1,
      msemr_valueratiodenominatorvalue: 2,
    });
    expect((await entries('mia-trials')).map((entry) => entry.msemr_obscomponentcode_id)).toEqual([
      DTT_YES_ID,
      DTT_NO_ID,
    ]);
    // Two points share one summary, and the second changes a summary whose insert is still queued,
    // so no update is added. The list is sorted because the order in the queue is not the subject
    // here.
    expect((await clinical.queued()).toSorted()).toEqual([
      'insert msemr_observation',
      'insert msemr_observationcomponent',
      'insert msemr_observationcomponent',
    ]);
    expect(pushAfterMutation).toHaveBeenCalled();
  });

  it.each([
    ['mia-count', () => store().addCountObservation, [], { msemr_valuetypequantityvalue: 1 }, {}],
    [
      'mia-average-duration',
      () => store().addDurationObservation,
      [1_999],
      { msemr_status: 'final' },
      { msemr_valuequantityvalue: 1 },
    ],
    [
      'mia-prompted',
      () => store().addPromptObservation,
      ['gesture', 'Gesture', false],
      { msemr_valuerationumeratorvalue: 0, msemr_valueratiodenominatorvalue: 1 },
      { kvt_componentresponse_id: 'gesture', msemr_valuequantityvalue: 0 },
    ],
    [
      'mia-rate',
      () => store().addRateObservation,
      [3, 60_900],
      { msemr_valuerationumeratorvalue: 60, msemr_valuetypequantityvalue: 1, msemr_valueboolean: 0 },
      { msemr_valuequantityvalue: 3, msemr_valuerationumerator: 60 },
    ],
    // A skill's rate over the session is counted like a count, and stored as a rate.
    [
      'mia-session-rate',
      () => store().addCountObservation,
      [],
      {
        msemr_code_id: OBSERVATION_CODE_IDS.RatePerHour,
        msemr_valueboolean: 1,
        msemr_valuetypequantityvalue: 1,
      },
      { msemr_valuequantityvalue: null },
    ],
  ])('of %s is stored in the form of its measure', async (name, action, values, storedSummary, entry) => {
    // The table holds functions that fetch the action, not the actions themselves: `store()` may
    // only be called once the test runs. Part seconds are cut off on the way to storage, so 1_999
    // ms is stored as 1 and 60_900 ms as 60.
    const id = await open(name);
    (action() as (...args: unknown[]) => unknown)(id, ...values);
    // Kept before the writes settle, so that the last assertion can compare the score shown at
    // once with the one calculated from the stored data.
    const shown = store().currentTarget;
    await settle();
    expect(await summary(name)).toMatchObject(storedSummary);
    expect(await entries(name)).toMatchObject([{ kvt_sequence: 1, statuscode: 'Completed', ...entry }]);
    // What was shown at once is what a new read gives.
    const { totalTrials, score } = row(name);
    // The reload replaces the figures kept in memory. A difference between the calculation on a
    // tap and the one on a read would show up here.
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    expect(row(name)).toMatchObject({ totalTrials, score, hasObservations: true });
    await open(name);
    expect(store().currentTarget).toMatchObject({ totalTrials: 1, score: shown?.score ?? null });
  });

  it('is counted with what a sync has brought since the target was opened', async () => {
    const id = await open('mia-trials');
    store().addDttObservation(id, true);
    await settle();
    // These two entries go into the table without passing through the store, which therefore still
    // shows one trial until the refresh.
    for (const entryId of ['brought-1', 'brought-2']) {
      const msemr_observation_id = session.summaryId('mia-trials');
      const fields = { msemr_observation_id, msemr_obscomponentcode_id: DTT_YES_ID };
      await clinical.put('msemr_observationcomponent', { id: entryId, ...fields });
    }
    await store().loadTargetsForSession(session.sessionId(), 'in-progress', 'sync_refresh');
    // Beside its row the open target must not tell another figure.
    await vi.waitFor(() => expect(store().currentComponents).toHaveLength(3));
    // One own trial and two brought ones, all correct. The next tap has to build on these three: 3
    // correct of 4 is 75, whereas counting on from the single own trial would give 1 of 2.
    expect(store().currentTarget).toMatchObject({ totalTrials: 3, correctTrials: 3 });
    store().addDttObservation(id, false);
    const shown = { totalTrials: 4, correctTrials: 3, score: 75 };
    await vi.waitFor(() => expect(row('mia-trials')).toMatchObject(shown));
    expect(store().currentTarget).toMatchObject(shown);
  });

  it('that can not be stored is taken off the screen again, and the user is told where they tapped', async () => {
    const id = await open('mia-trials');
    const notices: string[] = [];
    onTestFinished(observeSyncNotices((notice) => void notices.push(notice)));
    store().addDttObservation(id, true);
    await settle();
    // Two of the three taps fail, and the last one is stored. Rolling back by restoring an earlier
    // state of the screen would lose it; each failed point has to be taken out by itself.
    refuseWrites(2);
    store().addDttObservation(id, false);
    store().addDttObservation(id, false);
    store().addDttObservation(id, true);
    // All three taps show at first: 2 correct of 4. Without the two that failed, 2 of 2 remain,
    // which is a score of 100.
    expect(row('mia-trials')).toMatchObject({ totalTrials: 4, correctTrials: 2 });
    await vi.waitFor(() =>
      expect(row('mia-trials')).toMatchObject({ totalTrials: 2, correctTrials: 2, score: 100 }),
    );
    expect(store().currentComponents).toHaveLength(2);
    // The list joins one save error and the notices, so two entries mean that the two failures in
    // a row led to a single notice.
    expect([session.saveError(), ...notices]).toEqual([NOT_SAVED, NOT_SAVED]);
    expect(await entries('mia-trials')).toHaveLength(2);
  });

  it('that can not be stored is told again after ten seconds, however quickly presses follow', async () => {
    const id = await open('mia-trials');
    const notices: string[] = [];
    onTestFinished(observeSyncNotices((notice) => void notices.push(notice)));
    const now = vi.spyOn(Date, 'now');
    // Starting a minute ahead puts the first press more than ten seconds after a notice that
    // another test may have caused.
    const start = Date.now() + 60_000;
    // The notices come at 0, 12 and 24 seconds. Presses at 4 and 8 stay silent, and so do 16 and
    // 20, which are within ten seconds of the one at 12. If silent failures restarted the wait,
    // only the first would be told.
    for (const seconds of [0, 4, 8, 12, 16, 20, 24]) {
      now.mockReturnValue(start + seconds * 1_000);
      refuseWrites(1);
      store().addDttObservation(id, false);
      await settle();
    }
    expect(notices).toEqual([NOT_SAVED, NOT_SAVED, NOT_SAVED]);
  });

  it('is refused for a target that another tab or a colleague has removed, and the user is told why', async () => {
    const id = await open('mia-trials');
    // This removes the target in the database without telling the store, so the tap still shows
    // and is refused only when it is to be written.
    await deleteTarget(id);
    store().addDttObservation(id, true);
    await settle();
    expect(session.saveError()).toBe('Failed to save observation. This target was removed in the meantime.');
    expect(await session.summary('mia-trials')).toBeUndefined();
    // The refused point leaves the open target after the message is set, so this has to wait for
    // it.
    await vi.waitFor(() => expect(store().currentComponents).toEqual([]));
  });

  it('that is lost with the worker of the database leaves the screen again, and the user is told', async () => {
    const id = await open('mia-trials');
    // Only the first transaction is lost. The correct answer goes with it, while the incorrect one
    // that follows is stored by the next worker: 1 trial, 0 correct.
    loseWorker('before');
    for (const isCorrect of [true, false]) store().addDttObservation(id, isCorrect);
    await settle();
    expect(session.saveError()).toBe(NOT_SAVED);
    await vi.waitFor(() => expect(row('mia-trials')).toMatchObject({ totalTrials: 1, correctTrials: 0 }));
    expect(await entries('mia-trials')).toMatchObject([{ msemr_obscomponentcode_id: DTT_NO_ID }]);
  });

  it('leaves nothing behind when its entry fails after its summary', async () => {
    const id = await open('mia-count');
    const transaction = databaseService.transaction;
    // The work runs in a real transaction in which only the insert of the entry is rejected. The
    // statements before it have really been carried out, so the test depends on the rollback to
    // remove the summary and what was queued with it.
    vi.spyOn(databaseService, 'transaction').mockImplementationOnce((work) =>
      transaction((tx) =>
        work({
          ...tx,
          executeSql: (sql, params) =>
            sql.includes('INTO msemr_observationcomponent')
              ? Promise.reject(new Error('disk full'))
              : tx.executeSql(sql, params),
        }),
      ),
    );
    store().addCountObservation(id);
    await vi.waitFor(() => expect(row('mia-count').totalTrials).toBe(0));
    expect(await summary('mia-count')).toBeUndefined();
    expect(await clinical.queued()).toEqual([]);
  });

  it('needs somebody who is signed in', async () => {
    const id = await open('mia-count');
    // The user signs out after the target was opened, so the tap reaches the store with everything
    // in place but a performer.
    useAuthStore.setState({ userId: null });
    store().addCountObservation(id);
    await vi.waitFor(() => expect(store().currentComponents).toEqual([]));
    expect(session.saveError()).toBe(
      'Failed to save observation: you are not signed in. Please sign in and try again.',
    );
  });

  it('is told with its time when a timing can not be stored: no other press repeats that', async () => {
    // All transactions fail here, not just the next, so trying again does not help either.
    vi.spyOn(databaseService, 'transaction').mockRejectedValue(new Error('disk full'));
    // True is returned before the write has failed, so the caller may already have reset its
    // stopwatch. The message is then the only place where the time survives: 65_000 ms is told as
    // "1m 5s".
    expect(store().addInlineDurationObservation(clinical.id('mia-total-duration'), 65_000)).toBe(true);
    await vi.waitFor(() =>
      expect(session.saveError()).toMatch(/what was timed: Plays with others, 1m 5s\.$/),
    );
  });

  it('of less than a second is none, and one of a duration without a type neither', async () => {
    const id = await open('mia-total-duration');
    // True although nothing is recorded: there is nothing to keep, so the stopwatch may be reset.
    // False is for timings that could have been recorded, as `recordDuration` tells.
    expect(store().addDurationObservation(id, 999)).toBe(true);
    const { currentTarget } = store();
    // Only the open target loses its type, not its row. That is enough, since `recordDuration`
    // looks at the open target first.
    useDataCollectionStore.setState({
      currentTarget: currentTarget && { ...currentTarget, durationType: null },
    });
    expect(store().addDurationObservation(id, 5_000)).toBe(true);
    expect(store().currentComponents).toEqual([]);
  });
});

it.each(['read', 'still being read'])(
  'is kept at once when another tab was in another session, and the open target is %s',
  async (state) => {
    const id = clinical.id('mia-trials');
    // The promise is kept and not always awaited, so in the second case the detail is still being
    // read while the session is changed and the taps arrive.
    const isOpen = store().loadTargetDetail(id);
    if (state === 'read') await isOpen;
    // Both loads are started without waiting. The taps below fall in between, and the late answer
    // for the other session must neither replace the list nor drop them.
    const isAway = store().loadTargetsForSession(clinical.id('session-ready'), 'ready-to-submit');
    const isBack = store().loadTargetsForSession(session.sessionId(), 'in-progress');
    for (const isCorrect of [true, true, false]) store().addDttObservation(id, isCorrect);
    store().undoLastObservation(id);
    // Three taps less the one undone leave the two correct ones, on the screen before any of the
    // reads has finished.
    expect(store().currentTarget).toMatchObject({ totalTrials: 2, correctTrials: 2 });
    await Promise.all([isOpen, isAway, isBack]);
    await session.settle();
    expect(await session.entries('mia-trials')).toHaveLength(2);
    await vi.waitFor(() =>
      expect(session.row('mia-trials')).toMatchObject({ totalTrials: 2, correctTrials: 2 }),
    );
  },
);

it('counts the earlier data points also before they are read', async () => {
  const id = await open('mia-trials');
  for (const isCorrect of [true, true]) store().addDttObservation(id, isCorrect);
  await settle();
  // Closing the target drops its entries from memory, so the next opening has to read them again.
  store().clearCurrentTarget();
  const opening = store().loadTargetDetail(id);
  // Tapped while the two earlier entries are still being read. The new one must nevertheless get
  // number 3; numbered by what is in memory it would become a second number 1, and the summary
  // would tell 1 trial instead of 3.
  store().addDttObservation(id, false);
  await opening;
  expect(store().currentComponents.map(({ sequence }) => sequence)).toEqual([3, 2, 1]);
  expect(await summary('mia-trials')).toMatchObject({ msemr_valueratiodenominatorvalue: 3 });
});

describe('taking a data point back', () => {
  it('removes the one just recorded, also while it is still being stored', async () => {
    const id = await open('mia-trials');
    store().addDttObservation(id, false);
    await settle();
    store().addDttObservation(id, true);
    // The undo comes before the write of the second point has finished. It has to remove that
    // point and not the stored first one, and the last response falls back to "No".
    store().undoLastObservation(id);
    expect(row('mia-trials')).toMatchObject({ totalTrials: 1, correctTrials: 0, lastResponse: 'No' });
    await settle();
    expect(await entries('mia-trials')).toMatchObject([{ msemr_obscomponentcode_id: DTT_NO_ID }]);
  });

  it.each([
    ['the open target', 'mia-trials', () => store().undoLastObservation],
    ['its row', 'mia-trials', () => store().undoInlineObservation],
  ])('takes back one on %s, also when the answer was lost with the database', async (_place, name, undo) => {
    const id = await open(name);
    for (const isCorrect of [true, false, false]) store().addDttObservation(id, isCorrect);
    await settle();
    // Without an open target the undo has only the row to work from and must find the last entry
    // in the database.
    if (_place === 'its row') store().clearCurrentTarget();
    // The removal is committed, but the store is told of an error. Taking this for a failure and
    // removing the last entry once more would leave one of three; two must remain.
    loseWorker('after');
    undo()(id);
    await settle();
    expect(await entries(name)).toHaveLength(2);
  });

  it('leaves no summary without entries, unless it carries a comment', async () => {
    const id = await open('mia-trials');
    store().addDttObservation(id, true);
    store().undoLastObservation(id);
    await settle();
    // A summary left behind without entries would pass for collected data on the next read, so it
    // goes with its last entry.
    expect(await summary('mia-trials')).toBeUndefined();
    expect(row('mia-trials')).toMatchObject({ totalTrials: 0, hasObservations: false });

    store().setCurrentNoteDraft(' Tired today. ');
    // The comment is stored in the same summary before anything is recorded. Taking the only point
    // back may then clear the figures but not delete the row. The draft is stored without its
    // outer spaces.
    expect(await store().saveCurrentTargetNote()).toBe(true);
    store().addDttObservation(id, true);
    store().undoLastObservation(id);
    await settle();
    expect(await summary('mia-trials')).toMatchObject({
      kvtemr_valuetext: 'Tired today.',
      msemr_valuerationumeratorvalue: null,
    });
  });

  it('shows the data point again when the database keeps it', async () => {
    const id = await open('mia-count');
    store().addCountObservation(id);
    await settle();
    // The refusal hits the undo, as the count itself has already been stored. The row goes to 0 at
    // once and has to return to 1.
    refuseWrites(1);
    store().undoLastObservation(id);
    expect(row('mia-count').totalTrials).toBe(0);
    await vi.waitFor(() => expect(row('mia-count').totalTrials).toBe(1));
    expect(store().currentComponents).toHaveLength(1);
    expect(session.saveError()).toBe(NOT_SAVED);
  });
});

describe('a sum that another program stored without entries', () => {
  it.each([
    ['mia-count', OBSERVATION_CODE_IDS.Count, { msemr_valuetypequantityvalue: 4 }, 4],
    [
      'mia-session-rate',
      OBSERVATION_CODE_IDS.RatePerHour,
      { msemr_valueratiodenominatorvalue: 4, msemr_valuetypequantityvalue: 4 },
      4,
    ],
    [
      'mia-trials',
      OBSERVATION_CODE_IDS.DTTGoal,
      { msemr_valuerationumeratorvalue: 3, msemr_valueratiodenominatorvalue: 4 },
      4,
    ],
    [
      'mia-average-duration',
      OBSERVATION_CODE_IDS.AverageDuration,
      { msemr_valuetypequantityvalue: 20, msemr_valuerationumeratorvalue: 2 },
      2,
    ],
  ])('of %s stays when more is recorded and taken back', async (name, code, values, recorded) => {
    // The summary is put into the table with no entries beside it. The last column of the table is
    // the number of points that it stands for: for the average it is the 2 in the numerator, not
    // the 20 seconds.
    await clinical.put('msemr_observation', {
      id: session.summaryId(name),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id(name),
      msemr_code_id: code,
      ...values,
    });
    const load = () => store().loadTargetsForSession(session.sessionId());
    await load();
    const id = await open(name);
    if (name === 'mia-trials') store().addDttObservation(id, true);
    else if (name === 'mia-average-duration') store().addDurationObservation(id, 20_000);
    else store().addCountObservation(id);
    // Recording turns the sum into single entries and adds the new one, so a count of 4 becomes 5
    // entries. Without that split the new entry would be the only one, and a read would count 1.
    await vi.waitFor(() => expect(store().currentComponents).toHaveLength(recorded + 1));
    await load();
    expect(row(name).totalTrials).toBe(recorded + 1);
    await open(name);
    // The first undo removes the new point and the second reaches into the former sum: 5, 4, 3 for
    // a count. The reload follows each undo without `settle`, so a removal still being written
    // must not reappear.
    for (const left of [recorded, recorded - 1]) {
      store().undoLastObservation(id);
      await load();
      expect(row(name).totalTrials).toBe(left);
    }
  });

  it.each([
    ['an open target', async () => store().undoLastObservation(await open('mia-count'))],
    ['a row of the list', async () => store().undoInlineObservation(clinical.id('mia-count'))],
  ])('is not taken back as a whole on %s', async (_place, undo) => {
    // Nothing was recorded in this session, so the stored 4 is all there is. The undo has to take
    // one from it and leave 3; deleting the summary would lose the other three.
    await clinical.put('msemr_observation', {
      id: session.summaryId('mia-count'),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id('mia-count'),
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: 4,
    });
    await store().loadTargetsForSession(session.sessionId());
    await undo();
    await settle();
    await vi.waitFor(() => expect(row('mia-count').totalTrials).toBe(3));
    expect(await summary('mia-count')).toMatchObject({ msemr_valuetypequantityvalue: 3 });
  });

  it('of timings counts with the next one in the history, too, while the session runs', async () => {
    const name = 'mia-average-duration';
    const id = clinical.id(name);
    await clinical.put('msemr_observation', {
      id: session.summaryId(name),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: id,
      msemr_code_id: OBSERVATION_CODE_IDS.AverageDuration,
      msemr_valuetypequantityvalue: 60,
      msemr_valuerationumeratorvalue: 3,
      statecode: 'Active',
    });
    await store().loadTargetsForSession(session.sessionId());
    const history = async () =>
      (await loadTargetHistoryItems(id)).find((item) => item.id === session.summaryId(name))?.scoreDisplay;
    store().addInlineDurationObservation(id, 20_000);
    await settle();
    // Three timings of 60 seconds on average are 180 seconds. With 20 more that is 200 over 4
    // timings, hence 0:50. A plain average of 60 and 20 would be 0:40.
    expect(await history()).toBe('0:50');
    store().undoInlineObservation(id);
    // The second undo takes one timing of 60 seconds from the former sum. What is left is 120
    // seconds over 2, and with 90 more 210 over 3, hence 1:10.
    store().undoInlineObservation(id);
    store().addInlineDurationObservation(id, 90_000);
    await settle();
    expect(await history()).toBe('1:10');
  });

  it('of events over the session is told in the note as it is listed once some were taken back', async () => {
    const name = 'mia-throwing-rate';
    const id = clinical.id(name);
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = ?",
      session.sessionId(),
    );
    await clinical.put('msemr_observation', {
      id: session.summaryId(name),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: id,
      msemr_code_id: OBSERVATION_CODE_IDS.RatePerHour,
      msemr_valueboolean: 1,
      msemr_valueratiodenominatorvalue: 4,
      msemr_valuetypequantityvalue: 4,
    });
    await store().loadTargetsForSession(session.sessionId(), 'in-progress');
    // One of the 4 events is taken back. The row and the note must both tell 3: the note may
    // neither repeat the old sum nor tell a rate where the list shows a count.
    store().undoInlineObservation(id);
    await settle();
    expect(row(name).totalTrials).toBe(3);
    const { insights } = await loadCategorizedInsights(session.sessionId(), [row(name)]);
    expect(insights).toMatchObject([{ scoreString: '3' }]);
  });

  it('gives way by as many as were taken back in quick succession', async () => {
    await clinical.put('msemr_observation', {
      id: session.summaryId('mia-count'),
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id('mia-count'),
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: 4,
    });
    await store().loadTargetsForSession(session.sessionId());
    const id = await open('mia-count');
    store().addCountObservation(id);
    // No undo waits for the one before it. The first takes the new count and the other three take
    // from the sum of 4, so each has to build on what the screen shows, not on what is stored by
    // then.
    for (const left of [4, 3, 2, 1]) {
      store().undoLastObservation(id);
      expect(row('mia-count').totalTrials).toBe(left);
    }
    await settle();
    expect(await entries('mia-count')).toHaveLength(1);
  });

  it.each(['where it was split', 'where its entries come from'])(
    'counts once when its entries turn up after all, %s',
    async (place) => {
      const summaryId = session.summaryId('mia-count');
      await clinical.put('msemr_observation', {
        id: summaryId,
        kvt_encounterservice_id: session.sessionId(),
        kvt_target_id: clinical.id('mia-count'),
        kvt_performer_id: clinical.id('clinician'),
        msemr_code_id: OBSERVATION_CODE_IDS.Count,
        msemr_valuetypequantityvalue: 2,
      });
      await store().loadTargetsForSession(session.sessionId());
      // The sum of 2 is split by this tap into entries 1 and 2, and the tap itself becomes the
      // third.
      store().addInlineCountObservation(clinical.id('mia-count'));
      await settle();
      // The entries behind the sum arrive under ids of their own but with the same numbers 1 and 2
      // as those made by the split. Counted beside them they would make 5 instead of 3.
      const late = [1, 2].map((number) => [`late ${number}`, summaryId, number]);
      const split = (await entries('mia-count')).map((entry) => [entry.id, summaryId, entry.kvt_sequence]);
      // In the second case the original entries are there first and the split ones arrive after
      // them. Both orders must end alike: the original entries stay and the split ones give way.
      if (place !== 'where it was split') await pull(late);
      await pull(place === 'where it was split' ? late : split);
      await store().loadTargetsForSession(session.sessionId());
      expect(row('mia-count').totalTrials).toBe(3);
      expect((await entries('mia-count')).slice(0, 2).map(({ id }) => id)).toEqual(['late 1', 'late 2']);
    },
  );
});

describe('on a row of the list', () => {
  it('data points are recorded and taken back without opening the target', async () => {
    const id = clinical.id('mia-trials');
    for (const answer of [true, false, true]) store().addInlineDttObservation(id, answer);
    // 2 correct of 3 is 66.7, shown as 67. After the undo 1 of 2 is left, and the last response is
    // that of the second answer again.
    expect(row('mia-trials')).toMatchObject({
      totalTrials: 3,
      correctTrials: 2,
      score: 67,
      lastResponse: 'Yes',
    });
    store().undoInlineObservation(id);
    await vi.waitFor(() =>
      expect(row('mia-trials')).toMatchObject({
        totalTrials: 2,
        correctTrials: 1,
        score: 50,
        lastResponse: 'No',
      }),
    );
    expect(await entries('mia-trials')).toHaveLength(2);
  });

  it('the last data point is taken back also when the clock was set back before it', async () => {
    // Only `Date` is faked, so timers keep running and `settle` can finish. The first entry gets a
    // time three hours ahead of the second.
    vi.useFakeTimers({ toFake: ['Date'], now: addHours(new Date(), 3) });
    // Restores the clock also when the test fails before it gets to do so itself.
    onTestFinished(() => void vi.useRealTimers());
    const id = clinical.id('mia-trials');
    store().addInlineDttObservation(id, true);
    await settle();
    vi.useRealTimers();
    store().addInlineDttObservation(id, false);
    // By its time the first entry would be the latest, and choosing by time would remove it. The
    // entry recorded last has to go, which leaves the "Yes".
    store().undoInlineObservation(id);
    await settle();
    expect((await entries('mia-trials')).map((entry) => entry.msemr_obscomponentcode_id)).toEqual([
      DTT_YES_ID,
    ]);
  });

  it('a timing moves the average, in whole seconds', async () => {
    const id = clinical.id('mia-average-duration');
    for (const ms of [4_000, 4_000, 2_500]) expect(store().addInlineDurationObservation(id, ms)).toBe(true);
    // 2_500 ms counts as 2 seconds, so the sum is 10 seconds over 3 entries; 3.33 is shown as
    // 3_000 ms. The same figures have to come out of the read that follows.
    const shown = { totalTrials: 3, score: 3_000, lastResponse: '2s' };
    expect(row('mia-average-duration')).toMatchObject(shown);
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-average-duration')).toMatchObject(shown);
    // What each rounded average leaves out adds up: 20 seconds in 5 entries.
    for (const ms of [5_000, 5_000]) store().addInlineDurationObservation(id, ms);
    await vi.waitFor(() =>
      expect(row('mia-average-duration')).toMatchObject({ totalTrials: 5, score: 4_000 }),
    );
  });

  it('a period of observation gives the rate over all periods', async () => {
    const id = clinical.id('mia-rate');
    store().addInlineRateOpObservation(id, 10, 60_000);
    store().addInlineRateOpObservation(id, 20, 60_000);
    // 30 events in 2 minutes are 15 per minute. `totalTrials` is the number of periods, not of
    // events.
    await vi.waitFor(() => expect(row('mia-rate')).toMatchObject({ totalTrials: 2, score: 15 }));
    await store().loadTargetsForSession(session.sessionId());
    expect(row('mia-rate')).toMatchObject({ totalTrials: 2, score: 15 });
  });

  it('shows on the open target too', async () => {
    const id = await open('mia-count');
    store().addInlineCountObservation(id);
    // Checked without waiting: a tap on the row has to change the open target in the same step, or
    // the two would show different figures for a moment.
    expect(store().currentComponents).toHaveLength(1);
    store().undoInlineObservation(id);
    expect(store().currentComponents).toEqual([]);
  });
});

describe('a confirmed zero', () => {
  it.each([
    ['mia-throwing-frequency', null, { msemr_valuetypequantityvalue: 0, msemr_valueboolean: null }],
    ['mia-throwing-duration', 0, { msemr_valuerationumeratorvalue: 1, kvtemr_valueinteger: 3_600 }],
    [
      'mia-throwing-rate',
      null,
      { msemr_valuerationumeratorvalue: 3_600, msemr_valueratiodenominatorvalue: 0, msemr_valueboolean: 1 },
    ],
  ])('of %s counts as collected data', async (name, score, stored) => {
    await store().confirmZeroBehaviors(clinical.id(name));
    expect(await summary(name)).toMatchObject({ msemr_status: 'final', ...stored });
    // Read again, the zero has no trials and yet counts as data. `hasObservations` together with
    // `confirmedZero` is what tells it from a target on which nothing was recorded.
    await store().loadTargetsForSession(session.sessionId(), 'submitted');
    expect(row(name)).toMatchObject({ totalTrials: 0, score, confirmedZero: true, hasObservations: true });
  });

  it('keeps the comment and the exclusion of its summary', async () => {
    const name = 'mia-throwing-frequency';
    // The row is put under the id that the zero will use, so confirming has to fill an existing
    // summary. Its status stays "entered-in-error" although a new zero is stored as "final".
    await clinical.put('msemr_observation', {
      id: session.summaryId(name),
      kvtemr_valuetext: 'Calm morning',
      msemr_status: 'entered-in-error',
    });
    await store().confirmZeroBehaviors(clinical.id(name));
    expect(await summary(name)).toMatchObject({
      kvtemr_valuetext: 'Calm morning',
      msemr_status: 'entered-in-error',
      msemr_valuetypequantityvalue: 0,
    });
  });

  it('is listed also when it is excluded from analysis, and needs no second confirmation', async () => {
    const name = 'mia-throwing-frequency';
    await store().confirmZeroBehaviors(clinical.id(name));
    await excludeObservation({ observationId: session.summaryId(name), reason: 'Wrong learner' });
    const zero = { totalTrials: 0, confirmedZero: true, hasObservations: true };
    // Both ways of reading are checked, the list and the opened target. If either dropped excluded
    // summaries, the user would be asked for the zero again.
    await store().loadTargetsForSession(session.sessionId());
    expect(row(name)).toMatchObject(zero);
    await open(name);
    expect(store().currentTarget).toMatchObject(zero);
  });

  it('leaves nothing behind that would pass for the time of what happens after all', async () => {
    const name = 'mia-throwing-duration';
    await store().confirmZeroBehaviors(clinical.id(name));
    store().addInlineDurationObservation(clinical.id(name), 20_000);
    await settle();
    // The first real timing has to clear all three fields in which the zero was kept. The history
    // then tells the 20 seconds alone.
    expect(await summary(name)).toMatchObject({
      msemr_valuetypequantityvalue: null,
      msemr_valuerationumeratorvalue: null,
      kvtemr_valueinteger: null,
    });
    const history = await loadTargetHistoryItems(clinical.id(name));
    expect(history.find(({ id }) => id === session.summaryId(name))?.scoreDisplay).toBe('0:20');
  });

  it('is asked for again once what happened after all has been taken back', async () => {
    const name = 'mia-throwing-frequency';
    await store().confirmZeroBehaviors(clinical.id(name));
    store().addInlineCountObservation(clinical.id(name));
    // The undo follows at once, before the count is stored. It must not bring the earlier zero
    // back: the row counts as unconfirmed, in memory and after a read.
    store().undoInlineObservation(clinical.id(name));
    await settle();
    expect(isUnconfirmedZeroBehavior(row(name))).toBe(true);
    await store().loadTargetsForSession(session.sessionId(), 'ready-to-submit');
    expect(isUnconfirmedZeroBehavior(row(name))).toBe(true);
  });

  it('is not stored over data that a sync has brought', async () => {
    const name = 'mia-throwing-frequency';
    const brought = { id: session.summaryId(name), msemr_valuetypequantityvalue: 1 };
    await clinical.put('msemr_observation', {
      ...brought,
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id(name),
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
    });
    // The entry arrives without a reload, so the store still believes that there is no data. Only
    // a look at the database while confirming can find it.
    await clinical.put('msemr_observationcomponent', { id: 'brought', msemr_observation_id: brought.id });
    // "stored" here means that the target has its data, not that a zero was written. The row then
    // takes over the brought count of 1.
    expect(await store().confirmZeroBehaviors(clinical.id(name))).toBe('stored');
    expect(await summary(name)).toMatchObject(brought);
    expect(row(name)).toMatchObject({ totalTrials: 1, hasObservations: true, confirmedZero: false });
  });

  it('is not stored over a time that another program has recorded', async () => {
    const name = 'mia-throwing-duration';
    // A time without any entries. The check for existing data therefore has to look at the
    // summary's own fields and not just for entries.
    const brought = { id: session.summaryId(name), kvtemr_valueinteger: 50 };
    await clinical.put('msemr_observation', {
      ...brought,
      kvt_encounterservice_id: session.sessionId(),
      kvt_target_id: clinical.id(name),
      msemr_code_id: OBSERVATION_CODE_IDS.TotalDuration,
    });
    expect(await store().confirmZeroBehaviors(clinical.id(name))).toBe('stored');
    expect(await summary(name)).toMatchObject(brought);
  });

  it('is withdrawn from a counted skill by taking back a count', async () => {
    const id = await open('mia-count');
    await store().markNoResponseForTarget(id);
    expect(store().currentTarget).toMatchObject({ confirmedZero: true, hasObservations: true });
    // There is no count to take back, so the undo removes the zero itself, and with it the
    // summary, which held nothing else.
    store().undoLastObservation(id);
    expect(row('mia-count')).toMatchObject({ confirmedZero: false, hasObservations: false });
    await settle();
    expect(await summary('mia-count')).toBeUndefined();
  });

  it('that the database refuses is told to the user, and not shown', async () => {
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    const name = 'mia-throwing-frequency';
    // "notStored" is a write that failed and may be tried again; "impossible", as in the tests
    // below, is a zero that this target or session does not take.
    expect(await store().confirmZeroBehaviors(clinical.id(name))).toBe('notStored');
    expect(row(name).confirmedZero).toBeFalsy();
    expect(session.saveError()).toContain('Failed to save observation');
  });

  it('is refused in a session that has been submitted, which offers it too', async () => {
    // The status is changed in the table only, so the store goes on as if the session were
    // running. The refusal has to come from what is stored.
    await clinical.put('kvt_encounterassignment', { id: session.sessionId(), statuscode: 'Submitted' });
    const name = 'mia-throwing-frequency';
    expect(await store().confirmZeroBehaviors(clinical.id(name))).toBe('impossible');
    expect(row(name).confirmedZero).toBeFalsy();
    expect(await clinical.queued()).toEqual([]);
    expect(session.saveError()).toContain('This session has been submitted.');
  });

  it('is not taken for targets without a value', async () => {
    expect(await store().confirmZeroBehaviors(clinical.id('mia-throwing-abc'))).toBe('impossible');
    // A target with trials has no zero to confirm. This call gives no answer that is checked, so
    // the empty queue is the proof that nothing was written.
    await store().markNoResponseForTarget(clinical.id('mia-trials'));
    expect(await clinical.queued()).toEqual([]);
  });
});

describe('nothing is recorded', () => {
  it('while the account closes, and the caller keeps its stopwatch', async () => {
    const id = await open('mia-rate');
    await runWithAdmissionClosed(async () => {
      // False tells the caller to keep the measured time, so that it can be recorded later; true
      // would let it reset the stopwatch and lose the period.
      expect(store().addRateObservation(id, 1, 60_000)).toBe(false);
      expect(store().addInlineRateOpObservation(id, 1, 60_000)).toBe(false);
      expect(await store().saveEdits()).toBe(false);
    });
    expect(store().currentComponents).toEqual([]);
  });

  it('on a row that has left the list, and the caller keeps its stopwatch', () => {
    // No row has this id, so there is nothing to record on. This is false, unlike a timing that is
    // too short, because the time itself was worth keeping.
    expect(store().addInlineDurationObservation('gone', 4_000)).toBe(false);
    expect(store().addInlineRateOpObservation('gone', 1, 60_000)).toBe(false);
  });

  it('for another target or session than the open one, and before the session has its ids', async () => {
    const id = await open('mia-count');
    // A tap that names another target than the open one, as a late press after a change of screen
    // would. It must not be counted on either of them.
    store().addCountObservation(clinical.id('mia-trials'));
    useDataCollectionStore.setState({ patientId: null });
    store().addCountObservation(id);
    useDataCollectionStore.setState({ encounterAssignmentId: 'another session' });
    store().addCountObservation(id);
    expect(store().currentComponents).toEqual([]);
    expect(await clinical.queued()).toEqual([]);
  });
});

it('tells a supervisor the true rate of a session that is still running', async () => {
  const id = await open('mia-rate');
  const shown = async () => (await loadTargetHistoryItems(id))[0]?.scoreDisplay;
  store().addRateObservation(id, 3, 60_000);
  // 15 events in 3 minutes are 5 per minute. The average of the two rates, 3 and 6, would be 4.5,
  // and dividing by the number of periods would give 7.5.
  store().addRateObservation(id, 12, 120_000);
  await settle();
  // The summary holds the number of periods so far.
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = ?",
    session.sessionId(),
  );
  expect(await shown()).toBe('5/min');
});
