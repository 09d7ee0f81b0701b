// The copy that "Sign Out Anyway" and "Delete Account" send of a database that may hold unsynced work. The
// database may be removed only while this copy is confirmed and still the same as what is on disk.

import { probeAccountDatabasePresence } from '../../../database/custody/accountDatabasePresence';
import { isProvenClean } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import {
  type FileStamps,
  readDatabaseFileStamps,
  sameFileStamps,
} from '../../../database/files/keptDatabaseFiles';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { settleWithin } from '../../../shared/time/waiting';
import { type SendOutcome, sendKeptCopyToSupport } from './keptDataSupport';

const SEND_FIRST_COPY_TIMEOUT_MS = 60_000;

const OPERATION_LABELS: Record<string, string> = { insert: 'Create', delete: 'Delete' };

export type FirstCopyState =
  | { status: 'not-needed' }
  | { status: 'not-sent' }
  | { status: 'sent'; accountKey: string; files: FileStamps };

const NOT_SENT: FirstCopyState = { status: 'not-sent' };

const log = logger.child('SendFirstCopy');

export async function sendFirstCopy(
  queueSummary: string,
  timeoutMs: number = SEND_FIRST_COPY_TIMEOUT_MS,
  reason: 'sign-out-anyway' | 'delete-account' = 'sign-out-anyway',
): Promise<FirstCopyState> {
  const label = reason === 'delete-account' ? 'Delete Account' : 'Sign Out Anyway';
  const keep = (why: string, ...values: unknown[]): FirstCopyState => {
    log.note(`${label}: ${why}`, ...values);
    return NOT_SENT;
  };
  const accountKey = getAccountKey();
  let files: FileStamps;
  try {
    files = await readDatabaseFileStamps();
  } catch (error) {
    return keep('the database files could not be read — no copy sent, the database is kept', error);
  }
  if (files.size === 0) {
    // Nothing anywhere on the device: there is nothing to copy.
    if ((await probeAccountDatabasePresence(accountKey)) === 'none')
      return { status: 'sent', accountKey, files };
    return keep("the account's data is not in a file the copy can carry — no copy sent, it is kept");
  }
  if (await databaseService.isAccountOpenElsewhere(accountKey).catch(() => true)) {
    return keep('the database may be open in another window — no copy sent, the database is kept');
  }
  if (!(await isConfirmedWithin(sendKeptCopyToSupport(reason, queueSummary), timeoutMs))) {
    return keep('the copy to support was not confirmed — the database is kept');
  }
  const current = await readDatabaseFileStamps().catch(() => null);
  if (!current) return NOT_SENT;
  if (!sameFileStamps(files, current)) {
    return keep('the database changed while its copy was sent — the database is kept');
  }
  return { status: 'sent', accountKey, files };
}

/** The send goes on after the time has passed; what it answers then changes nothing. */
async function isConfirmedWithin(send: Promise<SendOutcome>, timeoutMs: number): Promise<boolean> {
  let outcome: SendOutcome | undefined;
  await settleWithin(
    send.then((answer) => {
      outcome = answer;
    }),
    timeoutMs,
  );
  return outcome === 'sent';
}

export async function isFirstCopyStillCurrent(state: FirstCopyState): Promise<boolean> {
  if (state.status === 'not-needed') return true;
  if (state.status === 'not-sent' || state.accountKey !== getAccountKey()) return false;
  const current = await readDatabaseFileStamps().catch(() => null);
  return current !== null && sameFileStamps(state.files, current);
}

/** False only when the open account is proved free of unsynced work. */
export async function currentAccountMayHoldUnsyncedWork(): Promise<boolean> {
  return !(await isProvenClean(getAccountKey()).catch(() => false));
}

/** How many changes of each kind wait, for the support report. */
export async function summarizeQueuedOperations(): Promise<string> {
  try {
    const counts = await databaseService.executeSql<{ operation: string; n: number }>(
      'SELECT operation, count(*) AS n FROM __pending_changes GROUP BY operation ORDER BY operation',
    );
    if (counts.length === 0) return 'None queued';
    return counts.map(({ operation, n }) => `${OPERATION_LABELS[operation] ?? 'Update'}: ${n}`).join(', ');
  } catch {
    return 'Failed to get pending sync operations';
  }
}
