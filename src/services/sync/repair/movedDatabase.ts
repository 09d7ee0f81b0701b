// A database that was moved here from an older layout may hold changes that were never sent. They go to the server
// before the account's first pull over the moved data.

import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { authFailureLogTags } from '../../http/requestErrors';
import { emitSyncPhase } from '../cycle/syncPhases';
import type { PushOutcome } from '../push/pushTypes';
import { resetPushFailures } from '../push/refusals/pushFailures';
import { startPush } from '../push/startPush';
import { movedCheckKey, owedPushKey } from './movedDatabaseMarks';

const log = logger.child('Sync');

/** Null: nothing is owed. "failed": the changes stay queued and are sent first in the next cycle. */
export async function runMovedDatabaseOwedPush(
  accountKey: string,
  signal: AbortSignal,
  cycle: { pushing: boolean },
): Promise<PushOutcome | 'failed' | null> {
  await checkMovedDatabase(accountKey);
  if (!(await isPushOwed(accountKey))) return null;
  cycle.pushing = true;
  emitSyncPhase('pushing');
  resetPushFailures();
  let outcome: PushOutcome;
  try {
    outcome = await startPush(signal);
  } catch (error) {
    if (error instanceof SlotIdentityMismatchError || error instanceof SyncCancelledError) throw error;
    log.warn(
      '[sync] the push owed by a moved database failed — its rows stay queued, retried first next cycle:',
      error,
      ...authFailureLogTags(error),
    );
    return 'failed';
  }
  await settleOwedPush(accountKey, outcome);
  return outcome;
}

/** Owes a push when the moved file holds unsynced work. Until that can be counted, the mark stays. */
async function checkMovedDatabase(accountKey: string): Promise<void> {
  try {
    const key = movedCheckKey(accountKey);
    if ((await preferencesStorage.earlyGetString(key)) !== 'true') return;
    const unsynced = await databaseService.countUnsyncedWorkInFile(accountKey);
    if (unsynced === null) return;
    if (unsynced > 0) await preferencesStorage.setStringAsync(owedPushKey(accountKey), 'true');
    await preferencesStorage.removeAsync(key);
  } catch (error) {
    log.note('[sync] a moved database could not be checked for pending work (continuing):', error);
  }
}

async function isPushOwed(accountKey: string): Promise<boolean> {
  const key = owedPushKey(accountKey);
  try {
    return (preferencesStorage.getString(key) ?? (await preferencesStorage.earlyGetString(key))) === 'true';
  } catch (error) {
    log.note('[sync] the owed-push mark could not be read (continuing):', error);
    return false;
  }
}

async function settleOwedPush(accountKey: string, { total, pushed, parked }: PushOutcome): Promise<void> {
  try {
    const isSettled =
      (total > 0 && pushed + parked >= total) ||
      (await databaseService.countUnsyncedWorkInFile(accountKey)) === 0;
    if (isSettled) await preferencesStorage.removeAsync(owedPushKey(accountKey));
  } catch (error) {
    log.note('[sync] the owed-push mark could not be cleared (continuing, it asks again next cycle):', error);
  }
}
