// After an account was opened from the device alone: fetches its owner's bearer, practitioner id and key, then syncs.
import { isE2eOfflineAuth } from '../../../config/e2eMode';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { assertBearerMatchesSlot } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { fetchServerDatabaseKey } from '../../auth/keys/fetchServerDatabaseKey';
import { auth0Service } from '../../auth/provider/auth0Service';
import { syncService } from '../../sync/syncService';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { rekeyInPlace } from '../opening/accountKeys';
import { isSupportSessionServer } from '../records/supportSession';
import { reloadSessions } from '../signIn/followingStores';
import type { Selection } from './Selection';

const { AUTH_TOKEN, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** Never rejects. */
export async function backgroundSessionRefresh(selection: Selection): Promise<void> {
  await withAccountLifecycle(() => refreshIdentityAndKey(selection)).catch((error: unknown) =>
    log.note(
      'selectDiscoveredEnv: background session refresh failed (sync will retry):',
      errorMessage(error),
    ),
  );
  await reloadSessions('selectDiscoveredEnv post-refresh', { force: true });
  if (accountParts.auth.getState().isAuthenticated) await syncAfterLanding();
}

/** Never rejects. */
export async function syncAfterLanding(): Promise<void> {
  try {
    await syncService.sync();
    await syncService.resumePendingBackdatedSync();
  } catch (error) {
    log.warn('post-switch backdated resume failed', error);
  }
}

async function refreshIdentityAndKey(selection: Selection): Promise<void> {
  const { env, accountKey, ownerEmail } = selection;
  selection.assertNotWiped();
  if (getAccountKey() !== accountKey) {
    log.info('selectDiscoveredEnv: another account is open now; skipping the identity/key refresh');
    return;
  }
  if (isSupportSessionServer(env.ostrelUrl)) return;
  const bearer = await auth0Service.getAccessToken();
  if (!bearer) throw new Error('no Auth0 token');
  const slot = await readSlotIdentity(accountKey);
  if (slot.kind === 'foreign') {
    throw new SlotIdentityMismatchError(accountKey, slot.slotIdentity, slot.canRepoint);
  }
  assertBearerMatchesSlot(slot, bearer, accountKey);
  await secureStorage.set(AUTH_TOKEN, bearer);

  const server = await fetchServerDatabaseKey(env.ostrelUrl, bearer, env);
  const answeredId = server.userId.trim();
  const { userId: knownId } = accountParts.auth.getState();
  // In other letters it would pass for another person's: what is being loaded now was thrown away.
  const userId = knownId && idsEqual(answeredId, knownId) ? knownId : answeredId;
  if (userId) {
    accountParts.auth.setState({ userId });
    analyticsService.setUserId(userId, ownerEmail);
  }
  if (server.databaseKey) await followServerKey(accountKey, server.databaseKey);
  if (!userId) return;
  await secureStorage.set(userIdStorageKey(accountKey), userId);
  await secureStorage.set(USER_ID, userId);
}

/** The key that the stored database needs is never replaced by one that does not open it. */
async function followServerKey(accountKey: string, serverKey: string): Promise<void> {
  // There the database opens with the test mode's own key: the server's was not changed.
  if (isE2eOfflineAuth()) return;
  const openKey = await databaseKeyService.getOpenKey().catch(() => null);
  if (openKey && openKey !== serverKey) {
    // The host's file keeps the key that it was made with; only an in-memory database is sealed afresh.
    const isRekeyed =
      !isDesktopDbAvailable() && (await rekeyInPlace(openKey, serverKey, 'selectDiscoveredEnv'));
    if (!isRekeyed) {
      log.warn('server key rotated but the in-place rekey failed — keeping the key the DB opens with');
      return;
    }
  }
  await secureStorage.set(dbKeyStorageKey(accountKey), serverKey);
  await databaseKeyService.mirrorKeyToUnscopedSlot(serverKey);
}
