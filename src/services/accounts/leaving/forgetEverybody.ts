// After the databases are gone, or are kept on purpose: removes what the device still knows of the person signed in, and
// puts the store in the signed-out state. A step that fails doesn't stop the others.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { removeAccountCredentials } from '../../auth/credentials/accountCredentials';
import { clearWebAuthSession } from '../../auth/provider/webAuthSession';
import { accountParts } from '../accountParts';
import { noteGone } from '../records/whoIsHere';
import { wipeDeviceGate } from '../signIn/deviceGate';
import { clearEnvLessIdentities } from '../support/supportOnlyIdentities';
import type { FullDeletion } from './deleteEverything';
import type { KeySlots } from './KeySlots';
import { SIGNED_OUT_FIELDS } from './signedOutFields';
import type { SignOutScope } from './signOutScope';

const {
  DESKTOP_RAIL_COLLAPSED,
  HAS_COMPLETED_INITIAL_SYNC,
  LAST_SYNC_TIMESTAMP,
  PIN_VALUE,
  SESSIONS_BILLABLE_CARD_EXPANDED,
  SESSIONS_MONTH_BODY,
  SESSIONS_VIEW_MODE,
} = STORAGE_KEYS;

const log = logger.child('AuthStore');

/**
 * Takes the outcome of the deletion as settled: `openKept` decides about the open account's sync
 * flags and key slots, `keptKeys` about the drafts and stopwatches of each account. It has to run
 * after the deletion, because both values come from its result.
 */
export async function forgetEverybody(
  { accountKeys }: SignOutScope,
  { openKept, keptKeys }: FullDeletion,
  keySlots: KeySlots,
): Promise<void> {
  // Goes through all the accounts in scope, also those in `keptKeys`: a database that stays
  // doesn't keep its account's credentials here.
  for (const accountKey of accountKeys) {
    await attempt('removeAccountCredentials failed', () => removeAccountCredentials(accountKey));
  }
  await attempt('clearing the support identities failed', clearEnvLessIdentities);
  noteGone();
  await clearWebAuthSession();

  // The completion flag follows the open database: it is restored when that stays, and removed
  // with the last sync time when it is gone.
  if (openKept) {
    await attempt('restoring the completion flag failed', () => keySlots.restoreCompletion());
  } else {
    const environment = getEnvironmentName();
    await removePreferences([
      envKey(HAS_COMPLETED_INITIAL_SYNC, environment),
      envKey(LAST_SYNC_TIMESTAMP, environment),
    ]);
  }
  // These names carry no environment, so they go whatever was kept.
  await removePreferences([
    SESSIONS_VIEW_MODE,
    DESKTOP_RAIL_COLLAPSED,
    SESSIONS_MONTH_BODY,
    SESSIONS_BILLABLE_CARD_EXPANDED,
  ]);
  accountParts.followSystemAppearance();
  await attempt('Failed to clear note drafts on logout', () => clearNoteDrafts(accountKeys, keptKeys));
  await attempt('clearing the stopwatches failed', () => clearStopwatches(accountKeys, keptKeys));
  await attempt('clearing the time-edit outcomes failed', () => accountParts.clearTimeEditOutcomes());
  await attempt('clearing the tracked series failed', () => accountParts.clearTrackedSeries());
  accountParts.clearNavCallbacks();
  await secureStorage.remove(PIN_VALUE).catch(() => undefined);
  // Goes by `openKept`, not by `keptKeys`: when only another account's database stayed, the slots
  // are still removed. A kept open database without its key could not be opened again.
  if (openKept) await keySlots.restore('for the kept database');
  else await keySlots.remove();

  // The accounts that stay are not for whoever knows this person's PIN.
  await attempt('the PIN could not be removed', () => wipeDeviceGate('sign-out'));
  resetAllStores();
  analyticsService.logEvent('logout');
  analyticsService.reset();
  // Comes after the store reset, so that these values are the last ones written. The spread stands
  // first: a field named below it wins over the same one in `SIGNED_OUT_FIELDS`.
  accountParts.auth.setState({
    ...SIGNED_OUT_FIELDS,
    needsInitialSync: false,
    needsSecuritySetup: false,
    pendingAccountSelection: false,
    needsSecurityRecovery: false,
    needsPinEntry: false,
    isPinEnabled: false,
    isSwitchingEnv: false,
    isFastEnvSwitch: false,
    pinLoginAttempts: 0,
  });
}

/** The sessions of a database that stays keep the notes that are being written for them. */
async function clearNoteDrafts(
  accountKeys: readonly AccountKey[],
  keptKeys: readonly string[],
): Promise<void> {
  const drafts = accountParts.sessionNotePersister;
  // With nothing kept, one call clears every draft, also those tagged with no account. Otherwise
  // untagged drafts stay, since they may belong to a database that does. With accounts A and B and
  // A kept, only B's tagged drafts go.
  if (keptKeys.length === 0) {
    await drafts.clearAllDrafts();
    return;
  }
  for (const accountKey of accountKeys) {
    if (!keptKeys.includes(accountKey)) {
      await drafts.clearDraftsForAccount(accountKey, { includeUntagged: false });
    }
  }
}

/** They name what is taught. Whose the older ones are is only certain when nobody's data stays. */
async function clearStopwatches(
  accountKeys: readonly AccountKey[],
  keptKeys: readonly string[],
): Promise<void> {
  // One kept key is enough to spare the untagged stopwatches, even if that key belongs to none of
  // `accountKeys`.
  const includeUntagged = keptKeys.length === 0;
  for (const accountKey of accountKeys) {
    if (!keptKeys.includes(accountKey)) {
      await accountParts.removeAccountStopwatches(accountKey, { includeUntagged });
    }
  }
}

async function removePreferences(keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    // Each key has its own attempt, so a failure at the first still lets the second be removed.
    await attempt(`removing ${key} failed`, () => preferencesStorage.removeAsync(key));
  }
}

/**
 * Takes steps that return a promise and steps that don't: the await inside the try catches a
 * rejection as well as a direct throw. A step must return its promise, or its failure escapes this
 * catch.
 */
async function attempt(failure: string, step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    log.warn(`logout: ${failure}`, error);
  }
}
