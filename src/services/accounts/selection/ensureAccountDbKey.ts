// Makes sure that an account's database key is on the device before its database is opened or built.
import type { AccountKey, DiscoveredEnv } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { assertBearerMatchesSlot } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { readSlotIdentity, type SlotVerdict } from '../../auth/identity/slotIdentity';
import { isFullLengthKey } from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { fetchKeyRenewingToken } from '../../auth/keys/fetchKeyRenewingToken';
import { applyServerDatabaseKey } from '../../auth/keys/webSessionDatabaseKey';
import { auth0Service } from '../../auth/provider/auth0Service';
import { InitialSyncAuthError } from '../../sync/initial/initialSyncErrors';
import { pinService } from '../signIn/pinService';

/**
 * A stored key of full length is used as it is; otherwise one is fetched from the server, with a
 * bearer that must first fit the slot identity read at the start. If the server's key is empty, a
 * key without a PIN is minted and stored in its place. Both ways end by activating the account's
 * key.
 */
const log = logger.child('AuthStore');

export async function ensureAccountDbKey(
  env: DiscoveredEnv,
  accountKey: AccountKey,
  userId: string | null,
): Promise<void> {
  const slot = await readSlotIdentity(accountKey);
  // Comes before the stored key is read, so another person in the slot stops the call even when
  // nothing would have to be fetched.
  if (slot.kind === 'foreign') {
    throw new SlotIdentityMismatchError(accountKey, slot.slotIdentity, slot.canRepoint);
  }
  const stored = await secureStorage.get(dbKeyStorageKey(accountKey));
  log.note(`ensureAccountDbKey: start — slot ${stored ? 'present' : 'empty'}`);
  if (!isFullLengthKey(stored)) await fetchAndStoreKey(env, accountKey, userId, slot);
  await databaseKeyService.activateAccountKey(accountKey);
}

async function fetchAndStoreKey(
  env: DiscoveredEnv,
  accountKey: AccountKey,
  userId: string | null,
  slot: SlotVerdict,
): Promise<void> {
  const bearer = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!bearer) {
    throw new InitialSyncAuthError(`No Auth0 token available to fetch the database key for "${env.name}"`);
  }
  // Must precede the write and the fetch: a bearer that fails here is neither stored nor used to
  // ask for a key.
  assertBearerMatchesSlot(slot, bearer, accountKey);
  await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, bearer);
  const server = await fetchKeyRenewingToken({ accountKey, slot, bearer }, env.ostrelUrl, env);
  let { databaseKey } = server;
  // Noted now because databaseKey is overwritten by the minted key, while the PIN flag is written
  // only at the end.
  const hasNoPin = databaseKey === '';
  if (hasNoPin) {
    databaseKey = await pinService.mintKeyWithoutPin();
    log.info(`keyless org (empty server key) — minted a no-PIN key for ${env.name}`);
  }
  await applyServerDatabaseKey(databaseKey, server.userId);
  await secureStorage.set(dbKeyStorageKey(accountKey), databaseKey);
  if (server.userId) await secureStorage.set(userIdStorageKey(accountKey), server.userId);
  if (hasNoPin) {
    // With || an empty id from the server also falls back on the caller's.
    await databaseKeyService.setHasPin(false, server.userId || userId, 'ensureAccountDbKey:no-pin');
  }
}
