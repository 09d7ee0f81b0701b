/*
 * Plays through submits that are cut short, and checks whether the drawn signatures are stored,
 * kept for later or dropped. `submitWithSignatures` keeps them as a local variable before it
 * submits; after a sync, `storeLeftSubmitSignatures` compares that entry with the session's
 * status, note, times and time of submit. A test picks the fate of the submit through the callback
 * it passes, changes the session as a sync would, and counts the attestation records. While the
 * signing page counts as open nothing is stored from the entry, so tests first close the page or
 * restart.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { connectionGenerations } from '../../database/base/connectionGeneration';
import { countDatabaseUnsyncedWork } from '../../database/custody/unsyncedWork';
import { databaseService } from '../../database/databaseService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { saveSessionNarrativeObservation } from '../../queries/notes/sessionNotes';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { syncService } from '../sync/syncService';
import {
  leaveSubmitSignatures,
  storeLeftSubmitSignatures,
  storeSubmitSignatures,
  submitWithSignatures,
} from './submitWithSignatures';

const clinical = setUpClinicalDb();
const session = () => clinical.id('session-ready');
const signatures = { provider: { paths: ['M1 1 L2 2'], canvasWidth: 320, canvasHeight: 120 } };
const stored = () => clinical.rows('SELECT kvt_name FROM kvt_attestation');
const setStatus = (statuscode: string) =>
  databaseService.updateRecord('kvt_encounterassignment', session(), { statuscode });
/** The app has started again. */
const restart = async () => {
  // Forgets which signing pages are open, as a new start would. Without it the session would be
  // passed over.
  resetAllStores();
  clinical.signIn('clinician');
  await storeLeftSubmitSignatures();
};

beforeEach(async () => {
  // Storing left signatures asks for a push, and no sync is wanted here.
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  await clinical.reset();
  // `AppLocalVariable` holds the kept signatures; an entry from an earlier test would be stored in
  // the next one.
  for (const table of ['kvt_attestation', 'signature_upload_queue', 'AppLocalVariable'])
    await clinical.rows(`DELETE FROM ${table}`);
});

/**
 * Note text and period are what the kept entry remembers as signed, so this change and the next
 * each make the session differ from it.
 */
const changeNote = () => saveSessionNarrativeObservation(session(), 'Corrected.', null, null);
const changeTimes = () =>
  databaseService.updateRecord('kvt_encounterassignment', session(), {
    kvt_periodend: '2026-01-05 11:30:00',
  });

// The last column is the number of signatures stored in the end: one only if the session was
// submitted just as it was signed.
it.each([
  ['became "Submitted"', 'Submitted', () => {}, 1],
  ['was given up', 'ReadytoSubmit', () => {}, 0],
  ['was submitted elsewhere with another note', 'Submitted', changeNote, 0],
  ['was submitted elsewhere with other times', 'Submitted', changeTimes, 0],
])('an app that ended while a session %s', async (_case, status, changeElsewhere, count) => {
  // The callback runs once the signatures have been kept, and its promise never settles. So the
  // test goes on at the point where the app would have ended.
  const submitting = new Promise<void>((resolve) => {
    void submitWithSignatures(session(), signatures, () => {
      resolve();
      return new Promise(() => {});
    });
  });
  await submitting;
  await setStatus(status);
  await changeElsewhere();
  // A pending change would mark the new note as an edit made here, and the signatures would be
  // kept. With the queue empty it counts as made elsewhere, and they are dropped.
  await clinical.clearQueue();
  await storeLeftSubmitSignatures();
  // The page still counts as open and would store the signatures itself.
  expect(await stored()).toEqual([]);
  await restart();
  // The second start must find no entry left: the count stays 1 and doesn't become 2.
  await restart();
  expect(await stored()).toHaveLength(count);
});

it('an app that ended while a session was submitted, and whose next sync failed', async () => {
  await submitWithSignatures(session(), signatures, async () => {});
  resetAllStores();
  clinical.signIn('clinician');
  // The session isn't "Submitted" here yet. After a sync that worked this would drop the
  // signatures; after a failed one it proves nothing, so they stay.
  await storeLeftSubmitSignatures({ hasSyncFailed: true });
  await setStatus('Submitted');
  await storeLeftSubmitSignatures();
  expect(await stored()).toHaveLength(1);
});

// A submit time 60,000 ms ahead lies after the failure, so it belongs to another submit and the
// signatures are dropped. With 0 it falls into this try: cut to whole seconds it may lie up to 999
// ms before the start, which the comparison allows for.
it.each([
  ['this submit', 0, 1],
  ['another one', 60_000, 0],
])('a session that turns out submitted after all by %s', async (_whose, laterMs, count) => {
  const submittedOn = toSqlUtcDateTime(new Date(Date.now() + laterMs));
  const loseAnswer = () => Promise.reject(new Error('no answer'));
  await expect(submitWithSignatures(session(), signatures, loseAnswer)).rejects.toThrow('no answer');
  leaveSubmitSignatures(session());
  await storeLeftSubmitSignatures();
  // The submit has failed but the session isn't submitted, so the entry has to wait for a later
  // sync.
  expect(await stored()).toEqual([]);
  await databaseService.updateRecord('kvt_encounterassignment', session(), {
    statuscode: 'Submitted',
    kvt_submittedon: submittedOn,
  });
  // Two calls at once run one after the other. The second finds the entry gone, so one record is
  // written and not two.
  await Promise.all([storeLeftSubmitSignatures(), storeLeftSubmitSignatures()]);
  expect(await stored()).toHaveLength(count);
});

it('a submit without an answer keeps its signatures while the note that was edited after it waits for its refusal', async () => {
  const submittedOn = toSqlUtcDateTime(new Date());
  const loseAnswer = () => Promise.reject(new Error('no answer'));
  await expect(submitWithSignatures(session(), signatures, loseAnswer)).rejects.toThrow('no answer');
  leaveSubmitSignatures(session());
  const note = clinical.id('session-ready-note');
  // Reads the signed text before the edit, to put it back further down.
  const [signed] = await clinical.rows<{ text: string }>(
    'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = ?',
    note,
  );
  await changeNote();
  // Written with plain SQL, so that the edited note is what waits to be sent and not this status
  // as well.
  await clinical.rows(
    "UPDATE kvt_encounterassignment SET statuscode = 'Submitted', kvt_submittedon = ? WHERE id = ?",
    submittedOn,
    session(),
  );
  await storeLeftSubmitSignatures();
  expect(await stored()).toEqual([]);
  // What a refused edit leaves: no pending change, and the signed text in place again. The
  // contents then match the kept ones and the signatures are stored.
  await clinical.clearQueue();
  await clinical.rows(
    'UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ?',
    signed?.text ?? '',
    note,
  );
  await storeLeftSubmitSignatures();
  expect(await stored()).toHaveLength(1);
});

it('signatures of a submit count as unsent until they are stored, unless it fails', async () => {
  await clinical.clearQueue();
  const count = () => countDatabaseUnsyncedWork(databaseService);
  await submitWithSignatures(session(), signatures, async () => {});
  // The submit went through, but its signatures exist only as the kept entry, which counts as one.
  expect(await count()).toBe(1);
  const refuse = () => Promise.reject(new Error('refused'));
  await expect(submitWithSignatures(session(), signatures, refuse)).rejects.toThrow('refused');
  // The second try overwrites the entry of the same session, and its failure marks it as failed.
  // Such an entry no longer counts as unsent.
  expect(await count()).toBe(0);
});

it('a submit that fails when another account is open already leaves no signature in its database', async () => {
  const switchAccount = async () => {
    // Emptying the table and advancing the generation make it look as if another account's
    // database had been opened during the submit. The failure after that must not write the entry
    // again.
    await clinical.rows('DELETE FROM AppLocalVariable');
    connectionGenerations.advance();
    throw new Error('cancelled');
  };
  await expect(submitWithSignatures(session(), signatures, switchAccount)).rejects.toThrow('cancelled');
  expect(await clinical.rows('SELECT * FROM AppLocalVariable')).toEqual([]);
});

it('a submit that was refused, and one whose signatures are stored, leave nothing behind', async () => {
  const refuse = () => Promise.reject(new Error('refused'));
  await expect(submitWithSignatures(session(), signatures, refuse)).rejects.toThrow('refused');
  // Sets the status without a time of submit, so nothing ties the submission to the refused try
  // and its signatures are dropped.
  await setStatus('Submitted');
  await restart();
  expect(await stored()).toEqual([]);
  await submitWithSignatures(session(), signatures, async () => {});
  // Storing from the page also removes the kept entry, so the restart below adds no second record.
  expect(await storeSubmitSignatures(session(), signatures)).toHaveLength(1);
  await restart();
  expect(await stored()).toHaveLength(1);
});
