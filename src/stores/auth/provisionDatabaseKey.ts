// Makes sure that the device holds the whole database key of the open account: its own, the server's, or a new one. The
// PIN only guards the device and is no part of it.

import type { AccountKey } from '../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../config/storageKeys';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { getConfig, isAccountKeyResolved } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { secureStorage } from '../../ground/storage/secureStorage';
import { accountKeyLock, withCrossWindowLock } from '../../services/accounts/records/accountMarks';
import { REMOVED_ACCESS } from '../../services/accounts/records/removedAccess';
import type { OpenAccountAtCall } from '../../services/accounts/signIn/openAccountAtCall';
import { pinService } from '../../services/accounts/signIn/pinService';
import { httpErrorSummary } from '../../services/accounts/signIn/signInFailures';
import { assertBearerMatchesSlot } from '../../services/auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../services/auth/identity/identityErrors';
import { readSlotIdentity } from '../../services/auth/identity/slotIdentity';
import { slotHeldByAnotherMessage } from '../../services/auth/identity/slotMessages';
import { isFullLengthKey } from '../../services/auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../services/auth/keys/databaseKeyService';
import {
  DatabaseKeyNotProvisionedError,
  fetchServerDatabaseKey,
} from '../../services/auth/keys/fetchServerDatabaseKey';
import { setWebSessionDatabaseKey } from '../../services/auth/keys/webSessionDatabaseKey';
import { auth0Service } from '../../services/auth/provider/auth0Service';
import { initialSyncService } from '../../services/sync/initial/initialSyncService';
import type { AuthStore } from './AuthState';
import { SecuritySetupError } from './SecuritySetupError';

const { AUTH_TOKEN, USER_ID } = STORAGE_KEYS;

interface FoundKey {
  key: string;
  /** When the server named the person with the key. */
  userId?: string;
}

const log = logger.child('AuthStore');

/** Rejects with a `SecuritySetupError` where the person can do something about it. */
export async function provisionDatabaseKey(store: AuthStore, account: OpenAccountAtCall): Promise<void> {
  // The server is asked only when the device holds no whole key. This lookup happens outside the
  // lock, so no request for a key or a user id keeps other windows waiting.
  const { key, userId: fetchedId } =
    (await findHeldKey(account.accountKey)) ?? (await fetchOrMintKey(store, account.accountKey));
  // The cheapest source comes first: the store, then the answer that brought the key, then a
  // request of its own. It may stay null, and the key is stored all the same.
  const userId = store.getState().userId || fetchedId || (await fetchUserId(account.accountKey));
  await withCrossWindowLock(accountKeyLock(account.accountKey), async () => {
    // The account may have been removed while the requests above ran. Checked inside the lock and
    // before the first write, so that no key is stored for an account that has gone.
    if (!account.isStillOpen()) throw new SecuritySetupError(REMOVED_ACCESS);
    await databaseKeyService.storeWhole(key);
    setWebSessionDatabaseKey(key);
    if (userId && userId !== store.getState().userId) await adoptUserId(store, account, userId);
    await databaseKeyService.setHasPin(false, userId, 'setupSecurityChoice:no-pin');
    initialSyncService.clearContinuation();
  });
}

/** The one that its database opened with, else the one in the account's own slot: the unscoped one may be another's. */
async function findHeldKey(accountKey: AccountKey): Promise<FoundKey | null> {
  // A slot that is empty or holds a key of the wrong length counts as no key, which sends the
  // caller on to the server.
  const key = databaseKeyService.hasFullKey()
    ? await databaseKeyService.getOpenKey()
    : await secureStorage.get(dbKeyStorageKey(accountKey));
  return isFullLengthKey(key) ? { key } : null;
}

/** Another person's key would make the account's database unreadable. */
async function ownerToken(accountKey: AccountKey): Promise<string | null> {
  // The slot is checked before a token is asked for, and the token is then checked against the
  // same slot. Either check can reject with a mismatch, which fetchOrMintKey turns into a message
  // and fetchUserId only logs.
  const slot = await readSlotIdentity(accountKey);
  if (slot.kind === 'foreign') {
    throw new SlotIdentityMismatchError(accountKey, slot.slotIdentity, slot.canRepoint);
  }
  const token = await auth0Service.getAccessToken();
  if (token) assertBearerMatchesSlot(slot, token, accountKey);
  return token;
}

/**
 * Tries the key that pinService gets, then the server's database key, and mints one only when the
 * server has answered that there is none.
 */
async function fetchOrMintKey(store: AuthStore, accountKey: AccountKey): Promise<FoundKey> {
  const token = await ownerToken(accountKey).catch((error: unknown) => {
    // Only the mismatch is reworded for the person. Other failures pass through unchanged.
    if (!(error instanceof SlotIdentityMismatchError)) throw error;
    throw new SecuritySetupError(slotHeldByAnotherMessage(error.slotIdentity, store.getState().userEmail));
  });
  if (!token) {
    log.warn(
      'setupSecurityChoice: NO_BEARER_FOR_KEY_PROVISIONING — refusing key provisioning without a fresh bearer',
    );
    throw new SecuritySetupError(
      'Could not confirm this account with the server. Please sign in again, then retry setup.',
    );
  }
  // Neither getKey nor mintKeyWithoutPin is given the token, so the fresh one goes into storage
  // before they are called.
  await secureStorage.set(AUTH_TOKEN, token);
  // Any failure counts as no key here, even a lost connection. That can't lead to a wrongly minted
  // key, because fetchKeyIfProvisioned asks again and lets such a failure through.
  const existingKey = await pinService.getKey().catch((error: unknown) => {
    log.note('setupSecurityChoice: no existing server key', httpErrorSummary(error));
    return null;
  });
  if (existingKey) return { key: existingKey };
  // A new key is allowed only while the security setup is still to be done. Otherwise the account
  // is expected to have one, and a second key wouldn't open data written with the first.
  if (!store.getState().needsSecuritySetup) throw new Error('NO_KEY_AVAILABLE');

  const { databaseKey, userId } = await fetchKeyIfProvisioned(token);
  if (databaseKey) return { key: databaseKey, userId };
  const key = await pinService.mintKeyWithoutPin();
  log.info('setupSecurityChoice: account is keyless — minting a no-PIN database key');
  return { key, userId };
}

/**
 * An empty result means that the server has no key for this person. Every other error is rethrown,
 * since minting after a mere network failure could give the account a second key.
 */
async function fetchKeyIfProvisioned(token: string): Promise<{ databaseKey?: string; userId?: string }> {
  try {
    return await fetchServerDatabaseKey(getConfig().apiBaseUrl, token);
  } catch (error) {
    if (error instanceof DatabaseKeyNotProvisionedError) return {};
    throw error;
  }
}

/**
 * The id is a welcome extra and no condition: a foreign slot, a missing bearer or a failed request
 * is logged and gives null, and the provisioning goes on.
 */
async function fetchUserId(accountKey: AccountKey): Promise<string | null> {
  try {
    const token = await ownerToken(accountKey);
    if (token) return (await fetchServerDatabaseKey(getConfig().apiBaseUrl, token)).userId;
    log.warn('setupSecurityChoice: no bearer to ask for the user id');
  } catch (error) {
    log.warn('setupSecurityChoice: could not fetch the user id', httpErrorSummary(error));
  }
  return null;
}

async function adoptUserId(store: AuthStore, account: OpenAccountAtCall, userId: string): Promise<void> {
  // The store comes first, then the id for the device and the one for this account. The last is
  // written only while an account key is resolved.
  store.setState({ userId });
  await secureStorage.set(USER_ID, userId);
  if (isAccountKeyResolved()) await secureStorage.set(userIdStorageKey(account.accountKey), userId);
  analyticsService.setUserId(userId, store.getState().userEmail);
  log.info('setupSecurityChoice: recovered userId after key provisioning');
}
