/*
 * Checks that signatures kept beside a submit become attestation records when the session turns
 * out to be submitted, and are dropped otherwise. The end of the app is played by a submit that
 * never settles, followed by a reset of the stores, which empties the in-memory set of sessions
 * handled in this run. The cases therefore depend on the order of submit, status change and
 * restart.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { resetAllStores } from '../../platform/StoreResetRegistry';
import { syncService } from '../../sync/syncService';
import {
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
  resetAllStores();
  clinical.signIn('clinician');
  await storeLeftSubmitSignatures();
};

beforeEach(async () => {
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  await clinical.reset();
  for (const table of ['kvt_attestation', 'signature_upload_queue', 'AppLocalVariable'])
    await clinical.rows(`DELETE FROM ${table}`);
});

it.each([
  ['Submitted', 1],
  ['ReadytoSubmit', 0],
])('an app that ended while a session became "%s" stores %i signature', async (status, count) => {
  // Resolves once the submit callback is entered, which is after the signatures were kept. The
  // callback's own promise never settles, so `submitWithSignatures` hangs there as if the app had
  // ended.
  const submitting = new Promise<void>((resolve) => {
    void submitWithSignatures(session(), signatures, () => {
      resolve();
      return new Promise(() => {});
    });
  });
  await submitting;
  await setStatus(status);
  // Still the same run: the session counts as handled here, so nothing may be stored yet.
  await storeLeftSubmitSignatures();
  expect(await stored()).toEqual([]);
  // The second restart shows that the first left nothing to store twice.
  await restart();
  await restart();
  expect(await stored()).toHaveLength(count);
});

it('a submit that was refused, and one whose signatures are stored, leave nothing behind', async () => {
  const refuse = () => Promise.reject(new Error('refused'));
  await expect(submitWithSignatures(session(), signatures, refuse)).rejects.toThrow('refused');
  // With this status a leftover copy would be stored at the restart, so an empty table proves that
  // the refusal deleted it.
  await setStatus('Submitted');
  await restart();
  expect(await stored()).toEqual([]);
  await submitWithSignatures(session(), signatures, async () => {});
  expect(await storeSubmitSignatures(session(), signatures)).toHaveLength(1);
  await restart();
  expect(await stored()).toHaveLength(1);
});
