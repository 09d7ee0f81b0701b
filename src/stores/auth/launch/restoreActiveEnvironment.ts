// Makes the environment and account of the last run active again. A support session that a restart cut off is wiped,
// never restored; the engineer's own environment comes back in its place.
import {
  type AccountKey,
  accountKeyFor,
  type DiscoveredEnv,
  environmentKeyFor,
} from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import {
  registerDiscoveredEnvironment,
  setActiveAccount,
  setEnvironment,
} from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import { plainEnvironment } from '../../../services/accounts/records/plainEnvironment';
import { recordLaunchActiveEnv } from '../../../services/accounts/signIn/launchEnvironment';
import { loadStoredAccounts } from '../../../services/accounts/signIn/storedAccounts';
import {
  parseEmailList,
  recordSupportResidue,
  retrySupportResidueSweep,
  sweepSupportSession,
} from '../../../services/accounts/support/supportResidue';
import {
  type SupportPriorState,
  settleSlotAfterLostSupportSession,
} from '../../../services/accounts/support/supportSlotHandover';
import { isFullLengthKey } from '../../../services/auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import { parseJson } from '../../../shared/text/parseJson';

const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT, USER_EMAIL } = STORAGE_KEYS;
const { DATABASE_KEY, SUPPORT_ACTIVE_ACCOUNT_KEY, SUPPORT_PRIOR_STATE, USER_ID } = STORAGE_KEYS;

/**
 * The part of a prior state that a launch needs. An ordinary start and a start after a lost
 * support session both end in this shape, so activate() serves either.
 */
type ActiveEnvironment = Pick<SupportPriorState, 'environment' | 'activeAccountKey' | 'discoveredEnv'>;

const log = logger.child('AuthStore');

/** False when nobody can tell which environment was active. Never rejects. */
export async function restoreActiveEnvironment(): Promise<boolean> {
  try {
    // The results come in the order of the key array, so the two lists must change together. They
    // are read before any wipe and are dropped when a support session turns out to have been lost.
    const [environment, activeAccountKey, discoveredEnv] = await Promise.all(
      [ENVIRONMENT, ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV].map((key) => preferencesStorage.earlyGetString(key)),
    );
    // Runs on every start, also when no support marker is set, because residue recorded by an
    // earlier start outlives the markers.
    await retrySupportResidueSweep();
    const supportAccounts = await preferencesStorage.earlyGetString(SUPPORT_ACTIVE_ACCOUNT_KEY);
    // The marker decides. While it is set, the three values read above may belong to the support
    // session, so the wipe supplies the environment instead. An empty text counts as no marker.
    const active: ActiveEnvironment | null = supportAccounts
      ? await wipeLostSupportSession(supportAccounts)
      : {
          environment: environment ?? null,
          activeAccountKey: activeAccountKey ?? null,
          discoveredEnv: discoveredEnv ?? null,
        };
    // Recorded before activate(), so it stands even if activating fails. The account key counts
    // first, then the environment; when both are null or empty, or nothing is known, no usable
    // name is passed.
    recordLaunchActiveEnv(active?.activeAccountKey || active?.environment);
    if (!active) return false;
    await activate(active);
    return true;
  } catch (error) {
    log.warn('eager env restore failed:', error);
    return false;
  }
}

/**
 * Three ways in: a stored account key is used as it is; without one, the key is derived from the
 * known environment and the stored email; without a known environment either, only the environment
 * name is set.
 */
async function activate(active: ActiveEnvironment): Promise<void> {
  const { environment, activeAccountKey } = active;
  const env = await registerEnvironment(active);
  // Nothing was chosen in the last run. A stored discovered environment has still been registered
  // by now, and the caller still reports true, because "none" is a definite answer.
  if (!environment) return;
  if (activeAccountKey) {
    setActiveAccount(environment, activeAccountKey);
    await followAccountKey(activeAccountKey);
  } else if (env) {
    const email = (await secureStorage.get(USER_EMAIL)) ?? '';
    const accountKey = accountKeyFor(env, email);
    // The key moves to the account's name before that account becomes active. A failed move is
    // ignored, so the launch goes on with the account all the same.
    await initialSyncService.migrateEnvKeyToAccountKey(env, email).catch(() => undefined);
    setActiveAccount(environment, accountKey);
    // Stored only when it says more than the environment name does; otherwise the next start
    // derives the same key again.
    if (accountKey !== environment) await preferencesStorage.setStringAsync(ACTIVE_ACCOUNT_KEY, accountKey);
  } else {
    setEnvironment(environment);
  }
}

/**
 * Makes the account's environment known, and gives it. The stored one may be damaged, or still another account's, when the
 * app stopped before it was stored: then the account's row tells.
 */
async function registerEnvironment({
  environment,
  activeAccountKey,
  discoveredEnv,
}: ActiveEnvironment): Promise<DiscoveredEnv | null> {
  const stored = registerStored(discoveredEnv);
  // The stored environment is good enough when there is no account to compare it with, or when its
  // own key matches the active environment. Otherwise, say environment A active but B stored, the
  // account's row is looked up.
  if (!activeAccountKey || (stored && environmentKeyFor(stored) === environment)) return stored;
  const row = (await loadStoredAccounts()).find((entry) => accountKeyOfEntry(entry) === activeAccountKey);
  if (!row) return stored;
  const own = plainEnvironment(row.env);
  registerDiscoveredEnvironment(own);
  // Replaces the damaged or foreign value, so the next start finds a match and needn't read the
  // rows.
  await preferencesStorage.setObjectAsync(DISCOVERED_ENV, own);
  return own;
}

/** An app that stopped in the middle of a switch or a sign-out left the open key behind, or none: the account's own counts. */
async function followAccountKey(accountKey: AccountKey): Promise<void> {
  // The account's own key replaces the open one only when it has full length and differs. A
  // missing or short one changes nothing, so an open key is not given up for an unusable one.
  const ownKey = await secureStorage.get(dbKeyStorageKey(accountKey));
  if (!isFullLengthKey(ownKey) || ownKey === (await secureStorage.get(DATABASE_KEY))) return;
  // A split key is left alone, even when the two stored values differ.
  if (!(await databaseKeyService.isSplit())) await databaseKeyService.activateAccountKey(accountKey);
}

function registerStored(text: string | null): DiscoveredEnv | null {
  if (!text) return null;
  try {
    const environment = JSON.parse(text) as DiscoveredEnv | null;
    // The text "null" is valid JSON, so parsing can succeed without an environment; that counts as
    // none stored.
    if (environment) registerDiscoveredEnvironment(environment);
    return environment;
  } catch (error) {
    log.warn('failed to parse discovered environment:', error);
    return null;
  }
}

// --- Lost support sessions ----------------------------------------------------------------------

/** Gives the engineer's own environment, or null when it is not completely known. */
async function wipeLostSupportSession(supportAccounts: string): Promise<ActiveEnvironment | null> {
  log.note(
    'initialize: support session did not survive restart — wiping its residue instead of restoring it',
  );
  errorReporter.markSupportSessionRecovered();
  // Read before anything is removed: this record is the only source here for the engineer's own
  // values. The cast checks nothing, so the fields are tested again below.
  const storedPrior = await preferencesStorage.earlyGetString(SUPPORT_PRIOR_STATE);
  const prior = parseJson(storedPrior) as SupportPriorState | null;
  // Comes before the open key and the user's entries are removed below. A failure is only logged,
  // because the wipe must go on regardless.
  await settleSlotAfterLostSupportSession(prior).catch((error: unknown) => {
    log.warn('initialize: settling the credential slot after a lost support session failed', error);
  });
  const isRecorded = await sweepResidue(parseEmailList(supportAccounts));
  // These entries may still be those of the support session, so they go whether or not a prior
  // state exists. If a removal fails, the error leaves this method before the markers are touched,
  // and the next start wipes again.
  for (const key of [DATABASE_KEY, USER_ID, USER_EMAIL]) await secureStorage.remove(key);
  // Without the record the markers make the next start sweep again.
  if (isRecorded) {
    await preferencesStorage.removeAsync(SUPPORT_ACTIVE_ACCOUNT_KEY);
    await preferencesStorage.removeAsync(SUPPORT_PRIOR_STATE);
  }

  // Account key and environment are both required to go back. Email and discovered environment may
  // be absent; activate() can find the latter through the account's row.
  const isComplete = Boolean(prior?.activeAccountKey && prior.environment);
  if (isComplete)
    log.info("initialize: restoring the engineer's pre-support environment after the crash wipe");
  const values: [key: string, value: string | null | undefined][] = [
    [USER_EMAIL, prior?.userEmail],
    [ENVIRONMENT, prior?.environment],
    [ACTIVE_ACCOUNT_KEY, prior?.activeAccountKey],
    [DISCOVERED_ENV, prior?.discoveredEnv],
  ];
  // Every one of the four entries is either overwritten or removed, so no value of the support
  // session stays. With a complete prior state whose discoveredEnv is null, the environment and
  // account key are written back and DISCOVERED_ENV is removed; with an incomplete one all four
  // are removed.
  for (const [key, value] of values) {
    if (isComplete && value) await preferencesStorage.setStringAsync(key, value);
    else await preferencesStorage.removeAsync(key);
  }
  if (!prior || !isComplete) return null;
  // The secure copy was removed with the key above, so it is written a second time next to the one
  // in the preferences.
  if (prior.userEmail) await secureStorage.set(USER_EMAIL, prior.userEmail);
  return prior;
}

/** True when everything is gone, or what stayed is recorded for the next start. */
async function sweepResidue(accountKeys: readonly string[]): Promise<boolean> {
  // The sweep returns what it couldn't remove. An empty list needs no record; otherwise the answer
  // depends on whether the rest could be written down, and false makes the caller keep its
  // markers.
  const kept = await sweepSupportSession(accountKeys);
  if (kept.length === 0) return true;
  try {
    await recordSupportResidue(kept);
    return true;
  } catch (error) {
    log.warn('initialize: the residue of a lost support session could not be recorded', error);
    return false;
  }
}
