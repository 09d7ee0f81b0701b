// The steps that take the open account down: stop what works for it, close its database, and send support a copy of what
// may not have reached the server. Whoever leaves or changes the account goes through them, and deletes only afterwards.

import { databaseService } from '../../../database/databaseService';
import { invalidateServerFeatureFlags } from '../../../ground/flags/serverFeatureFlagService';
import { logger } from '../../../ground/logger/logger';
import { syncService } from '../../sync/syncService';
import { accountParts } from '../accountParts';
import { parkPendingChangeCount } from '../records/parkedPendingCounts';
import {
  currentAccountMayHoldUnsyncedWork,
  type FirstCopyState,
  sendFirstCopy,
  summarizeQueuedOperations,
} from '../supportCopies/sendFirstCopy';

const SETTLE_TIMEOUT_MS = 10_000;
const COPY_TIMEOUT_MS = 60_000;

const log = logger.child('AuthStore');

/** First of all: whatever goes on would send this account's changes while the next person's session is stored. */
export async function stopAccountServices(waitsForSync = false): Promise<void> {
  try {
    accountParts.onlineValidationStatusService.stop();
  } catch (error) {
    log.warn('leaving an account: stopping the validation polling failed', error);
  }
  const settled = waitsForSync ? syncService.waitForSyncSettled(SETTLE_TIMEOUT_MS) : undefined;
  try {
    syncService.reset();
  } catch (error) {
    log.warn('leaving an account: resetting sync failed', error);
  }
  invalidateServerFeatureFlags();
  await settled;
}

/** As `stopAccountServices`, and what a sign-out needs of the database while this can still tell. */
export async function stopForSignOut(waitsForSync = false): Promise<void> {
  await stopAccountServices(waitsForSync);
  await forgetSubmittedNotes();
}

/** Unfinished notes stay: the person may come back to them. */
async function forgetSubmittedNotes(): Promise<void> {
  try {
    await accountParts.sessionNotePersister.clearSubmittedDrafts();
  } catch (error) {
    log.warn('leaving an account: removing the drafts of submitted notes failed', error);
  }
}

/** False when the database may still be open. `whileOpen` sees every change that was saved. */
export async function closeDatabase(whileOpen?: () => Promise<void>): Promise<boolean> {
  try {
    await databaseService.close({ whileOpen });
  } catch (error) {
    log.warn('leaving an account: closing the database failed', error);
    return false;
  }
  return !databaseService.isReady();
}

/** For a database that stays. */
export const closeAndPark = (): Promise<boolean> => closeDatabase(parkOpenWork);

/** Notes how many changes wait in the open database, which nobody can count once it is closed. */
export async function parkOpenWork(): Promise<void> {
  const accountKey = databaseService.openAccountKey();
  if (!accountKey) return;
  await parkPendingChangeCount(accountKey, async () => {
    // A database whose first download hasn't begun has no queue yet, and would count as unreadable.
    await databaseService.ensurePendingChangesTable();
    return databaseService.countUnsyncedWorkInFile(accountKey);
  });
}

/** For a database that goes: the copy at support, or that none was needed, is the proof that it may. */
export async function closeAndCopy(
  purpose: 'sign-out-anyway' | 'delete-account' = 'sign-out-anyway',
): Promise<FirstCopyState> {
  let mayHoldWork = true;
  let summary = '';
  const isClosed = await closeDatabase(async () => {
    mayHoldWork = await currentAccountMayHoldUnsyncedWork();
    if (mayHoldWork) summary = await summarizeQueuedOperations();
  });
  if (!isClosed) {
    log.note(`${purpose}: the database did not close — no copy sent, it is kept`);
    return { status: 'not-sent' };
  }
  return mayHoldWork ? sendFirstCopy(summary, COPY_TIMEOUT_MS, purpose) : { status: 'not-needed' };
}
