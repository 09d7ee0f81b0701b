// Where the user lands when the database could be neither opened nor built. A database that was kept, a full device and a
// slow open never lead to a repair of the key; whatever else goes wrong here ends on the sign-in screen with a message.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { DATABASE_STORAGE, DATABASE_TIMEOUT, isStorageFullError } from '../../../database/base/openFailures';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { DEVICE_FULL_MESSAGE, holdDeviceFullRetry } from '../../../database/custody/deviceFullNotice';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { openFailureOf } from '../../../services/accounts/opening/openFailureOf';
import { showAccount } from '../../../services/accounts/opening/showAccount';
import { isPinGateEnabled, readBiometricPreference } from '../../../services/accounts/signIn/deviceGate';
import {
  classifyInitialSyncFailure,
  type InitialSyncFailure,
  keptDatabaseOutcome,
} from '../../../services/accounts/signIn/initialSyncFailures';
import type { OpenAccountAtCall } from '../../../services/accounts/signIn/openAccountAtCall';
import { ROUTE_TO_SECURITY_SETUP_KEEPING_SESSION } from '../../../services/accounts/signIn/statePatches';
import {
  Auth0ReauthRequiredError,
  Auth0RefreshRejectedError,
  Auth0TransientError,
  SlotIdentityMismatchError,
} from '../../../services/auth/identity/identityErrors';
import { slotHeldByAnotherMessage } from '../../../services/auth/identity/slotMessages';
import {
  InitialSyncAuthError,
  InitialSyncOfflineError,
} from '../../../services/sync/initial/initialSyncErrors';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import { type AuthState, type AuthStore, INITIAL_SYNC_RETRY_BASE_MS } from '../AuthState';
import { clearLeftoversOnce, mayClearLeftovers } from './clearLeftoversOnce';
import { reportInitialSyncFailure, reportMissingKey } from './reportInitialSyncFailure';

const { USER_EMAIL } = STORAGE_KEYS;
/**
 * Applied before the spread, so a single wait can reach 37.5 seconds.
 */
const RETRY_CAP_MS = 30_000;
const RETRY_SPREAD = 0.25;

/**
 * Spread into the patches that leave the Loading route, so that no old progress shows up at the
 * next sync.
 */
export const NO_SYNC_PROGRESS = {
  syncProgressMessage: '',
  syncProgressFraction: undefined,
} as const satisfies Partial<AuthState>;

const log = logger.child('AuthStore');
/** Led to a security recovery in this run. That doesn't mend a damaged file: a second one would go round in circles. */
let recoveredAccount: AccountKey | null = null;

/**
 * Exactly one landing is chosen, and the order of the tests matters: waiting comes first, then a
 * needed sign-in, then a database that must be kept, and only after these the repairs. Moving a
 * repair further up could offer a key recovery for a database that is merely slow or short of
 * room.
 */
export async function routeAfterInitialSyncFailure(
  store: AuthStore,
  account: OpenAccountAtCall,
  error: unknown,
): Promise<void> {
  // Returns before the continuation is cleared and before the failure is tracked: a wait is not an
  // end, and the next attempt belongs to the same flow.
  if (waitForConnection(store, error)) return;
  initialSyncService.clearContinuation();
  analyticsService.track('initial_sync_failed', {
    errorType: error instanceof Error ? error.name : 'unknown',
  });
  flowTracker.end('initial_sync');
  // Clears needsInitialSync together with isAuthenticated, so that the Loading route doesn't start
  // the sync again behind the message.
  const toSignIn = (message: string) =>
    store.setState({ ...NO_SYNC_PROGRESS, isAuthenticated: false, needsInitialSync: false, error: message });

  if (error instanceof Auth0ReauthRequiredError) {
    await askForSignIn(store, error);
    return;
  }
  const failure = classifyInitialSyncFailure(error, 'Failed to download database. Please try again.');
  const message = messageFor(error, failure);
  // Called once, because it also logs and may register a retry for a full device.
  const kept = explainKeptDatabase(store, account, error);
  if (kept) {
    toSignIn(kept);
  } else if ((failure.isDbOpenFailed || failure.isDbOpenTimeout) && recoveredAccount === account.accountKey) {
    log.warn('performInitialSync: the database does not open after a security recovery either — kept');
    toSignIn(DB_UNOPENABLE_KEPT_MESSAGE);
  } else if (failure.isDbOpenFailed || failure.isDbOpenTimeout) {
    // Remembers one account, not a list. A failing twice in a row ends on the sign-in screen the
    // second time; with a failure of B in between, A is led to recovery once more.
    recoveredAccount = account.accountKey;
    log.warn('performInitialSync: DB unopenable after forced rebuild — routing to security recovery');
    // isAuthenticated is not touched: the recovery takes place within the running session.
    store.setState({
      ...NO_SYNC_PROGRESS,
      needsInitialSync: false,
      needsSecurityRecovery: true,
      error: null,
    });
  } else if (error instanceof InitialSyncAuthError && (await mayClearLeftovers())) {
    // Reached only while clearing is still permitted; afterwards the same error falls through to
    // the branches below. The message goes in as the text to show when the clearing itself fails.
    toSignIn(await clearLeftoversOnce(message));
  } else if (failure.needsAccountSetup) {
    reportMissingKey(failure);
    showAccount(store.getState().userEmail, ROUTE_TO_SECURITY_SETUP_KEEPING_SESSION);
  } else {
    reportInitialSyncFailure(error, failure);
    // Here the device was full while the database was being built; a refused reopen was already
    // handled by explainKeptDatabase(). Both offer the same retry.
    if (isStorageFullError(error)) holdDeviceFullRetry(() => retryWithMoreRoom(store, account));
    toSignIn(message);
  }
}

// --- Waiting ------------------------------------------------------------------------------------

/** The Loading route tries again by itself. */
function waitForConnection(store: AuthStore, error: unknown): boolean {
  // needsInitialSync stays true, which keeps the user on the Loading route, and the delay in the
  // store tells that route when to try again.
  const wait = (syncProgressMessage: string, initialSyncRetryDelayMs: number) =>
    store.setState({
      needsInitialSync: true,
      initialSyncWaitingForConnection: true,
      initialSyncRetryDelayMs,
      syncProgressMessage,
      syncProgressFraction: undefined,
      error: null,
    });
  if (error instanceof InitialSyncOfflineError) {
    log.info('performInitialSync: offline — waiting for an internet connection');
    // Starts from the base delay each time, which also ends any earlier doubling.
    wait('Waiting for an internet connection…', INITIAL_SYNC_RETRY_BASE_MS);
    return true;
  }
  if (error instanceof Auth0TransientError) {
    log.note('performInitialSync: token refresh temporarily unavailable — waiting to retry');
    // The store holds the last delay, already spread, so the doubling goes on from the wait that
    // was really used.
    wait('Reconnecting to the server…', nextRetryDelayMs(store.getState().initialSyncRetryDelayMs));
    return true;
  }
  return false;
}

/** Doubles towards a cap, and spreads the devices that lost the server together. */
function nextRetryDelayMs(current: number): number {
  // A delay that is missing, not finite or below the base counts as the base, so the doubling
  // can't get stuck at zero.
  const base = Number.isFinite(current)
    ? Math.max(current, INITIAL_SYNC_RETRY_BASE_MS)
    : INITIAL_SYNC_RETRY_BASE_MS;
  // Math.random() lies in [0, 1), so the factor runs from 0.75 up to just under 1.25.
  const spread = 1 - RETRY_SPREAD + Math.random() * 2 * RETRY_SPREAD;
  // Capped first and spread afterwards, so devices that have reached the cap still come back at
  // different times, between 22.5 and 37.5 seconds. From 3000 the next delay lies between 4500 and
  // 7500.
  return Math.round(Math.min(base * 2, RETRY_CAP_MS) * spread);
}

// --- Kept databases and full devices --------------------------------------------------------------

/** The message when the database stays as it is; null when that isn't so. */
function explainKeptDatabase(store: AuthStore, account: OpenAccountAtCall, error: unknown): string | null {
  const kept = keptDatabaseOutcome(error);
  const code = openFailureOf(error);
  // Three things count as kept: an outcome that says so, storage that refused the reopen, and a
  // reopen that timed out. Anything else is left to the caller's other branches.
  if (!kept && code !== DATABASE_STORAGE && code !== DATABASE_TIMEOUT) return null;
  const reason =
    kept?.log ??
    (code === DATABASE_STORAGE ? 'device storage refused the reopen' : 'the reopen timed out twice');
  log.note(`performInitialSync: ${reason} — kept, no key repair`);
  // The outcome's own message wins over the general ones, even if the error also carries a storage
  // code; no retry is registered then.
  if (kept) return kept.message;
  // What remains is the timeout. More room wouldn't help there, so it gets no device-full retry.
  if (code !== DATABASE_STORAGE) return DB_UNOPENABLE_KEPT_MESSAGE;
  holdDeviceFullRetry(() => retryWithMoreRoom(store, account));
  return DEVICE_FULL_MESSAGE;
}

/** For the notice's "Try again": the Loading route then starts over, behind the lock where there is one. */
async function retryWithMoreRoom(store: AuthStore, account: OpenAccountAtCall): Promise<void> {
  // The notice can stay up for a long time. By then another account may be open or this one
  // removed, and the retry must not bring it back.
  if (!account.isStillOpen()) {
    log.note('device-full retry: the account changed or was removed since the stop — not re-entering it');
    return;
  }
  const state = store.getState();
  let { isPinEnabled, isBiometricEnabled } = state;
  try {
    // The device is asked only where the store says no; a gate that the store already knows is
    // taken as it stands, without a read.
    isPinEnabled ||= await isPinGateEnabled();
    isBiometricEnabled ||= await readBiometricPreference();
  } catch (error) {
    log.warn('device-full retry: the device gate could not be read — assuming a PIN', error);
    // An unreadable gate must not open the account, so the lock is shown as if there were a PIN.
    isPinEnabled = true;
  }
  // The lock goes into the same patch as needsInitialSync, so the account is never shown unlocked
  // in between. With biometrics alone isPinEnabled stays false and isLocked is still set.
  showAccount(state.userEmail, {
    needsInitialSync: true,
    error: null,
    ...((isPinEnabled || isBiometricEnabled) && { isLocked: true, lockReason: null, isPinEnabled }),
  });
}

// --- Sign-in needed -------------------------------------------------------------------------------

async function askForSignIn(store: AuthStore, error: Auth0ReauthRequiredError): Promise<void> {
  log.warn('performInitialSync: stored credential unusable — routing to sign-in with data intact', error);
  // Read before requireReauthentication(), so that the message below doesn't depend on what that
  // call leaves in the store.
  const { userEmail } = store.getState();
  store.setState({ ...NO_SYNC_PROGRESS, needsInitialSync: false });
  store.getState().requireReauthentication({ noLocalData: true });
  if (!(error instanceof SlotIdentityMismatchError)) return;
  // The first value that isn't empty counts: the identity named by the error, then the email from
  // the store, then the one in secure storage, which is read only if both others are missing.
  const target = error.targetIdentity || userEmail || (await secureStorage.get(USER_EMAIL));
  // Set last, so that it stands in place of any message from requireReauthentication().
  store.setState({ error: slotHeldByAnotherMessage(error.slotIdentity, target) });
}

function messageFor(error: unknown, failure: InitialSyncFailure): string {
  // Says outright that the sign-in isn't at fault: the server refused a fresh token, so signing in
  // again would change nothing. Other errors keep the classified message, apart from a rejected
  // refresh.
  if (error instanceof InitialSyncAuthError) {
    return 'We couldn’t reach your data — this looks like a server configuration issue, not your sign-in. Please try again, or contact support if it continues.';
  }
  if (error instanceof Auth0RefreshRejectedError) return 'Your session has expired. Please sign in again.';
  return failure.message;
}
