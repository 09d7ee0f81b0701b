// Signs the user back in with the device's biometry: the prompt releases the account's credential, and the server gives
// its key. Without a network the account opens with what the device remembers. Never rejects.
import type { Span } from '@sentry/browser';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { getDbOpenTimeoutStreak } from '../../database/base/dbOpenTimeoutStreak';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { getAccountKey } from '../../ground/environment/environments';
import { errorMessage, errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { openAppSettings } from '../../ground/platform/openExternalUrl';
import { flowTracker } from '../../ground/reporting/flowTracker';
import { runInTransaction } from '../../ground/reporting/tracing';
import { secureStorage } from '../../ground/storage/secureStorage';
import { measureSecureStorageUsage } from '../../ground/storage/secureStorageUsage';
import { withAccountLifecycle } from '../../services/accounts/accountLifecycle';
import { settleOwedWipeLocked } from '../../services/accounts/deviceJobs/settleOwedWipe';
import { DB_OPEN_TIMEOUT_USE_PASSWORD_MESSAGE } from '../../services/accounts/opening/accountMessages';
import { syncBiometricPinCredential } from '../../services/accounts/opening/biometricCredentialSync';
import {
  finalizeLoginSuccess,
  type LoginSuccess,
} from '../../services/accounts/opening/finalizeLoginSuccess';
import { tryOpenDb } from '../../services/accounts/opening/tryOpenDb';
import { beginProof, type Proof } from '../../services/accounts/records/whoIsHere';
import { isPinGateEnabled } from '../../services/accounts/signIn/deviceGate';
import { type OpenAccountAtCall, openAccountAtCall } from '../../services/accounts/signIn/openAccountAtCall';
import { storeServerKey } from '../../services/accounts/signIn/storeServerKey';
import { authService } from '../../services/auth/authService';
import { noteDeadSessionSignInSource } from '../../services/auth/identity/deadSessionSignIn';
import { SlotIdentityMismatchError } from '../../services/auth/identity/identityErrors';
import {
  ownerEmailOutsideSupport,
  sessionRenewalMessage,
  slotHeldByAnotherMessage,
} from '../../services/auth/identity/slotMessages';
import { DatabaseKeyNotProvisionedError } from '../../services/auth/keys/fetchServerDatabaseKey';
import { showBiometryDeniedAlert } from '../../services/auth/unlock/biometryTexts';
import { initialSyncService } from '../../services/sync/initial/initialSyncService';
import type { AuthState, AuthStore } from './AuthState';
import { readOwnerEmail } from './readOwnerEmail';
import { restoreUserId } from './restoreUserId';

const { USER_EMAIL, USER_ID } = STORAGE_KEYS;

const NO_CACHED_IDENTITY = 'Sign in failed. Please check your internet connection and try again.';

interface Unlocked {
  userId: string;
  userEmail: string;
  /** The server's; absent when it wasn't asked or has none. */
  databaseKey?: string;
  /** From what the device remembers: the server wasn't asked. */
  isCached: boolean;
}

/** Ends the attempt; the outcome goes to the trace. */
type Stop = (outcome: string, patch: Partial<AuthState>) => null;

const log = logger.child('AuthStore');

export function loginWithBiometric(store: AuthStore): Promise<void> {
  // The account and the proof are taken at the call, before the lifecycle may make the sign-in
  // wait, so they belong to the moment the person asked.
  const account = openAccountAtCall();
  const proof = beginProof();
  const usage = measureSecureStorageUsage();
  return runInTransaction(
    {
      name: 'auth.login.biometric',
      op: 'auth.login',
      kind: 'critical',
      endAttributes: () => ({ ...usage.end() }),
    },
    (span) => {
      // Set in advance, so that an attempt that ends without naming its outcome shows up in the
      // trace as an error. Both stop and finish overwrite it.
      span.setAttribute('login.outcome', 'error');
      return withAccountLifecycle(() => signIn(store, account, proof, span));
    },
  );
}

/**
 * Settles an owed wipe, asks for the biometry, opens the database, stores the server's key and
 * finishes. Each way out goes through stop or finish, which is what gives the trace its outcome.
 */
async function signIn(store: AuthStore, account: OpenAccountAtCall, proof: Proof, span: Span): Promise<void> {
  // Gives null so that unlock can return the call directly, and signIn then sees that the attempt
  // is over. The patch is spread after isLoading, so the loading state is cleared unless a patch
  // says otherwise.
  const stop: Stop = (outcome, patch) => {
    flowTracker.end('login');
    store.setState({ isLoading: false, ...patch });
    span.setAttribute('login.outcome', outcome);
    return null;
  };
  store.setState({ isLoading: true, error: null });
  flowTracker.start('login');

  // Stands before the main try because finish needs the check it gives. A refusal ends the attempt
  // before the person is shown a prompt.
  let assertNotWipedSince: () => void;
  try {
    assertNotWipedSince = await settleOwedWipeLocked(account.accountKey, account.wipeGeneration);
  } catch (error) {
    stop('owed_wipe_refused', { error: errorMessage(error, 'Sign in failed. Please try again.') });
    return;
  }

  // The outcome is written only after finalizeLoginSuccess has resolved; when that rejects, the
  // catch at the end records an error instead. needsPinEntry comes last, so a PIN screen left by a
  // cancelled prompt closes whatever the caller passed.
  const finish = async (outcome: string, success: Omit<LoginSuccess, 'method' | 'assertNotWipedSince'>) => {
    proof.speakFor(success.userEmail);
    await finalizeLoginSuccess(store.setState, {
      ...success,
      method: 'biometric',
      assertNotWipedSince,
      extraState: { ...success.extraState, needsPinEntry: false },
    });
    span.setAttribute('login.outcome', outcome);
  };
  try {
    const completed = await initialSyncService.hasCompletedInitialSync();
    // Checked before the prompt, so nobody gives a finger for an attempt that is then refused.
    // Before a completed first sync the streak is ignored.
    if (completed && getDbOpenTimeoutStreak() > 0) {
      log.note('loginWithBiometric: refused after a database open timeout — password sign-in instead');
      stop('open_timeouts_password_required', { error: DB_OPEN_TIMEOUT_USE_PASSWORD_MESSAGE });
      return;
    }
    // A missing server key is no failure: the person is signed in without a database and sent to
    // choose a lock. The null that follows means the attempt has been dealt with, just as it does
    // after stop.
    const unlocked = await unlock(span, stop).catch(async (error: unknown) => {
      if (!(error instanceof DatabaseKeyNotProvisionedError)) throw error;
      log.info(
        'loginWithBiometric: account has no database key on the server yet (404) — routing to security setup',
      );
      await finish('no_key', {
        userId: await restoreUserId(store, account.accountKey),
        userEmail: store.getState().userEmail || (await secureStorage.get(USER_EMAIL)) || '',
        dbReady: false,
        trackEvent: 'biometric_success',
        extraState: { needsSecuritySetup: true, isPinEnabled: false, requiresForgotPinReset: false },
      });
      return null;
    });
    if (!unlocked) return;

    const { userId, userEmail, databaseKey, isCached } = unlocked;
    // Without a completed first sync nothing is opened and dbReady stays false; an online sign-in
    // then goes on to build the database.
    const dbReady =
      completed &&
      (await tryOpenDb('loginWithBiometric', {
        invalidateSync: true,
        onOpenPhase: (loadingMessage) => store.setState({ loadingMessage }),
      }));
    // A cached sign-in brings no server key and skips this. The credential behind the prompt is
    // renewed only when storeServerKey gave true, so that the prompt does not release a key the
    // device has not taken over.
    if (databaseKey && (await storeServerKey(account.accountKey, databaseKey, dbReady))) {
      const { accountKey, wipeGeneration } = account;
      const site = 'loginWithBiometric';
      await syncBiometricPinCredential(userEmail, true, site, databaseKey, accountKey, wipeGeneration);
    }
    // Offline, a closed database leaves nothing to show and no way to fetch it. Online, the same
    // dbReady of false is allowed to continue.
    if (isCached && !dbReady) {
      stopWithoutData(stop, completed);
      return;
    }
    const hasPinGate = await isPinGateEnabled();
    // Read before finish clears it. With a reset owed and a PIN gate present, isPinEnabled becomes
    // false and needsSecuritySetup true, so the forgotten PIN is not asked for again. Without a
    // reset, isPinEnabled follows the gate and needsSecuritySetup is not set here.
    const { requiresForgotPinReset } = store.getState();
    await finish(isCached ? 'signed_in_cached' : 'signed_in', {
      userId,
      userEmail,
      dbReady,
      sessionState: isCached ? 'cached' : 'renewed',
      trackEvent: 'biometric_success',
      divertToEnvManagerIfNoneChosen: true,
      extraState: {
        isPinEnabled: !requiresForgotPinReset && hasPinGate,
        requiresForgotPinReset: false,
        ...(requiresForgotPinReset && { needsSecuritySetup: true }),
      },
    });
  } catch (error) {
    // Failures of opening, storing and finishing land here too, not just those of the prompt, and
    // become a message instead of a rejection.
    log.error('loginWithBiometric failed', error);
    trackFailure(error instanceof Error ? error.name : 'unknown');
    stop('error', {
      error: errorMessage(error, 'Biometric login failed. Please sign in with your credentials.'),
    });
  }
}

/** Null when the attempt ended here. */
async function unlock(span: Span, stop: Stop): Promise<Unlocked | null> {
  try {
    const { userId, userEmail, databaseKey } = await authService.loginWithBiometric(span);
    return { userId, userEmail, databaseKey, isCached: false };
  } catch (error) {
    // Passed on to the catch in signIn. Left to the switch, it would fall into the default case
    // and be taken for a missing network.
    if (error instanceof DatabaseKeyNotProvisionedError) throw error;
    if (error instanceof SlotIdentityMismatchError) {
      trackRefusal('slot_identity_mismatch');
      return stop('slot_mismatch', {
        error: slotHeldByAnotherMessage(error.slotIdentity, error.targetIdentity),
        hasAttemptedBiometricAutoLogin: true,
      });
    }
    // The cases are told apart by the error's text. Changing one of these strings where it is
    // thrown would send that case to the cached identity.
    switch (errorText(error)) {
      case 'BIOMETRIC_CANCELLED':
        trackRefusal('cancelled');
        // A cancelled prompt shows no error and offers the PIN where there is one. If the gate
        // cannot be read, false leaves the person at the sign-in instead of a PIN screen that may
        // have nothing behind it.
        return stop('cancelled', {
          needsPinEntry: await isPinGateEnabled().catch(() => false),
          error: null,
        });
      case 'BIOMETRIC_NOT_PERMITTED':
        trackRefusal('not_permitted');
        showBiometryDeniedAlert({
          openSettings: () => void openAppSettings(),
          onUsePassword: () => undefined,
        });
        return stop('not_permitted', { error: null });
      case 'BIOMETRIC_NO_SESSION': {
        trackRefusal('no_session');
        const owner = ownerEmailOutsideSupport(await secureStorage.get(USER_EMAIL));
        noteDeadSessionSignInSource('biometric', owner);
        return stop('no_session', { error: sessionRenewalMessage(owner) });
      }
      default:
        // Whatever is not named above is treated like a missing network, unexpected errors
        // included; the trace keeps what it really was.
        return takeCachedIdentity(error, span, stop);
    }
  }
}

/**
 * Needs both a remembered id and an address. Either one missing ends the attempt, because the
 * login could not say whose account it opens.
 */
async function takeCachedIdentity(error: unknown, span: Span, stop: Stop): Promise<Unlocked | null> {
  // The trace gets offline_fast for this text, the name for another Error, such as TypeError, and
  // the plain type, such as string, for a thrown value that is no Error.
  const isOffline = errorText(error) === 'BIOMETRIC_OFFLINE_FAST';
  span.setAttribute(
    'login.fallback_error',
    isOffline ? 'offline_fast' : error instanceof Error ? error.name : typeof error,
  );
  const [userId, userEmail] = await Promise.all([
    secureStorage.get(USER_ID),
    readOwnerEmail(getAccountKey()),
  ]);
  if (!userId || !userEmail) {
    trackFailure('offline_no_cached_credentials');
    return stop('cached_no_credentials', { error: NO_CACHED_IDENTITY });
  }
  log.info('loginWithBiometric: network unavailable — using cached credentials for', userEmail);
  return { userId, userEmail, isCached: true };
}

/**
 * A completed first sync means there is a database that did not open with the key on the device,
 * so one online sign-in is asked for. Otherwise there is no finished local data to open at all.
 */
function stopWithoutData(stop: Stop, completed: boolean): void {
  if (completed) {
    stop('cached_key_mismatch', {
      error:
        'Please sign in online once to complete a security upgrade. Biometric sign-in will then work offline.',
    });
  } else {
    stop('cached_no_data', {
      error: 'No internet connection and no local data found. Please connect to the internet and sign in.',
    });
  }
}

/**
 * Refusals that unlock recognises count as biometric_failure; a missing cached identity and
 * unexpected errors count as login_failure, so the two can be measured apart.
 */
const trackRefusal = (reason: string) => analyticsService.track('biometric_failure', { reason });

const trackFailure = (reason: string) =>
  analyticsService.track('login_failure', { method: 'biometric', reason });
