// Completes a sign-in for the open account without asking anybody: proves whose session the credential slot holds,
// fetches the account's key and practitioner, opens the database and finishes signed in.

import { dbKeyStorageKey, STORAGE_KEYS } from '../../config/storageKeys';
import { getDbOpenTimeoutStreak } from '../../database/base/dbOpenTimeoutStreak';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../database/custody/custodyMessages';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { getAccountKey, getConfig } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { flowTracker } from '../../ground/reporting/flowTracker';
import { ERROR_TYPE_KEY } from '../../ground/reporting/reportRouting';
import { secureStorage } from '../../ground/storage/secureStorage';
import { withAccountLifecycle } from '../../services/accounts/accountLifecycle';
import { settleOwedWipeLocked } from '../../services/accounts/deviceJobs/settleOwedWipe';
import { prefetchActiveDbBlob } from '../../services/accounts/leftovers/activeDbPrefetch';
import { finalizeLoginSuccess } from '../../services/accounts/opening/finalizeLoginSuccess';
import { tryOpenDb } from '../../services/accounts/opening/tryOpenDb';
import { type OpenAccountAtCall, openAccountAtCall } from '../../services/accounts/signIn/openAccountAtCall';
import { openWithFetchedKeyBeforePersist } from '../../services/accounts/signIn/openWithFetchedKeyBeforePersist';
import { openWithKeyPutAside } from '../../services/accounts/signIn/openWithKeyPutAside';
import {
  httpErrorSummary,
  isHttpError,
  signInFailureMessage,
} from '../../services/accounts/signIn/signInFailures';
import { storeServerKey } from '../../services/accounts/signIn/storeServerKey';
import { assertBearerMatchesSlot } from '../../services/auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../services/auth/identity/identityErrors';
import { readSlotIdentity } from '../../services/auth/identity/slotIdentity';
import { emailClaimOf } from '../../services/auth/identity/tokenClaims';
import { isFullLengthKey } from '../../services/auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../services/auth/keys/databaseKeyService';
import { fetchKeyRenewingToken, type VerifiedBearer } from '../../services/auth/keys/fetchKeyRenewingToken';
import { DatabaseKeyNotProvisionedError } from '../../services/auth/keys/fetchServerDatabaseKey';
import { applyServerDatabaseKey } from '../../services/auth/keys/webSessionDatabaseKey';
import { auth0Service } from '../../services/auth/provider/auth0Service';
import { InitialSyncAuthError } from '../../services/sync/initial/initialSyncErrors';
import { initialSyncService } from '../../services/sync/initial/initialSyncService';
import type { AuthStore, LoginOptions } from './AuthState';
import { readGate } from './readGate';
import { readOwnerEmail } from './readOwnerEmail';
import { restoreFromDevice } from './restoreFromDevice';
import { restoreUserId } from './restoreUserId';

const { AUTH_TOKEN, USER_EMAIL, USER_ID } = STORAGE_KEYS;

interface ServerIdentity {
  /**
   * When null, signIn skips the steps that need an id: storing USER_ID, applyServerDatabaseKey and
   * storeServerKey.
   */
  userId: string | null;
  /** Empty when the server has no key for the account yet. */
  databaseKey: string;
}

const log = logger.child('AuthStore');

export function login(store: AuthStore, options: LoginOptions = {}): Promise<void> {
  // Taken at the call, before the step may have to wait. Its wipeGeneration is what
  // settleOwedWipeLocked later gets, so the comparison starts from the moment the sign-in was
  // asked for.
  const account = openAccountAtCall();
  const step = async () => {
    if (!options.silent) store.setState({ isLoading: true, error: null });
    flowTracker.start('login');
    try {
      await signIn(store, account, options);
    } catch (error) {
      reportFailure(error);
      flowTracker.end('login');
      // A silent caller gets no message in the store, yet the promise still rejects, so it has to
      // handle the error itself.
      store.setState({ isLoading: false, error: options.silent ? null : signInFailureMessage(error) });
      throw error;
    }
  };
  // A caller that already runs inside the account lifecycle has to pass lifecycleHeld. Otherwise
  // this step would queue behind the very operation that is waiting for it.
  return options.lifecycleHeld ? step() : withAccountLifecycle(step);
}

async function signIn(store: AuthStore, account: OpenAccountAtCall, options: LoginOptions): Promise<void> {
  // Behind a gate the device is tried first: when restoreFromDevice gives true, the sign-in ends
  // here without asking for a token. False falls through to the server.
  if (options.lockedBehindGate && (await restoreFromDevice(store, account, options))) return;
  // Taken in the step: while it waited another account may have become the open one.
  const accountKey = getAccountKey();
  // The bearer is proved before anything is fetched or written, so a slot that holds another
  // identity stops the sign-in while the account's stored id, address and key are untouched.
  const verified = await proveBearer(store, accountKey, options);
  const { userId, databaseKey } = await fetchServerIdentity(store, verified);
  // The first address that is not empty wins. The operator is || so that an empty string falls
  // through as well; the token's own claim comes last, and when that is missing too, nothing is
  // written to USER_EMAIL below.
  const userEmail =
    options.userEmail ||
    store.getState().userEmail ||
    (await readOwnerEmail(accountKey)) ||
    emailClaimOf(verified.bearer) ||
    '';
  if (userId) await secureStorage.set(USER_ID, userId);
  const assertNotWipedSince = await settleOwedWipeLocked(accountKey, account.wipeGeneration);

  const completed = await initialSyncService.hasCompletedInitialSync();
  let dbReady = false;
  // After an open timeout the fetched key is tried on the database before it is stored, so a key
  // that does not open it cannot take the place of the stored one. With a streak of 0, or a key
  // that is not full length, the usual path below runs instead.
  if (completed && getDbOpenTimeoutStreak() > 0 && isFullLengthKey(databaseKey)) {
    if ((await openWithFetchedKeyBeforePersist(databaseKey, 'login')) === 'kept') {
      // This way out resolves rather than rejects, although nobody was signed in. Callers see it
      // only from the state, where the message says that the database was kept.
      flowTracker.end('login');
      store.setState({ isLoading: false, error: DB_UNOPENABLE_KEPT_MESSAGE });
      return;
    }
    // The key is written only after the attempt above has not ended in 'kept'. Setting dbReady
    // then skips both the replacement and the second opening below.
    await databaseKeyService.storeWhole(databaseKey);
    dbReady = true;
  }
  if (databaseKey && userId) await applyServerDatabaseKey(databaseKey, userId);
  if (userEmail) await secureStorage.set(USER_EMAIL, userEmail);
  if (completed && !dbReady) {
    // Has to come before tryOpenDb, which would otherwise find no key on a device that lost it.
    // The key put aside is tried only when that first opening gives false.
    await replaceLostKey(accountKey, databaseKey);
    dbReady =
      (await tryOpenDb('login', { invalidateSync: true })) ||
      (await openWithKeyPutAside(accountKey, databaseKey, 'login'));
  }
  // Stands after the opening attempts because it is told whether the database is open.
  if (databaseKey && userId) await storeServerKey(accountKey, databaseKey, dbReady);

  const gate = await readGate(store, databaseKey !== '');
  // The lockedBehindGate values are spread last, so they win over the gate just read and over the
  // isLocked and lockReason set beside them. The wipe check travels along, so that it can still be
  // made when the login is finished.
  await finalizeLoginSuccess(store.setState, {
    userId,
    userEmail,
    dbReady,
    method: 'auth0',
    assertNotWipedSince,
    extraState: {
      ...gate,
      requiresForgotPinReset: false,
      ...(options.lockedBehindGate && { isLocked: true, lockReason: null, ...options.lockedBehindGate }),
    },
  });
  // Worth doing only while the person is choosing a lock and the database is still closed. An
  // account without a server key is left out.
  if (gate.needsSecuritySetup && !dbReady && databaseKey) prefetchActiveDbBlob();
}

/** A token of the account's owner, which is stored only when it is one. */
async function proveBearer(
  store: AuthStore,
  accountKey: string,
  options: LoginOptions,
): Promise<VerifiedBearer> {
  // Transient failures are asked to throw, so that an empty result can be read as an ended session
  // and not as a bad connection.
  const bearer = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!bearer) throw new InitialSyncAuthError('Your session has expired. Please sign in again.');
  const slot = await readSlotIdentity(accountKey);
  // Refused before AUTH_TOKEN is written, so the other person's token does not replace the stored
  // one.
  if (slot.kind === 'foreign') {
    const owner = options.userEmail || store.getState().userEmail;
    throw new SlotIdentityMismatchError(accountKey, slot.slotIdentity, slot.canRepoint, owner);
  }
  assertBearerMatchesSlot(slot, bearer, accountKey);
  await secureStorage.set(AUTH_TOKEN, bearer);
  return { accountKey, slot, bearer };
}

/**
 * Turns the missing-key error into an empty databaseKey, which signIn then treats as no key: it
 * stores and replaces none and tells readGate so. Other errors pass on to login, which reports
 * them.
 */
async function fetchServerIdentity(store: AuthStore, verified: VerifiedBearer): Promise<ServerIdentity> {
  try {
    return await fetchKeyRenewingToken(verified, getConfig().apiBaseUrl);
  } catch (error) {
    if (!(error instanceof DatabaseKeyNotProvisionedError)) throw error;
    log.info(
      'login: account has no database key on the server yet (404) — routing to security setup to mint one',
    );
    // The failed request brought no user id, so it is looked up on this side instead.
    return { userId: await restoreUserId(store, verified.accountKey), databaseKey: '' };
  }
}

/** A keystore may have lost the account's key. One that is there, or was put aside, is never replaced. Never rejects. */
async function replaceLostKey(accountKey: string, serverKey: string): Promise<void> {
  if (!isFullLengthKey(serverKey)) return;
  try {
    // Other causes end here, because a key may well be stored that merely could not be read just
    // now.
    if ((await databaseKeyService.getOpenKeyOrCause()).cause !== 'noKeyStored') return;
    const ownKey = await secureStorage.getStrict(dbKeyStorageKey(accountKey));
    const keyAside = await databaseKeyService.recallDisplacedKey(accountKey);
    // With K1 put aside and K2 from the server nothing is written, since K1 may be what opens the
    // existing database. With K1 on both sides nothing can be lost, and K1 is stored.
    if (ownKey || (keyAside && keyAside !== serverKey)) return;
    await databaseKeyService.storeWhole(serverKey);
    log.note("login: the device held no key for the account — the server's takes its place");
  } catch (error) {
    // The sign-in goes on after a failure here; the opening attempts in signIn then decide whether
    // the database is ready.
    log.warn('login: the lost key could not be replaced', error);
  }
}

function reportFailure(error: unknown): void {
  // The status is undefined for two reasons: the error is no HTTP error, or the request got no
  // response. Only the second becomes 'transport', because kind is worked out for HTTP errors
  // alone.
  const status = isHttpError(error) ? error.response?.status : undefined;
  const kind = isHttpError(error) ? requestFailureKind(status) : null;
  if (error instanceof SlotIdentityMismatchError) {
    log.note('authStore login refused — the credential slot holds another identity');
  } else if (kind) {
    log.note(`authStore login failed (${kind})`, httpErrorSummary(error));
  } else {
    // A 500 is tagged http_500; an error without a status gets no tag.
    const tags = status === undefined ? [] : [{ [ERROR_TYPE_KEY]: `http_${status}` }];
    log.error('authStore login failed', httpErrorSummary(error), ...tags);
  }
  analyticsService.track('login_failure', { method: 'auth0', reason: failureReason(error, kind, status) });
}

type RequestFailureKind = 'auth' | 'transport' | 'unavailable';

/** The failures that are expected now and then; null for others. */
function requestFailureKind(status: number | undefined): RequestFailureKind | null {
  if (status === undefined) return 'transport';
  if (status === 400 || status === 401) return 'auth';
  // 502, 503 and 504 count as unavailable and are only noted. A 500 or a 403 gives null and is
  // logged as an error.
  return status >= 502 && status <= 504 ? 'unavailable' : null;
}

/**
 * The kind is asked before the status: 401 gives invalid_credentials, no response gives network,
 * 503 and 500 give http_503 and http_500, and an error from outside HTTP gives its name.
 */
function failureReason(error: unknown, kind: RequestFailureKind | null, status: number | undefined): string {
  if (kind === 'auth') return 'invalid_credentials';
  if (kind === 'transport') return 'network';
  if (status !== undefined) return `http_${status}`;
  return error instanceof Error ? error.name : 'unknown';
}
