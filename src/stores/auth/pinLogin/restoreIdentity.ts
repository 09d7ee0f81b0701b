// Who signs in with the PIN: checked against the credential slot, with a fresh bearer when the server answers and with
// what the device remembers when it doesn't.

import { STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { SIGN_IN_EXPIRED_NOTHING_DELETED_MESSAGE } from '../../../services/accounts/opening/accountMessages';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../../services/accounts/signIn/statePatches';
import { reconcileStoredBearer } from '../../../services/auth/credentials/reconcileStoredBearer';
import { repointSlotToOpenAccount } from '../../../services/auth/identity/repointSlotToOpenAccount';
import { readSlotIdentity } from '../../../services/auth/identity/slotIdentity';
import { slotHeldByAnotherMessage } from '../../../services/auth/identity/slotMessages';
import { emailClaimOf } from '../../../services/auth/identity/tokenClaims';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { refreshWebBearer } from '../../../services/auth/provider/webAuthSession';
import { probeReachable } from '../../../services/http/probeReachable';
import { readOwnerEmail } from '../readOwnerEmail';
import type { PinLogin } from './PinLogin';

/**
 * The same three keys serve every account on the device, so what they hold may belong to whoever
 * signed in last. The readers below therefore look at the account's own records first.
 */
const { AUTH_TOKEN, USER_EMAIL, USER_ID } = STORAGE_KEYS;

/**
 * Both strings are non-empty here, since restoreIdentity stops the sign-in when either is missing.
 * A false bearerRefreshed does not stop it as long as both names are known.
 */
export interface PinIdentity {
  userId: string;
  userEmail: string;
  /** The identity provider gave a new token. */
  bearerRefreshed: boolean;
}

const log = logger.child('AuthStore');

/** Null when the sign-in ended here. */
export async function restoreIdentity(login: PinLogin): Promise<PinIdentity | null> {
  const { accountKey } = login.account;
  const isOnline = await probeReachable();
  // Only an online device may repoint the slot; offline it is read as it stands.
  const slot = isOnline
    ? await repointSlotToOpenAccount(accountKey, 'loginWithPin')
    : await readSlotIdentity(accountKey);
  // A slot of somebody else ends the sign-in only while online. Offline the login goes on, but
  // without a refresh of the bearer, because that refresh would act on the other person's session.
  if (isOnline && slot.kind === 'foreign') {
    if (login.recoverFromServerKey || login.redownload) databaseKeyService.clearMemory();
    // The shared patch is spread first, so the error and the biometric flag set here win over
    // whatever it carries.
    login.stop({
      ...DROP_TO_LOGIN_PRESERVING_DATA,
      hasAttemptedBiometricAutoLogin: true,
      error: slotHeldByAnotherMessage(slot.slotIdentity, await readOwnerEmail(accountKey)),
    });
    return null;
  }
  // Comes before the names are read, because readUserEmail may fall back on the claim in the
  // stored AUTH_TOKEN.
  if (!isOnline) await reconcileStoredBearer(slot, accountKey);
  const bearerRefreshed = slot.kind !== 'foreign' && (await refreshWebBearer());

  const userId = await readUserId(accountKey);
  const userEmail = await readUserEmail(accountKey);
  // One missing name is enough to stop. Online with no new token the session counts as expired;
  // offline, or online with a new token but still no name, the message points to the connection.
  if (!userId || !userEmail) {
    databaseKeyService.clearMemory();
    login.stop({
      error:
        isOnline && !bearerRefreshed
          ? SIGN_IN_EXPIRED_NOTHING_DELETED_MESSAGE
          : 'Sign in failed. Please check your internet connection and try again.',
    });
    return null;
  }
  // A failed write is only logged: the id is already in hand, and the PIN login needn't fail for
  // the copy.
  await secureStorage.set(USER_ID, userId).catch((error: unknown) => {
    log.warn('loginWithPin: could not repair the unscoped practitioner-id mirror:', error);
  });
  return { userId, userEmail, bearerRefreshed };
}

async function readUserId(accountKey: string): Promise<string | undefined> {
  // The account whose key is the bare environment name has no scoped entry looked up and goes
  // straight to the unscoped one.
  const ownId =
    accountKey === getEnvironmentName() ? null : await secureStorage.get(userIdStorageKey(accountKey));
  // Uses || on the trimmed text, so a scoped id of blanks falls through to the unscoped id just as
  // a missing one does.
  return ownId?.trim() || (await secureStorage.get(USER_ID))?.trim();
}

async function readUserEmail(accountKey: string): Promise<string | undefined> {
  // A sign-out forgets who signed in: the PIN alone must not open what it left on the device.
  const hasSignedIn = Boolean((await secureStorage.get(USER_EMAIL))?.trim());
  // With no stored e-mail the recorded owner isn't even asked for, and only the claim in the
  // stored token can still name the person.
  const owner = hasSignedIn && (await readOwnerEmail(accountKey));
  if (owner) return owner;
  const named = emailClaimOf(await secureStorage.get(AUTH_TOKEN))?.trim();
  // Stored again so that the next PIN login finds a signed-in name and can use the recorded owner.
  if (named) await secureStorage.set(USER_EMAIL, named);
  return named;
}
