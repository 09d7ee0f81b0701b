// Starts a support session: the engineer's sign-in takes the device's one credential slot, the platform opens a session for
// the customer, and the customer's environments are found. An attempt that fails leaves the device signed in as before.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import {
  getAccountKey,
  getEnvironmentName,
  isAccountKeyResolved,
} from '../../../ground/environment/environments';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  endSupportSession,
  startSupportSession,
  supportStartErrorMessage,
} from '../../../services/accounts/records/supportAccess';
import { isHere } from '../../../services/accounts/records/whoIsHere';
import {
  activateSupportIdentity,
  SupportIdentityUnavailable,
} from '../../../services/accounts/support/supportSlotHandover';
import { envDiscoveryService } from '../../../services/auth/discovery/envDiscoveryService';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import {
  supportAccessLog as log,
  restoreSlotAfterFailedSupportStart,
} from '../../shell/support/supportAccessStart';

const SETTLE_TIMEOUT_MS = 10_000;

/** Gives what the engineer should read; null when the customer's environments are listed. */
export async function startSupportSessionFor(targetEmail: string): Promise<string | null> {
  const { eligibleIdentity } = useSupportSessionStore.getState();
  if (!eligibleIdentity) {
    return 'Support access is not available for the accounts signed in on this device.';
  }
  // Checked before the credential slot is touched: with nobody authenticated, the engineer has to
  // be recognized as present or sign in first.
  if (!useAuthStore.getState().isAuthenticated && !isHere(eligibleIdentity)) {
    return signInFirstMessage(eligibleIdentity);
  }
  try {
    // Gives a running sync up to ten seconds to finish before the sign-in on the device changes
    // hands.
    await syncService.waitForSyncSettled(SETTLE_TIMEOUT_MS);
    return await openSession(eligibleIdentity, targetEmail);
  } catch (error) {
    // The engineer's sign-in could not be obtained, so the reply names who has to sign in. This
    // path returns before the session cleanup below.
    if (error instanceof SupportIdentityUnavailable) {
      return signInFirstMessage(error.identity);
    }
    log.warn('support session start failed', error);
    // The order matters: ending the session needs the id from the store, and `forgetSession`
    // clears it.
    await endOrphanedSession();
    await forgetSession();
    return supportStartErrorMessage(error);
  }
}

const signInFirstMessage = (identity: string) =>
  `Sign in as ${identity} on this device to start a support session.`;

/**
 * Takes the engineer's sign-in, notes what was there before, opens the session and looks for
 * environments. Errors pass to the caller, which cleans up from what the store holds by then.
 */
async function openSession(engineerEmail: string, targetEmail: string): Promise<string | null> {
  const store = useSupportSessionStore.getState();
  const { jwt, priorIdentity, priorAccountKey } = await activateSupportIdentity(
    engineerEmail,
    store.eligibleAccountKey,
  );
  // Recorded before anything else can fail: it is what the slot goes back to.
  store.setPriorSlot(priorIdentity, priorAccountKey);
  // The key is read only once it is resolved; until then null is stored. Name and email are kept
  // beside it, before the session changes which account is open.
  store.setPriorAccount(
    isAccountKeyResolved() ? getAccountKey() : null,
    getEnvironmentName(),
    await secureStorage.get(STORAGE_KEYS.USER_EMAIL),
  );
  errorReporter.setSupportSession({ targetEmail, engineerEmail });

  const session = await startSupportSession(jwt, targetEmail);
  // Stored before discovery starts, so that a discovery that fails leaves an id by which the
  // session can be ended. The email is the one the server returned, not the one typed.
  store.start({ sessionId: session.sessionId, targetEmail: session.targetEmail, engineerEmail });
  const envs = await envDiscoveryService.discoverStreaming(jwt, undefined, { ofCustomer: true });
  log.info(`support discovery returned ${envs.length} environment(s)`);
  if (envs.length > 0) {
    store.setTargetEnvs(envs);
    return null;
  }
  // A session without environments is of no use, so it is ended at once with the token still at
  // hand. A failure here is swallowed, so the slot is given back in any case.
  await endQuietly(
    jwt,
    session.sessionId,
    'ending the empty support session failed (it dies at its cut-off)',
  );
  await forgetSession();
  return `No environments found for ${session.targetEmail}. Check the address — it must be an active contact in the customer's environment.`;
}

/**
 * Runs after a failed start. The token of `openSession` is out of reach here, so it is read from
 * storage. If no session was opened, or no token is stored, there is nothing to end.
 */
async function endOrphanedSession(): Promise<void> {
  const { sessionId } = useSupportSessionStore.getState();
  const bearer = sessionId && (await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN));
  if (!bearer) return;
  await endQuietly(bearer, sessionId, 'ending the orphaned support session failed (it dies at its cut-off)');
}

/** Clearing the store forgets who held the slot, so that is read first. */
async function forgetSession(): Promise<void> {
  const { priorSlotIdentity, priorSlotAccountKey, clear } = useSupportSessionStore.getState();
  clear();
  await restoreSlotAfterFailedSupportStart(priorSlotIdentity, priorSlotAccountKey);
}

/**
 * Logs a failure instead of throwing, so the steps that follow it, which clear the store and
 * restore the slot, still run.
 */
async function endQuietly(bearer: string, sessionId: string, failure: string): Promise<void> {
  try {
    await endSupportSession(bearer, sessionId);
  } catch (error) {
    log.warn(failure, error);
  }
}
