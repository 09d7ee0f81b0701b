// "Add account": somebody signs in aside, without touching the credential slot, and the environments of that person join the
// device. An account that could be taken for one that is already here is refused.
import { ACCOUNT_KEY_SEP, accountKeyFor, isUsableEnvironment } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { removeAccountCredentials, stashAccountCredentials } from '../../auth/credentials/accountCredentials';
import { resumeCredentialStashSync } from '../../auth/credentials/credentialStashSync';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { envDiscoveryService } from '../../auth/discovery/envDiscoveryService';
import { findAccountOwnedByOther, resolveAccountOwners } from '../../auth/identity/accountOwners';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { NEAR_DUPLICATE_ACCOUNT_MESSAGE } from '../leaving/leavingDialogs';
import { reconcileLegacySessionAccounts } from '../leftovers/reconcileLegacySessionAccounts';
import { UNREADABLE_DEVICE_MESSAGE } from '../opening/accountMessages';
import { readmitAccounts } from '../readmitAccounts';
import { accountKeyOfEntry, type DiscoveredAccount, type StoredEnv } from '../records/accountLists';
import { currentWipeGeneration, isAccountRemoved, wipedSince } from '../records/accountMarks';
import { checkSupportEligibility } from '../records/supportAccess';
import { accountRowIdentity, refreshOutgoingStash, restoreCredentialSlot } from '../selection/credentialSlot';
import { isUserCancelled } from '../signIn/signInFailures';
import { loadStoredAccounts, persistDiscoveredEnvs } from '../signIn/storedAccounts';
import {
  isNoVerifiedEmailError,
  noEnvironmentMessage,
  reportNoVerifiedEmail,
  verifyEmailMessage,
  verifyEmailTargetOf,
} from '../signIn/verifyEmail';
import { rememberSupportOnlyIdentity } from '../support/supportOnlyIdentities';
import { releaseSupportResidue } from '../support/supportResidue';

const RETRY_BUTTON = 'Add account';
const CALL_SITE = 'discoverMoreEnvs';

const log = logger.child('AuthStore');

/** Rejects with the failure after the store shows it; a cancelled sign-in ends quietly. */
export function discoverMoreEnvs(): Promise<void> {
  // Taken before the lifecycle callback starts, so that a wipe during the wait or during the
  // sign-in still counts as later than this request.
  const generation = currentWipeGeneration();
  return withAccountLifecycle(async () => {
    const auth = accountParts.auth;
    auth.setState({ error: null, verifyEmailFor: null });
    const { isAuthenticated, sessionPreservedForReauth, userEmail } = auth.getState();
    // A session kept for signing in again counts as open too. With null there is no owner to hand
    // the slot back to, and collides skips its comparison with the open account.
    const openKey = isAuthenticated || sessionPreservedForReauth ? getAccountKey() : null;
    const owner = normalizeEmail(await accountRowIdentity(openKey, userEmail)) || null;
    // Remembered so that handSlotBack can tell whether the slot changed hands. A failed read
    // counts as null.
    const holderBefore = await slotHolderEmail().catch(() => null);
    let idToken: string | undefined;
    try {
      const credentials = await auth0Service.login({ persist: false });
      // Kept outside the try block so that showFailure can still use the token when a later step
      // fails. It stays undefined when the login itself rejects.
      idToken = credentials.idToken;
      await addAccountsOf(credentials, openKey, generation);
    } catch (error) {
      // Throws again for everything but a cancelled sign-in; the finally block still runs before
      // the caller sees the rejection.
      showFailure(error, idToken);
    } finally {
      // If the open account was wiped or removed meanwhile, handing the slot back would restore
      // credentials for an account that has just gone.
      if (openKey && !wipedSince(openKey, generation) && !isAccountRemoved(openKey)) {
        await handSlotBack(openKey, owner, holderBefore);
      }
    }
  });
}

/**
 * Refusals, such as a collision or an account without environments, are shown through the store's
 * error and resolve normally. Thrown failures go to showFailure, which also clears discoveringEnvs
 * if the discovery rejects.
 */
async function addAccountsOf(
  credentials: SessionCredentials,
  openKey: string | null,
  generation: number,
): Promise<void> {
  const email = credentials.email ?? '';
  if (!email) throw new Error('Could not determine the account identity. Please try again.');
  resumeCredentialStashSync(email);
  const auth = accountParts.auth;
  auth.setState({ discoveringEnvs: true });
  // The callback for partial results does nothing; only the final list is used.
  const environments = await envDiscoveryService.discoverStreaming(credentials.accessToken, () => undefined);
  auth.setState({ discoveringEnvs: false });
  if (environments.length === 0) {
    await addSupportIdentity(email, credentials);
    return;
  }
  // Accounts wiped since the request began are left out before readmitAccounts runs, so that this
  // sign-in does not bring them back.
  const admitted = environments.filter((env) => !wipedSince(accountKeyFor(env, email), generation));
  readmitAccounts(admitted.map((env) => accountKeyFor(env, email)));
  await storeAccounts(email, credentials, admitted, openKey);
}

/** Support engineers may have no environment of their own. */
async function addSupportIdentity(email: string, credentials: SessionCredentials): Promise<void> {
  const auth = accountParts.auth;
  // Any answer but 'yes' is treated as not eligible, and the person sees the ordinary message
  // about having no environment.
  if ((await checkSupportEligibility(credentials.accessToken)) !== 'yes') {
    auth.setState({ error: noEnvironmentMessage(credentials.idToken, false, RETRY_BUTTON).message });
    return;
  }
  const outcome = await rememberSupportOnlyIdentity(email, credentials);
  if (outcome === 'collision') {
    auth.setState({ error: NEAR_DUPLICATE_ACCOUNT_MESSAGE });
  } else if (outcome === 'failed') {
    auth.setState({
      error: 'This support account could not be saved on this device, so it was not added. Please try again.',
    });
  } else {
    accountParts.supportSession.getState().invalidateEligibility();
  }
}

/**
 * The order matters: the collision check comes before anything is written, and credentials are
 * stashed before the list is saved, so that a listed account normally finds its credential in
 * place.
 */
async function storeAccounts(
  email: string,
  credentials: SessionCredentials,
  environments: readonly StoredEnv[],
  openKey: string | null,
): Promise<void> {
  const auth = accountParts.auth;
  const discovered = environments.map((env): DiscoveredAccount => ({ env, authEmail: email }));
  const keys = discovered.map(accountKeyOfEntry);
  let isTaken: boolean;
  try {
    isTaken = await collides(email, keys, openKey);
  } catch (error) {
    // A check that could not be made counts as a refusal, because adding the account unchecked
    // could mix two people's accounts under one key.
    log.warn('discoverMoreEnvs: the accounts on this device could not be checked', errorMessage(error));
    auth.setState({ error: UNREADABLE_DEVICE_MESSAGE });
    return;
  }
  if (isTaken) {
    log.warn('discoverMoreEnvs: refusing an account whose key collides with one already on this device');
    auth.setState({ error: NEAR_DUPLICATE_ACCOUNT_MESSAGE });
    return;
  }
  await releaseSupportResidue(keys);
  const stored = (await loadStoredAccounts()).filter(({ env }) => isUsableEnvironment(env));
  const storedKeys = stored.map(accountKeyOfEntry);
  // A later entry replaces an earlier one with the same key but keeps its position. Stored A and B
  // with discovered B and C give A, the new B, then C.
  const merged = new Map([...stored, ...discovered].map((entry) => [accountKeyOfEntry(entry), entry]));
  const reconciled = await reconcileLegacySessionAccounts([...merged.values()]);
  for (const key of keys) {
    // A failed stash is only logged, so the account is still listed, though without a fresh
    // credential.
    await stashAccountCredentials(key, credentials).catch((error: unknown) =>
      log.warn('discoverMoreEnvs: stashing the credential failed (continuing)', error),
    );
  }
  try {
    await persistDiscoveredEnvs(reconciled, stored);
  } catch (error) {
    // Undoes the stashes of newly added keys only. Removing the credential of a key that was
    // already stored would cost an existing account its sign-in.
    for (const key of keys) {
      if (!storedKeys.includes(key)) await removeAccountCredentials(key).catch(() => undefined);
    }
    throw error;
  }
  accountParts.supportSession.getState().invalidateEligibility();
}

/** Two addresses may lead to the same account key. */
async function collides(email: string, keys: readonly string[], openKey: string | null): Promise<boolean> {
  // An account on the device that belongs to another address settles it at once. The rest checks
  // the open account separately, and only when its key contains the separator.
  if (await findAccountOwnedByOther(email, keys)) return true;
  if (!openKey?.includes(ACCOUNT_KEY_SEP)) return false;
  const owner = (await resolveAccountOwners([openKey], { strict: true })).get(openKey);
  // Only an exact owner with the same normalized address counts as the same person. If the owner
  // of the open key is unknown or uncertain, finding that key among the new ones is a collision.
  const isOwnAccount = owner?.kind === 'exact' && owner.address === normalizeEmail(email);
  return keys.includes(openKey) && !isOwnAccount;
}

/**
 * Returns only for a cancelled sign-in, which leaves no error in the store; in other cases it sets
 * the message and then throws.
 */
function showFailure(error: unknown, idToken: string | undefined): void {
  const auth = accountParts.auth;
  auth.setState({ discoveringEnvs: false });
  if (isUserCancelled(error)) return;
  reportNoVerifiedEmail(error, CALL_SITE, idToken);
  const target = verifyEmailTargetOf(error, idToken, false);
  // Matches "timeout", "time out" and "timed out" in any letter case.
  const isTimeout = /timed? ?out/i.test(errorMessage(error, ''));
  // An unverified address or a timeout is an expected failure, and its log entry carries the
  // BREADCRUMB_ONLY marker.
  const isExpected = target !== null || isNoVerifiedEmailError(error) || isTimeout;
  log.warn('discoverMoreEnvs failed:', error, ...(isExpected ? [BREADCRUMB_ONLY] : []));
  auth.setState({
    error: target
      ? verifyEmailMessage(target, RETRY_BUTTON)
      : errorMessage(error, 'Could not discover environments. Please try again.'),
  });
  // Callers get an Error even when something else was thrown.
  throw error instanceof Error ? error : new Error(target ? 'email address not verified yet' : String(error));
}

/** The sign-in aside leaves the slot alone; should it have changed hands all the same, the owner gets it back. */
async function handSlotBack(
  openKey: string,
  owner: string | null,
  holderBefore: string | null,
): Promise<void> {
  try {
    // The same holder as before means there is nothing to undo. If the earlier read failed and
    // this one finds a holder, the two differ and the slot is restored.
    if ((await slotHolderEmail()) === holderBefore) return;
    // Must run before restoreCredentialSlot, which replaces what the slot holds now.
    await refreshOutgoingStash(await loadStoredAccounts());
    await restoreCredentialSlot(openKey, owner);
  } catch (error) {
    // Logged and not thrown: an error leaving the caller's finally block would replace the
    // sign-in's own failure.
    log.warn('discoverMoreEnvs: could not hand the credential slot back', error);
  }
}
