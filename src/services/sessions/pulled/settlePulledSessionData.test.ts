/*
 * Feeds rows into the local clinical database the way a sync does and checks what settling makes
 * of them. A pull plans and applies a batch, and the connected note function records the affected
 * observations in the same database; nothing is scored until a test calls the settling itself. The
 * outcome is read in two places: the stored summary, and the queue of writes that would go to the
 * server. An empty queue therefore matters as much as a right score, since a needless write would
 * replace what other devices have sent.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { syncStandIns } from '../../../../tests/support/syncStandIns';
import { DTT_YES_ID } from '../../../config/clinicalIds';
import { TA_NO_ID, TA_YES_ID } from '../../../config/taskAnalysis';
import { connectionGenerations } from '../../../database/base/connectionGeneration';
import { watchDeliveries } from '../../../database/base/deliveryWatch';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { combineGuids } from '../../../ground/ids/ids';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { refusedRowKey } from '../../../queries/refusedRows';
import { enqueueDataCollectionWrite } from '../../observations/persistence/dataCollectionWrites';
import { backdatedSyncCheckpointKey } from '../../sync/backfill/backfillCheckpoint';
import { primePull } from '../../sync/pull/primePull';
import { noteHistorySince } from '../../sync/pull/requests/pullScope';
import { applyPulledBatch } from '../../sync/pull/writes/applyPulledBatch';
import { planPulledBatch } from '../../sync/pull/writes/planPulledBatch';
import { clearDroppedClinicalData, readDroppedClinicalDataFlag } from '../../sync/status/droppedClinicalData';
import { connectSync } from '../../sync/syncParts';
import { syncService } from '../../sync/syncService';
import { readPulledData } from './pulledDataNotes';
import { notePulledSessionData, settlePulledSessionData } from './settlePulledSessionData';

const clinical = setUpClinicalDb();

beforeEach(async () => {
  // Settling queues writes, and a push started by one of them could empty the queue before a test
  // has read it.
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  // The real note function has to be connected before the first pull: without notes
  // settlePulledSessionData returns early and has nothing to score.
  connectSync({ ...syncStandIns, notePulledSessionData });
  await clinical.reset();
});

const SESSION = 'session-ready';
/**
 * The id follows from target and session alone, so devices that record on the same target share
 * one row. restoreSummaries compares a deleted row with this same combination before it brings it
 * back.
 */
const summaryId = (target: string) => combineGuids(clinical.id(target), clinical.id(SESSION));
const summary = async (target: string) =>
  (await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', summaryId(target)))[0];

/** What another device has sent comes with a sync. */
async function pull(table: string, ...rows: Record<string, unknown>[]) {
  const state = (await primePull([table])).states.get(table);
  if (!state) throw new Error('no such table');
  // A batch has one list of columns for all its rows, so the list is the union of their keys, and
  // a row without one of them gets null there.
  const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))];
  const values = rows.map((row) => columns.map((column) => row[column] ?? null));
  const plan = await planPulledBatch(state, { columns, values }, watchDeliveries(), false);
  await applyPulledBatch(plan, () => undefined);
}

/**
 * A sixth trial, answered correctly: it raises both the right answers and the total by one.
 */
const pullTrial = (id: string) =>
  pull('msemr_observationcomponent', {
    id,
    msemr_observation_id: summaryId('mia-trials'),
    msemr_obscomponentcode_id: DTT_YES_ID,
    kvt_sequence: 6,
  });

/**
 * Takes away the entries and leaves the summary row, as when another device has undone its trials
 * but this one still holds their score.
 */
async function pullDeletedEntries(target: string) {
  const entries = await clinical.rows<{ id: string }>(
    'SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
    summaryId(target),
  );
  await pull('msemr_observationcomponent', ...entries.map(({ id }) => ({ id, deleted: true })));
}

describe('a summary that another device has deleted', () => {
  const deletion = () => ({ id: summaryId('mia-trials'), deleted: true });

  it('comes back for the entries that it still has here', async () => {
    const before = await summary('mia-trials');
    await pull('msemr_observation', deletion());
    expect(await summary('mia-trials')).toBeUndefined();
    await settlePulledSessionData();
    // The note holds the whole row as it was before the deletion. restoreSummaries leaves out the
    // version and inserts the rest, so the queue gets an insert and not an update.
    expect(await summary('mia-trials')).toEqual({ ...before, version: null });
    expect(await clinical.queued()).toEqual(['insert msemr_observation']);
  });

  // Each case breaks one condition of restoreSummaries: entries that remain, a session of the
  // signed-in user, a status that is still open.
  it.each([
    ['when its entries were deleted too', () => pullDeletedEntries('mia-trials')],
    ['in a session of somebody else', async () => clinical.signIn('supervisor')],
    [
      'in a submitted session',
      async () => void (await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted'")),
    ],
  ])('stays away %s', async (_case, change) => {
    // The deletion comes first, while entries and session still allow a return, so the row is
    // noted. The change after it shows that the conditions are checked again when settling.
    await pull('msemr_observation', deletion());
    await change();
    await settlePulledSessionData();
    expect(await summary('mia-trials')).toBeUndefined();
    expect(await clinical.queued()).toEqual([]);
  });
});

describe.each([
  ['target', 'msemr_goal', 'mia-trials'],
  ['session', 'kvt_encounterassignment', SESSION],
])('a %s that a colleague has removed', (_kind, table, name) => {
  beforeEach(clearDroppedClinicalData);

  it.each([
    ['is told of with data that were recorded here in an open session', true, ''],
    [
      'is gone silently after the submit',
      false,
      "UPDATE kvt_encounterassignment SET statuscode = 'Submitted'",
    ],
    [
      'is gone silently with data of others',
      false,
      "UPDATE msemr_observation SET kvt_performer_id = 'other'",
    ],
    ['is gone silently without data', false, 'DELETE FROM msemr_observation'],
  ])('%s', async (_case, isTold, change) => {
    // The first case has no change: the data as set up already belong to the signed-in user and to
    // an open session.
    if (change) await clinical.rows(change);
    const removal = { id: clinical.id(name), deleted: true };
    await pull(table, removal);
    expect(await clinical.rows(`SELECT id FROM ${table} WHERE id = ?`, removal.id)).toEqual([]);
    expect(await readDroppedClinicalDataFlag()).toBe(isTold);
    // The server may send it again, also after the notice was dismissed.
    await clearDroppedClinicalData();
    // The row is gone by now, so the query that joins it to its observations finds nothing and the
    // flag stays down.
    await notePulledSessionData({ table, ids: [removal.id], isGoing: true });
    expect(await readDroppedClinicalDataFlag()).toBe(false);
  });
});

it('leaves no score behind whose last entry another device has taken back, but a zero that was confirmed', async () => {
  await pullDeletedEntries('mia-count');
  await pullDeletedEntries('mia-trials');
  const zero = 'UPDATE msemr_observation SET msemr_valuetypequantityvalue = 0 WHERE id = ?';
  // An empty summary is dropped unless its quantity is exactly 0. A missing quantity counts as 1
  // in that check, so it doesn't protect the row as a confirmed zero does.
  await clinical.rows(zero, summaryId('mia-count'));
  await settlePulledSessionData();
  expect(await summary('mia-trials')).toBeUndefined();
  expect(await summary('mia-count')).toBeDefined();
  expect(await clinical.queued()).toEqual(['delete msemr_observation']);
});

it('scores an ended session anew with the entries of another device, and only once', async () => {
  await pullTrial('late');
  await settlePulledSessionData();
  // The summary stood at 4 of 5, and the late trial is a right one: 5 of 6.
  const score = { msemr_valuerationumeratorvalue: 5, msemr_valueratiodenominatorvalue: 6 };
  expect(await summary('mia-trials')).toMatchObject(score);
  expect(await clinical.queued()).toEqual(['update msemr_observation']);
  await clinical.clearQueue();
  // The same trial again leaves the score at 5 of 6, so no second update may be queued.
  await pullTrial('late');
  await settlePulledSessionData();
  expect(await clinical.queued()).toEqual([]);
});

it('scores no earlier session anew while its data are still being downloaded', async () => {
  await clinical.rows("UPDATE kvt_encounterassignment SET kvt_periodstart = '2025-03-02 10:00:00'");
  const history = { fromDateIso: '2000-01-01', tableCounts: {}, monthsUpTo: 1 };
  // With this checkpoint the history counts as still downloading, and sessions that started before
  // its lower bound are not settled.
  preferencesStorage.setObject(backdatedSyncCheckpointKey(), history);
  await pullTrial('late');
  await settlePulledSessionData();
  expect(await clinical.queued()).toEqual([]);
  // Older months than usual are here already, and still older ones on their way.
  await noteHistorySince('2025-04-01', getAccountKey());
  // The bound is now 1 April 2025 and the session began on 2 March, so it is still too early. Each
  // step needs a trial of its own, because settling has dropped the note of the one before.
  await pullTrial('later');
  await settlePulledSessionData();
  expect(await clinical.queued()).toEqual([]);
  // Without the checkpoint the lower bound no longer applies, and the next trial is scored.
  await preferencesStorage.removeAsync(backdatedSyncCheckpointKey());
  await pullTrial('last');
  await settlePulledSessionData();
  expect(await clinical.queued()).toEqual(['update msemr_observation']);
});

it('has done with the data of submitted sessions while somebody records', async () => {
  let endRecording = () => {};
  // Holds the queue of recording writes until endRecording is called, so whatever settling puts
  // into that queue has to wait.
  const recording = enqueueDataCollectionWrite(
    () =>
      new Promise<void>((resolve) => {
        endRecording = resolve;
      }),
  );
  await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted'");
  await pullTrial('late');
  // Not awaited, so that the notes can be watched while the recording still runs. Those of
  // submitted sessions are dropped before settling joins the queue; dropped inside it, they would
  // still be there and the poll would fail.
  const settling = settlePulledSessionData();
  await expect.poll(async () => (await readPulledData()).notes).toEqual([]);
  endRecording();
  await Promise.all([recording, settling]);
});

it('scores a rate over the session anew when the office has corrected how long that was', async () => {
  // A rate is noted for a new session length only if its summary has entries, and these seven are
  // also what it counts.
  for (let entry = 1; entry <= 7; entry++) {
    await clinical.put('msemr_observationcomponent', {
      id: `event ${entry}`,
      msemr_observation_id: summaryId('mia-session-rate'),
    });
  }
  const pullDuration = async (minutes: number) => {
    await pull('kvt_encounterassignment', { id: clinical.id(SESSION), kvt_duration: minutes });
    await settlePulledSessionData();
  };
  // A rate is noted when its numerator differs from the duration times 60. For 60 minutes that is
  // 3,600 seconds, the length it was scored over, so nothing follows.
  await pullDuration(60);
  expect(await clinical.queued()).toEqual([]);
  // 30 minutes are 1,800 seconds, and seven events in half an hour make 14 an hour.
  await pullDuration(30);
  expect(await summary('mia-session-rate')).toMatchObject({
    msemr_valuetypequantityvalue: 14,
    msemr_valuerationumeratorvalue: 1_800,
  });
  expect(await clinical.queued()).toEqual(['update msemr_observation']);
});

it('scores after the next sync what could not be scored before the app was closed', async () => {
  await pullTrial('late');
  // The error is caught and logged, and the notes stay, because they are dropped only after the
  // scoring has succeeded.
  vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('database is busy'));
  await settlePulledSessionData();
  expect(await clinical.queued()).toEqual([]);
  // Stands for the reopened database. Each settling takes its own guard at the start, so the
  // second one accepts the new connection and finds the notes in the tables.
  connectionGenerations.advance();
  await settlePulledSessionData();
  expect(await summary('mia-trials')).toMatchObject({ msemr_valueratiodenominatorvalue: 6 });
});

it('keeps the later of two answers that two devices gave to one step of a trial', async () => {
  const [trial] = await clinical.rows<{ id: string }>(
    'SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
    summaryId('mia-steps'),
  );
  const answers = () =>
    clinical.rows(
      'SELECT kvt_valuecodeableconcept_id AS answer FROM kvt_goaltargetobservation WHERE kvt_observationcomponent_id = ? AND kvt_goaltarget_id = ?',
      trial?.id ?? '',
      clinical.id('mia-steps-step-1'),
    );
  expect(await answers()).toEqual([{ answer: TA_YES_ID }]);
  // Answers to one step of one trial are compared by time and then by id, so exactly one is left
  // even when the times are equal. The year 2099 makes this one the later.
  await pull('kvt_goaltargetobservation', {
    id: 'later',
    kvt_observationcomponent_id: trial?.id,
    kvt_goaltarget_id: clinical.id('mia-steps-step-1'),
    kvt_valuecodeableconcept_id: TA_NO_ID,
    kvt_datetime: '2099-01-01T10:00:00Z',
  });
  await settlePulledSessionData();
  expect(await answers()).toEqual([{ answer: TA_NO_ID }]);
  // The new answer takes the place of the old one: the total stays 3 and doesn't become 4.
  expect(await summary('mia-steps')).toMatchObject({ msemr_valueratiodenominatorvalue: 3 });
});

it('leaves an answer out of the score that the server refused, as other devices do not know it', async () => {
  await pullTrial('late');
  const [refused] = await clinical.rows<{ id: string }>(
    `SELECT answer.id FROM kvt_goaltargetobservation answer
     JOIN msemr_observationcomponent c ON c.id = answer.kvt_observationcomponent_id WHERE c.msemr_observation_id = ?`,
    summaryId('mia-steps'),
  );
  await databaseService.setLocalVariable(refusedRowKey('kvt_goaltargetobservation', refused?.id ?? ''), 'x');
  // This trial has no answers and adds nothing to the total. It is pulled to have the summary
  // noted and scored again, which leaves 2 of the 3 answers.
  await pull('msemr_observationcomponent', { id: 'other', msemr_observation_id: summaryId('mia-steps') });
  await settlePulledSessionData();
  expect(await summary('mia-steps')).toMatchObject({ msemr_valueratiodenominatorvalue: 2 });
});

it('keeps the score that another device has sent without any entries', async () => {
  const score = { msemr_valuerationumeratorvalue: 1, msemr_valueratiodenominatorvalue: 9 };
  // A pulled summary row by itself is not noted, so settling ends early and 1 of 9 stays, although
  // the entries here would give 4 of 5.
  await pull('msemr_observation', { id: summaryId('mia-trials'), ...score });
  await settlePulledSessionData();
  expect(await summary('mia-trials')).toMatchObject(score);
  expect(await clinical.queued()).toEqual([]);
});
