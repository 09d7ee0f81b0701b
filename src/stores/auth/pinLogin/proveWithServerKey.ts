// Proves the PIN by the key that the server keeps for the account: its last four digits are the PIN. Until then nothing
// on the device is reset or replaced.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getDbOpenTimeoutStreak } from '../../../database/base/dbOpenTimeoutStreak';
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { getConfig } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { markPinMode } from '../../../services/accounts/opening/accountKeys';
import {
  DB_PIN_CHECK_UNAVAILABLE_MESSAGE,
  DB_PIN_NEEDS_ONLINE_MESSAGE,
  DB_PIN_SIGN_IN_AGAIN_MESSAGE,
} from '../../../services/accounts/opening/accountMessages';
import { openWithFetchedKeyBeforePersist } from '../../../services/accounts/signIn/openWithFetchedKeyBeforePersist';
import { isAuthFailure } from '../../../services/accounts/signIn/signInFailures';
import { storeProvenKey } from '../../../services/accounts/signIn/splitKeyConversion';
import { Auth0ReauthRequiredError } from '../../../services/auth/identity/identityErrors';
import { derivePinFromFullKey, isFullLengthKey } from '../../../services/auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { fetchServerDatabaseKey } from '../../../services/auth/keys/fetchServerDatabaseKey';
import { applyServerDatabaseKey } from '../../../services/auth/keys/webSessionDatabaseKey';
import { probeReachable } from '../../../services/http/probeReachable';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import type { PinLogin } from './PinLogin';
import type { PinIdentity } from './restoreIdentity';

/**
 * Decides on the PIN by comparing it with the key fetched from the server, and only then touches
 * what the device holds. A missing or unusable key stops the attempt without counting it; a key
 * that doesn't match counts as a wrong PIN. After a match, a planned redownload resets the old
 * data, or a database that timed out before is tried with the new key. The key is stored last, so
 * a stop on the way leaves the stored one in place.
 */
const log = logger.child('AuthStore');

/** Gives whether the sign-in goes on. */
export async function proveWithServerKey(
  login: PinLogin,
  identity: PinIdentity,
  completed: boolean,
): Promise<boolean> {
  const { key, sessionExpired } = await fetchKey(identity);
  if (!key) {
    log.warn('loginWithPin: corrupt key state and no server key available — asking the user to reconnect');
    return stopWithoutKey(login, await explainMissingKey(login, sessionExpired));
  }
  // Checked before the comparison, so that a malformed key is never counted as a wrong PIN.
  if (!isFullLengthKey(key)) {
    log.warn('loginWithPin: corrupt key state and the server key is unusable — routing to full login');
    return stopWithoutKey(
      login,
      'Secure storage could not be restored. Please sign in with your email and password.',
    );
  }
  // A key ending in 4821 accepts the PIN 4821; 4812 is counted as wrong.
  if (derivePinFromFullKey(key) !== login.pin) {
    databaseKeyService.clearMemory();
    log.warn('loginWithPin: recovered server key rejects the entered PIN — counting as a wrong PIN');
    await login.countWrongPin();
    return false;
  }
  await login.acceptPin();
  // The reset may only follow the match above: with an unproved PIN it could remove data for
  // someone who doesn't know it.
  if (login.redownload && !(await resetBeforeRedownload(login))) return false;

  const mayTryFirst = completed && !login.redownload;
  // After a time-out, now or in the running streak, the key must open the database before it
  // replaces the stored one. A result of 'kept' stops with the stored key untouched; otherwise
  // opened is set, and signIn skips its own try. With no time-out, signIn opens the database after
  // the key is stored.
  if (mayTryFirst && (login.splitOpenTimedOut || getDbOpenTimeoutStreak() > 0)) {
    if ((await openWithFetchedKeyBeforePersist(key, 'loginWithPin')) === 'kept') {
      login.reportDatabaseBlocked('blocked-no-copy');
      return false;
    }
    login.opened = true;
  }
  log.info('loginWithPin: corrupt key state recovered from server key — continuing');
  // The key it replaces is kept aside: an older file may still need it.
  await storeProvenKey(key, login.pin, 'loginWithPin');
  await applyServerDatabaseKey(key, identity.userId);
  await markPinMode('recovery path');
  return true;
}

async function fetchKey({
  bearerRefreshed,
}: PinIdentity): Promise<{ key: string | null; sessionExpired: boolean }> {
  // A bearer that wasn't refreshed isn't sent. Since the server was never asked, the missing key
  // then doesn't count as an expired session.
  const bearer = bearerRefreshed ? await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN) : null;
  if (!bearer) return { key: null, sessionExpired: false };
  try {
    const { databaseKey } = await fetchServerDatabaseKey(getConfig().apiBaseUrl, bearer);
    return { key: databaseKey, sessionExpired: false };
  } catch (error) {
    log.warn('loginWithPin: server key re-fetch failed:', error);
    // Tells a refused session, which a new sign-in can mend, from other failures such as a lost
    // connection.
    const sessionExpired = error instanceof Auth0ReauthRequiredError || isAuthFailure(error);
    return { key: null, sessionExpired };
  }
}

async function explainMissingKey(login: PinLogin, sessionExpired: boolean): Promise<string> {
  // Being offline is named before an expired session, but only after an unproven open or a planned
  // redownload. With unprovenSeen set and the server reachable, an expired session asks for a new
  // sign-in, and anything else says that the check is unavailable.
  if (login.unprovenSeen && !(await probeReachable())) return DB_PIN_NEEDS_ONLINE_MESSAGE;
  if (sessionExpired) return DB_PIN_SIGN_IN_AGAIN_MESSAGE;
  return login.unprovenSeen
    ? DB_PIN_CHECK_UNAVAILABLE_MESSAGE
    : 'Secure storage needs to be restored. Please check your internet connection and try again.';
}

function stopWithoutKey(login: PinLogin, error: string): false {
  // The PIN was neither proved nor refuted, so memory is cleared and no attempt is counted.
  databaseKeyService.clearMemory();
  login.stop({ error });
  return false;
}

/** Removes only what is proved free of unsynced work. */
async function resetBeforeRedownload(login: PinLogin): Promise<boolean> {
  try {
    // Any result but 'reset' means that the old database may still be there, so the redownload
    // must not go on.
    if ((await initialSyncService.reset()) === 'reset') return true;
    login.reportDatabaseBlocked('blocked-no-copy', { explicitKeep: true, resetIncomplete: true });
  } catch (error) {
    // Only kept unsynced work is an expected refusal; other errors go up to the catch in
    // loginWithPin.
    if (!isUnsyncedWorkKeptError(error)) throw error;
    login.reportDatabaseBlocked('blocked-no-copy', { explicitKeep: true });
  }
  return false;
}
