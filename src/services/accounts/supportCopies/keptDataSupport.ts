// "Send to support" and "Start over" for a database that was kept on the device. Nothing is deleted before a copy
// of exactly what is on disk is confirmed at support; every doubt ends with the database kept.

import { ENV_SCOPED_PREF_KEY_BASES, STORAGE_KEYS } from '../../../config/storageKeys';
import { latestKeptCopyReason } from '../../../database/base/keptCopyReasons';
import { reportFlagKeys } from '../../../database/base/reportFlags';
import { claimAccountForTeardown } from '../../../database/custody/accountLocks';
import { resetIncompleteError } from '../../../database/custody/custodyErrors';
import { assertNoUnsyncedWork } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { deleteDesktopDbFiles } from '../../../database/files/desktopDb';
import {
  areUnchangedSince,
  assertDesktopWindow,
  type FileStamps,
  readDatabaseFileStamps,
} from '../../../database/files/keptDatabaseFiles';
import { recordWorkerFileDeleteOutcome } from '../../../database/files/workerFileOutcomes';
import { dbFilenameForEnv, envKey } from '../../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { withAccountLifecycle } from '../accountLifecycle';
import { emailDatabaseService } from './emailDatabaseService';

const START_OVER = 'start over';

export type SendOutcome = 'sent' | 'failed' | 'no-database';
export type SupportCopyReason = 'user-send' | 'user-start-over' | 'sign-out-anyway' | 'delete-account';

const log = logger.child('KeptDataSupport');

/** The copy that support confirmed during an earlier "Start over" of this run. */
let lastConfirmedKeptCopy: { accountKey: string; files: FileStamps } | null = null;

export async function sendKeptCopyToSupport(
  reason: SupportCopyReason,
  queueSummary?: string,
): Promise<SendOutcome> {
  const files = await stampsOrNull();
  if (files?.size === 0) {
    log.warn('Send to support: the account has no database file on disk — nothing sent');
    return 'no-database';
  }
  let previousKey: string | null;
  try {
    previousKey = await databaseKeyService.recallDisplacedKey(getAccountKey());
  } catch (error) {
    log.warn('could not read the key the file was last opened with — not sending', error);
    return 'failed';
  }
  try {
    const isSent = await emailDatabaseService.emailDatabase(
      new Error(`USER_SUPPORT_COPY (${reason})`),
      [],
      previousKey ? { previousKey } : undefined,
      {
        reason,
        complete: true,
        incomplete: files !== null && !files.has(''),
        ...(queueSummary !== undefined && { queueSummary }),
      },
    );
    return isSent ? 'sent' : 'failed';
  } catch (error) {
    log.warn('sending the kept database to support failed', { trigger: reason }, error);
    return 'failed';
  }
}

/** "Send to support": the database itself stays as it is. */
export function sendKeptDataToSupport(): Promise<SendOutcome | 'held-open'> {
  return withKeptDataClaim(async (accountKey) => {
    if (await keptDatabaseMayBeOpen(accountKey)) {
      log.warn('Send to support: the database may still be open — nothing sent');
      return 'held-open';
    }
    return sendKeptCopyToSupport('user-send');
  });
}

/** "Start over": sends a copy, and deletes the database once the copy is confirmed and still current. */
export function startOverKeptData(
  onStartedOver?: () => unknown,
): Promise<'started-over' | 'held-open' | 'not-sent' | 'no-database'> {
  return withKeptDataClaim(async (accountKey) => {
    const outcome = await startOver(accountKey);
    // Before a sign-in or switch that waits can open an account: the caller leaves the one that is gone.
    if (outcome === 'started-over') await onStartedOver?.();
    return outcome;
  });
}

async function startOver(accountKey: string) {
  if (await keptDatabaseMayBeOpen(accountKey)) {
    log.warn('Start over: the database may still be open — nothing sent or deleted');
    return 'held-open';
  }
  const files = await stampsOrNull();
  if (!isRestOfConfirmedCopy(accountKey, files)) {
    if (!files) {
      log.warn('Start over: the database files could not be read — nothing sent or deleted');
      return 'not-sent';
    }
    const sent = await sendKeptCopyToSupport('user-start-over');
    if (sent !== 'sent') {
      log.warn('Start over: the copy to support was not confirmed — the database is kept');
      return sent === 'no-database' ? 'no-database' : 'not-sent';
    }
    lastConfirmedKeptCopy = { accountKey, files };
  }
  if (await keptDatabaseMayBeOpen(accountKey)) {
    log.warn('Start over: the database was opened during the send — nothing deleted');
    return 'held-open';
  }
  const current = await stampsOrNull();
  const copied = lastConfirmedKeptCopy?.files;
  if (!current || !copied?.size || !areUnchangedSince(current, copied)) {
    log.warn('Start over: the database changed after its copy was sent — nothing deleted');
    return 'held-open';
  }
  await deleteKeptDatabase();
  lastConfirmedKeptCopy = null;
  log.info('Start over: copy confirmed, database deleted');
  return 'started-over';
}

/** An earlier deletion stopped part-way: what is left was in the confirmed copy and needs no new one. */
function isRestOfConfirmedCopy(accountKey: string, files: FileStamps | null): boolean {
  if (!files || lastConfirmedKeptCopy?.accountKey !== accountKey) return false;
  const copied = lastConfirmedKeptCopy.files;
  return [...copied.keys()].some((suffix) => !files.has(suffix)) && areUnchangedSince(files, copied);
}

/** Removes the open account's database files with the preferences that describe them. */
export async function deleteKeptDatabase(): Promise<void> {
  assertDesktopWindow();
  const accountKey = getAccountKey();
  await assertNoUnsyncedWork([accountKey], START_OVER, { discardUnsyncedWork: 'user-start-over' });
  const name = dbFilenameForEnv(accountKey);
  const outcome = await deleteDesktopDbFiles(name, { includeParked: false });
  recordWorkerFileDeleteOutcome(name, outcome);
  if (outcome !== 'deleted') throw resetIncompleteError(START_OVER, 'the delete stopped');
  if ((await readDatabaseFileStamps()).size > 0) {
    throw resetIncompleteError(START_OVER, 'a file is still on disk');
  }
  await removeAccountPreferences(accountKey);
  await databaseKeyService.clearDisplacedKey(accountKey).catch(() => undefined);
}

async function removeAccountPreferences(accountKey: string): Promise<void> {
  for (const base of ENV_SCOPED_PREF_KEY_BASES) {
    if (base === STORAGE_KEYS.PARKED_PENDING) continue;
    const key = envKey(base, accountKey);
    try {
      await preferencesStorage.removeAsync(key);
    } catch (error) {
      log.warn(`Start over: could not remove ${key}:`, error);
    }
  }
  for (const key of [`support_copy_sent_${accountKey}`, ...reportFlagKeys(accountKey)]) {
    await preferencesStorage.removeAsync(key).catch(() => undefined);
  }
}

/** As a step of the account lifecycle, with the account claimed so that no other window opens it meanwhile. */
function withKeptDataClaim<T>(action: (accountKey: string) => Promise<T>): Promise<T> {
  return withAccountLifecycle(async () => {
    const accountKey = getAccountKey();
    const release = claimAccountForTeardown(accountKey, { closeOthers: false });
    try {
      return await action(accountKey);
    } finally {
      release();
    }
  });
}

async function keptDatabaseMayBeOpen(accountKey: string): Promise<boolean> {
  if (databaseService.isReady()) return true;
  if (latestKeptCopyReason(accountKey) === 'open-locked') return true;
  return databaseService.isAccountOpenElsewhere(accountKey).catch(() => true);
}

const stampsOrNull = () => readDatabaseFileStamps().catch(() => null);
