// Sends the pre-multi-account database to support: at sign-out, or, when that was not confirmed, after a completed
// sync of the account that owes it. The old copy leaves the device only after support has exactly its bytes.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { databaseService } from '../../../../database/databaseService';
import { getAccountKey } from '../../../../ground/environment/environments';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { settleWithin } from '../../../../shared/time/waiting';
import { syncParts } from '../../syncParts';

/**
 * How long a send may take before it counts as unconfirmed, unless the caller passes its own
 * limit.
 */
const OLD_COPY_TIMEOUT_MS = 30_000;
const REASON = 'sign-out-old-copy';
const { OLD_COPY_SEND_OWED } = STORAGE_KEYS;

type OldCopyOutcome = { status: 'cannot-send' | 'none' | 'not-sent' } | { status: 'sent'; digest: string };

const log = logger.child('OldCopySend');

/**
 * Set while an owed send is under way, so that a sync completing meanwhile does not start a second
 * one.
 */
let isSendingOwed = false;
/**
 * Stays set for the rest of the run once a send was begun for the account that owes it.
 */
let hasTriedOwed = false;

async function sendOldCopy(timeoutMs: number): Promise<OldCopyOutcome> {
  if (!syncParts.canUploadDatabaseBytes()) return { status: 'cannot-send' };
  const copy = await databaseService.readLegacyPlainSlotForCopy();
  if (!copy) return { status: 'none' };
  // Read once, when the wait ends. An answer that arrives after the timeout changes nothing any
  // more: the outcome is "not-sent" and the copy stays.
  let isConfirmed = false;
  const error = new Error(`USER_SUPPORT_COPY (${REASON})`);
  const send = syncParts.sendSupportCopy(error, [], { reason: REASON, bytes: copy.bytes });
  await settleWithin(
    send.then((answer) => {
      isConfirmed = answer;
    }),
    timeoutMs,
  );
  if (!isConfirmed) return { status: 'not-sent' };
  // Passes on the digest of exactly the bytes that were read above, and only after support
  // answered true.
  databaseService.noteLegacyPlainSlotCopySent(copy.digest);
  return { status: 'sent', digest: copy.digest };
}

/** The digest of the copy that support confirmed, or null. */
export async function sendOldCopyAtSignOut(timeoutMs: number = OLD_COPY_TIMEOUT_MS): Promise<string | null> {
  // A failed send must not break the sign-out, so errors are logged and end as null, just like
  // "none", "cannot-send" and "not-sent".
  try {
    const outcome = await sendOldCopy(timeoutMs);
    if (outcome.status === 'sent') return outcome.digest;
    if (outcome.status === 'not-sent') {
      log.note('Sign Out: the old copy was not confirmed at support — it stays on this device');
    }
  } catch (error) {
    log.note('Sign Out: the old copy could not be sent — it stays on this device', error);
  }
  return null;
}

/** After the teardown of a sign-out: notes whether the account still owes support the old copy. */
export async function recordOldCopyOwed(
  accountKey: string,
  sentDigest: string | null,
): Promise<'none' | 'kept-after-copy' | 'owed'> {
  // Returns before the stored note is touched, so a debt recorded earlier survives.
  if (!syncParts.canUploadDatabaseBytes()) return 'none';
  // The slot is read again here, because the copy may have changed or gone since it was sent.
  const verdict = await judgeOldCopy(sentDigest);
  try {
    // The note holds the account key, so that only a later sync of the same account tries again.
    // If writing fails, the verdict is still returned.
    if (verdict === 'owed') await preferencesStorage.setStringAsync(OLD_COPY_SEND_OWED, accountKey);
    else await preferencesStorage.removeAsync(OLD_COPY_SEND_OWED);
  } catch (error) {
    log.note("Sign Out: the old copy's owed send could not be recorded", error);
  }
  return verdict;
}

async function judgeOldCopy(sentDigest: string | null) {
  try {
    const copy = await databaseService.readLegacyPlainSlotForCopy();
    if (!copy) return 'none';
    // With a sent digest of "a1", a copy that still reads "a1" is kept after its copy, while "b2"
    // is owed. After an unconfirmed send the digest is null, so whatever copy exists is owed.
    return copy.digest === sentDigest ? 'kept-after-copy' : 'owed';
  } catch {
    // A copy that can't be read counts as owed, since nothing proves that support has it.
    return 'owed';
  }
}

/** After each completed sync; makes at most one attempt for each run of the app and never fails. */
export async function sendOwedOldCopy(timeoutMs: number = OLD_COPY_TIMEOUT_MS): Promise<void> {
  if (isSendingOwed || hasTriedOwed) return;
  isSendingOwed = true;
  try {
    const owedBy =
      preferencesStorage.getString(OLD_COPY_SEND_OWED) ||
      (await preferencesStorage.earlyGetString(OLD_COPY_SEND_OWED));
    // Leaves before the attempt is used up, so a later sync in the same run can still send for the
    // right account.
    if (!owedBy || owedBy !== getAccountKey()) return;
    // Set before the send, so a timeout or an error uses up the attempt as well.
    hasTriedOwed = true;
    await settleOwed(owedBy, await sendOldCopy(timeoutMs));
  } catch (error) {
    log.note('old copy: the owed send failed; retrying at the next sign-in', error);
  } finally {
    isSendingOwed = false;
  }
}

async function settleOwed(owedBy: string, outcome: OldCopyOutcome): Promise<void> {
  if (outcome.status === 'none') {
    await preferencesStorage.removeAsync(OLD_COPY_SEND_OWED);
    log.info('old copy: already gone from the device, nothing owed');
  }
  // After "not-sent" or "cannot-send" the note stays as it is, for the next run.
  if (outcome.status !== 'sent') return;
  const isDeleted = await databaseService.deleteLegacyPlainSlotIfClean('old-copy send at sign-in', {
    discardUnsyncedWork: 'sign-out-confirmed',
  });
  if (isDeleted) {
    await preferencesStorage.removeAsync(OLD_COPY_SEND_OWED);
    log.info('old copy: sent to support and removed from the device');
  } else {
    // The copy was not deleted, so the debt is judged anew: the same digest clears the note, and
    // changed bytes keep it.
    await recordOldCopyOwed(owedBy, outcome.digest);
  }
}
