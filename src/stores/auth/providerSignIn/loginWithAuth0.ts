// The sign-in that the user starts: opens the identity provider, decides whose device this is, and presents the person's
// environments. Never rejects. The provider's window is open outside the account lifecycle; all that follows is one step.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { lockReasonMessage } from '../../../ground/platform/deviceLockService';
import { isKeystoreUnreachableError } from '../../../ground/storage/keystoreErrors';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { accountParts } from '../../../services/accounts/accountParts';
import {
  KEYSTORE_UNREACHABLE_MESSAGE,
  UNVERIFIABLE_IDENTITY_MESSAGE,
  WIPED_DURING_SIGN_IN_MESSAGE,
} from '../../../services/accounts/opening/accountMessages';
import { leaveToSignIn } from '../../../services/accounts/opening/showAccount';
import { currentWipeGeneration } from '../../../services/accounts/records/accountMarks';
import { supportSessionParties } from '../../../services/accounts/records/supportSession';
import { accessTo } from '../../../services/accounts/records/whoIsHere';
import { clearSlot } from '../../../services/accounts/selection/credentialSlot';
import { deviceGateWipeSettled } from '../../../services/accounts/signIn/deviceGate';
import {
  deviceHasAnyRecordedName,
  soleDeviceIdentity,
} from '../../../services/accounts/signIn/deviceIdentities';
import { isUserCancelled } from '../../../services/accounts/signIn/signInFailures';
import {
  isNoVerifiedEmailError,
  reportNoVerifiedEmail,
  VerifyEmailError,
  verifyEmailMessage,
  verifyEmailTargetOf,
} from '../../../services/accounts/signIn/verifyEmail';
import { resetWrongPinCount } from '../../../services/accounts/signIn/wrongPins';
import { trackSignInAfterDeadSession } from '../../../services/auth/identity/deadSessionSignIn';
import { identityEmailOf } from '../../../services/auth/identity/identityEmailOf';
import { Auth0TransientError } from '../../../services/auth/identity/identityErrors';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { jwtIsReadable } from '../../../services/auth/identity/tokenClaims';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import type { AuthStore, ProviderSignInOptions } from '../AuthState';
import { admitSigner } from './admitSigner';
import { discoverAndPresentEnvs } from './discoverAndPresentEnvs';
import { endSignIn, type ProviderSignIn } from './ProviderSignIn';
import { resetForgottenPin } from './resetForgottenPin';

const { AUTH_TOKEN, USER_EMAIL } = STORAGE_KEYS;
/**
 * Ten minutes. An attempt whose window never reports back stops blocking new ones after that.
 */
const ATTEMPT_LIMIT_MS = 600_000;

interface Attempt {
  promise: Promise<boolean>;
  signUp: boolean;
  startedAt: number;
}

const log = logger.child('AuthStore');
/**
 * Shared by all callers: at most one attempt is joined at a time.
 */
let running: Attempt | null = null;

export function loginWithAuth0(store: AuthStore, options: ProviderSignInOptions = {}): Promise<boolean> {
  const signUp = options.signUp === true;
  // A second call within the limit opens no second window. If it wants the same thing, it gets the
  // promise of the first; a sign-up during a sign-in, or the reverse, gets false at once. At
  // 599,999 ms the attempt is still joined, at 600,000 ms a new one starts.
  if (running && Date.now() - running.startedAt < ATTEMPT_LIMIT_MS) {
    return running.signUp === signUp ? running.promise : Promise.resolve(false);
  }
  const attempt: Attempt = { promise: signIn(store, options), signUp, startedAt: Date.now() };
  running = attempt;
  void attempt.promise.finally(() => {
    // An attempt that outlived the limit may settle after its successor has started; the
    // comparison keeps it from clearing the newer one.
    if (running === attempt) running = null;
  });
  return attempt.promise;
}

async function signIn(store: AuthStore, { signUp = false }: ProviderSignInOptions): Promise<boolean> {
  // Taken before any waiting, so that wipes during the whole attempt count when the accounts are
  // added.
  const askedAt = currentWipeGeneration();
  const wasAuthenticated = store.getState().isAuthenticated;
  // Waits for account work that is under way and then looks whether it signed somebody in.
  // Somebody who was authenticated from the start may go on, for instance to add accounts.
  const hasSignedInMeanwhile = await withAccountLifecycle(
    async () => !wasAuthenticated && store.getState().isAuthenticated,
  );
  if (hasSignedInMeanwhile) {
    log.note('loginWithAuth0: signed in while this attempt waited — not prompting');
    return false;
  }
  // Read before the next step clears it, to be offered again as the login hint.
  const unverifiedEmail = store.getState().verifyEmailFor?.email;
  store.setState({ isLoading: true, authenticating: true, error: null, verifyEmailFor: null });
  // Starts as askedAt so the catch has a value even if waiting for the wipe fails. It is taken
  // anew just before the window opens, so a wipe that finished by then doesn't count as one that
  // overtook the sign-in.
  let openedAt = askedAt;
  try {
    await deviceGateWipeSettled();
    // No hint for a sign-up or a forgotten PIN, where the person must be free to name themselves.
    // Otherwise the address still to be verified goes before the one known from the device.
    const loginHint =
      signUp || store.getState().requiresForgotPinReset
        ? undefined
        : (unverifiedEmail ?? (await readSoleIdentity()));
    openedAt = currentWipeGeneration();
    const credentials = await auth0Service.login({ loginHint, signUp });
    // The lifecycle is entered only after the window has closed, so other account work isn't held
    // up while the person types.
    return await withAccountLifecycle(() => commit({ store, credentials, signUp }, { askedAt, openedAt }));
  } catch (error) {
    // A transient failure after the wipe generation has moved on is put down to the wipe, and the
    // message says so instead of asking for another try.
    const isOvertaken = error instanceof Auth0TransientError && currentWipeGeneration() > openedAt;
    if (isOvertaken) endSignIn(store, { error: WIPED_DURING_SIGN_IN_MESSAGE });
    else showFailure(store, error, signUp);
    return false;
  }
}

async function commit(
  signIn: ProviderSignIn,
  { askedAt, openedAt }: { askedAt: number; openedAt: number },
): Promise<boolean> {
  const { store, credentials, signUp } = signIn;
  const { accessToken } = credentials;
  // Compared inside the lifecycle. With openedAt at 3 and the generation now at 4, a wipe came in
  // between: the fresh credentials are dropped, and nothing of the sign-in is stored.
  if (currentWipeGeneration() > openedAt) {
    log.note('loginWithAuth0: a remote wipe ran while the sheet was open — not committing this sign-in');
    await clearSlot('a remote wipe');
    endSignIn(store, { error: WIPED_DURING_SIGN_IN_MESSAGE });
    return false;
  }
  // The order matters: the identity is judged before another person's support session is ended,
  // and that session is gone before anybody is admitted.
  if (!(await isIdentityUsable(signIn))) return false;
  await endOthersSupportSession(signIn);

  const admission = store.getState().requiresForgotPinReset
    ? await resetForgottenPin(signIn)
    : await admitSigner(signIn);
  if (!admission) return false;
  // Remembered and cleared for the attempt; the finally block puts it back when no environments
  // were presented.
  const { isSignInOwed } = store.getState();
  store.setState({ isSignInOwed: false });
  // Has to be read before the new e-mail overwrites it. It serves the collision check and is put
  // back when the sign-in leads nowhere. After a switch it is null, as the earlier person has left
  // the device.
  const priorUserEmail = admission.prefetchedEnvs ? null : await secureStorage.get(USER_EMAIL);
  let isPresented = false;
  let isUnverified = false;
  try {
    await secureStorage.set(AUTH_TOKEN, accessToken);
    if (credentials.email) await secureStorage.set(USER_EMAIL, credentials.email);
    // lifecycleHeld is true because commit already runs inside the account lifecycle.
    isPresented = await discoverAndPresentEnvs(store, accessToken, credentials, {
      lifecycleHeld: true,
      askedAt,
      justSignedUp: signUp,
      priorUserEmail,
      ...(admission.prefetchedEnvs && { prefetchedEnvs: admission.prefetchedEnvs }),
    });
    // There are two ways to learn of an unverified address: a refusal leaves it in the store,
    // while a failed discovery throws VerifyEmailError, caught below.
    isUnverified = Boolean(store.getState().verifyEmailFor);
  } catch (error) {
    isUnverified = error instanceof VerifyEmailError;
    throw error;
  } finally {
    // Runs for a refusal as well as for an error, which then goes on to signIn. The stored name is
    // put back in both cases.
    if (!isPresented) {
      store.setState({ isSignInOwed });
      await restoreStoredEmail(priorUserEmail);
      const signer = normalizeEmail(identityEmailOf(accessToken, credentials));
      // With A stored and B signing in without an environment, this is true and B's session is
      // ended. If A signs in again, or nobody was stored, the session stays.
      const isOther = priorUserEmail && normalizeEmail(priorUserEmail) !== signer;
      // Whoever has to verify their address asks for the message with their own session.
      if (isOther && !isUnverified) await endSession();
      await admission.undo?.('the sign-in reached no environment');
    }
  }
  if (!isPresented) return false;
  // The window locked meanwhile: the accounts, and the choice of a lock, are for whoever has signed in.
  if (accessTo(identityEmailOf(accessToken, credentials)) !== 'open') {
    // The accounts are already stored by now; only access is withheld, and the caller gets false.
    leaveToSignIn({ error: lockReasonMessage(store.getState().lockReason) });
    return false;
  }
  // Reached only by a sign-in that got all the way, so a failed attempt can't be used to reset the
  // count of wrong PINs.
  await resetWrongPinCount();
  store.setState({ pinLoginAttempts: 0 });
  trackSignInAfterDeadSession(credentials.email);
  return true;
}

/** The customer's data leave the device before it is anybody else's. */
async function endOthersSupportSession({ credentials }: ProviderSignIn): Promise<void> {
  // Without a support session there is no engineer, and nothing is ended. An engineer who signs in
  // again keeps the session.
  const engineer = normalizeEmail(supportSessionParties()?.engineerEmail);
  if (!engineer || engineer === normalizeEmail(identityEmailOf(credentials.accessToken, credentials))) return;
  await accountParts.endSupportSession({ isReplaced: true });
}

/** Somebody without a name must not get at a device that holds somebody's data. */
async function isIdentityUsable({ store, credentials }: ProviderSignIn): Promise<boolean> {
  if (identityEmailOf(credentials.accessToken, credentials)) return true;
  // A nameless sign-in passes only when neither the store nor the device's records hold a name.
  if (!store.getState().userEmail && !(await deviceHasAnyRecordedName())) return true;
  // A readable id token that names nobody settles the matter, so the credentials go. An unreadable
  // one proves nothing about the person, so only this attempt is refused and the session is kept.
  if (jwtIsReadable(credentials.idToken)) {
    log.warn(
      'loginWithAuth0: token names no identity and this device already holds a named account — rejecting to protect PHI',
    );
    await clearSlot('an unverifiable identity');
  } else {
    log.warn('loginWithAuth0: no id token to judge — refusing this attempt but KEEPING the session');
  }
  endSignIn(store, { error: UNVERIFIABLE_IDENTITY_MESSAGE });
  return false;
}

async function readSoleIdentity(): Promise<string | undefined> {
  try {
    // The hint is a convenience: if it can't be read, the provider opens without one.
    return await soleDeviceIdentity();
  } catch (error) {
    log.warn('loginWithAuth0: could not read the device identity for login_hint', error);
    return undefined;
  }
}

/** The account of whoever was here before opens again with the PIN, and could send nothing with a colleague's session. */
async function endSession(): Promise<void> {
  // Both places are emptied, the slot and the stored bearer, or the PIN login could still find the
  // colleague's token in AUTH_TOKEN.
  await clearSlot('a sign-in that reached no environment');
  await secureStorage.remove(AUTH_TOKEN).catch((error: unknown) => {
    log.warn('loginWithAuth0: could not clear the stored bearer', error);
  });
}

async function restoreStoredEmail(email: string | null): Promise<void> {
  try {
    // Null means that nobody was stored before, so the name written during the attempt is removed.
    if (email) await secureStorage.set(USER_EMAIL, email);
    else await secureStorage.remove(USER_EMAIL);
  } catch (error) {
    // Only logged, because this runs in a finally block: throwing here would replace the real
    // error and skip the rest of the undoing.
    log.warn('loginWithAuth0: could not put the stored e-mail back', error);
  }
}

function showFailure(store: AuthStore, error: unknown, signUp: boolean): void {
  // Closing the window is a decision, not a failure, so no message is shown.
  if (isUserCancelled(error)) {
    endSignIn(store, { error: null });
    return;
  }
  const verifyEmailFor = verifyEmailTargetOf(error, null, signUp);
  // The most specific cause wins: an address to verify, then the keystore, then the text of the
  // error itself. A transient error's own text is withheld in favour of the general sentence.
  const message = verifyEmailFor
    ? verifyEmailMessage(verifyEmailFor)
    : isKeystoreUnreachableError(error)
      ? KEYSTORE_UNREACHABLE_MESSAGE
      : errorMessage(
          error instanceof Auth0TransientError ? null : error,
          'Sign-in failed. Please try again.',
        );
  // Causes that lie with the person's address are logged as notes; only the rest are warnings.
  if (verifyEmailFor) {
    log.note('loginWithAuth0 failed:', 'email address not verified yet');
  } else if (isNoVerifiedEmailError(error)) {
    log.note('loginWithAuth0 failed:', message);
    reportNoVerifiedEmail(error, 'loginWithAuth0', null);
  } else {
    log.warn('loginWithAuth0 failed:', message);
  }
  endSignIn(store, { error: message, verifyEmailFor });
}
