/*
 * Writes signatures of one session into a test database, some with a refusal in the upload queue,
 * and checks which notices `readRefusedSignatureNotices` gives a user. `sign` stores the rows and
 * `notices` reads the result for a user id. The minute in the time of signing decides which
 * signature counts as later, so the tests give minute 1 to the refused one and minute 2 to the one
 * that replaces it.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import {
  CAREGIVER_LIVE_SIGNATURE,
  SERVICE_PROVIDER_LIVE_SIGNATURE,
  SUPERVISING_BCBA_LIVE_SIGNATURE,
} from '../../../../services/signing/signatureNames';
import { readRefusedSignatureNotices } from './readRefusedSignatureNotices';

const clinical = setUpClinicalDb();
const notices = (userId: string) => readRefusedSignatureNotices(clinical.id('session-submitted'), userId);

/** A signature of the session, by its minute; refused with the code, if any. */
async function sign(minute: number, name: string, code?: string): Promise<void> {
  // Name and minute together keep the ids apart, so one test can store two signatures of the same
  // kind.
  const id = `signature-${name}-${minute}`;
  await clinical.put('kvt_attestation', {
    id,
    kvt_name: name,
    kvt_actorid: 'SUPERVISOR',
    kvt_status: 'Active',
    kvt_regardingobjectid: clinical.id('session-submitted'),
    kvt_occurredon: `2026-03-04T15:0${minute}:00Z`,
  });
  // Without a code no queue row is written, and the signature stands as an active one that was not
  // refused.
  if (!code) return;
  await clinical.rows(
    `INSERT INTO signature_upload_queue (attestationId, svg, createdAt, refusalCode, refusedAt)
     VALUES (?, '<svg/>', '2026-03-04T15:00:00Z', ?, '2026-03-04T16:00:00Z')`,
    id,
    code,
  );
}

beforeEach(async () => {
  await clinical.reset();
  await clinical.rows('DELETE FROM kvt_attestation');
  await clinical.rows('DELETE FROM signature_upload_queue');
});

it('says the same thing once', async () => {
  // Both refusals turn into the same sentence, and the result holds it once.
  for (const minute of [1, 2]) await sign(minute, CAREGIVER_LIVE_SIGNATURE, 'already_signed');
  expect(await notices('supervisor')).toEqual([
    'The caregiver signature wasn’t saved. A caregiver signature was already recorded for this note.',
  ]);
});

it.each([CAREGIVER_LIVE_SIGNATURE, SERVICE_PROVIDER_LIVE_SIGNATURE])(
  'says nothing more of a refused %s once it was given anew',
  async (name) => {
    await sign(1, name, 'attestation_invalid');
    expect(await notices('somebody')).toEqual([expect.stringMatching(/signature wasn’t saved/)]);
    await sign(2, name);
    // The refused row of minute 1 is still in the queue; the active signature of minute 2 alone
    // silences it.
    expect(await notices('somebody')).toEqual([]);
  },
);

it('tells supervisors of their own signature until they sign anew', async () => {
  await sign(1, SUPERVISING_BCBA_LIVE_SIGNATURE, 'self_supervision_refused');
  expect(await notices('somebody else')).toEqual([]);
  // The rows hold the actor as 'SUPERVISOR', so this also checks that ids match regardless of
  // case.
  expect(await notices('supervisor')).toEqual([
    expect.stringMatching(/^The supervisor signature wasn’t saved/),
  ]);
  await sign(2, SUPERVISING_BCBA_LIVE_SIGNATURE);
  expect(await notices('supervisor')).toEqual([]);
});
