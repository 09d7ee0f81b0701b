// "Try again" on the data gate: opens the account's existing database and never deletes it. The account may have been
// wiped, removed or switched away while this waited for other account operations; then nothing happens.
import type { AccountKey } from '../../../config/environmentKeys';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { DEVICE_FULL_MESSAGE } from '../../../database/custody/deviceFullNotice';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { hasOwedWipe } from '../../../services/accounts/deviceJobs/owedWipes';
import { openFailureOf } from '../../../services/accounts/opening/openFailureOf';
import {
  currentWipeGeneration,
  isAccountRemoved,
  wipedSince,
} from '../../../services/accounts/records/accountMarks';
import { keptDatabaseOutcome } from '../../../services/accounts/signIn/initialSyncFailures';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { wantsMainRoute } from './wantsMainRoute';

/**
 * Exported for `useDataGate`, so that warnings about slow openings, retries and sends share one
 * logger name.
 */
export const dataGateLog = logger.child('DatabaseGate');

/** Null, or why it did not open. Never rejects. */
export async function openKeptDatabase(isStillAsked: () => boolean): Promise<string | null> {
  // Key and wipe generation are read before the wait for other account operations. Read inside the
  // callback, they would be compared with themselves and a switch or wipe during the wait would go
  // unnoticed.
  const accountKey = getAccountKey();
  const generation = currentWipeGeneration();
  try {
    await withAccountLifecycle(async () => {
      // Returning here still ends in null, so the caller can't tell a skipped attempt from a
      // successful one and shows no error for either.
      if (!isStillAsked() || !(await mayOpen(accountKey, generation))) return;
      await databaseService.initializeFromDownload({ allowDeleteOnFailure: false });
    });
    return null;
  } catch (error) {
    dataGateLog.warn('Try again: the local database did not open — kept', error);
    return messageFor(error);
  }
}

/**
 * `isFastEnvSwitch` needs its own check because `wantsMainRoute` returns true during a fast
 * switch. The one asynchronous check comes last, so it runs only if the others pass.
 */
async function mayOpen(accountKey: AccountKey, generation: number): Promise<boolean> {
  const state = useAuthStore.getState();
  return (
    !state.isLoading &&
    !state.isSwitchingEnv &&
    !state.isFastEnvSwitch &&
    !databaseService.isReady() &&
    wantsMainRoute(state, false) &&
    getAccountKey() === accountKey &&
    !wipedSince(accountKey, generation) &&
    !isAccountRemoved(accountKey) &&
    !(await hasOwedWipe(accountKey))
  );
}

/**
 * A kept-database outcome brings its own message and goes first; otherwise a storage failure reads
 * as a full device, and whatever is left as an unopenable database.
 */
function messageFor(error: unknown): string {
  const kept = keptDatabaseOutcome(error);
  if (kept) return kept.message;
  return openFailureOf(error) === 'DATABASE_STORAGE' ? DEVICE_FULL_MESSAGE : DB_UNOPENABLE_KEPT_MESSAGE;
}
