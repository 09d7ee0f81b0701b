// Proves the PIN on a device that holds only part of the database key: the database opens with the key that the PIN
// completes, or it doesn't.

import { isDatabaseFailureCode } from '../../../database/base/openFailures';
import { ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { isDownloadedDatabaseCorrupted } from '../../../database/files/isDownloadedDatabaseCorrupted';
import { errorText } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { markPinMode } from '../../../services/accounts/opening/accountKeys';
import {
  DB_PIN_NEEDS_ONLINE_MESSAGE,
  DB_UNOPENABLE_OFFLINE_MESSAGE,
} from '../../../services/accounts/opening/accountMessages';
import { openMarkersOf } from '../../../services/accounts/opening/openFailureOf';
import { forgetTriedKey, openWithTriedKey } from '../../../services/accounts/signIn/splitKeyConversion';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { devicePinService } from '../../../services/auth/unlock/devicePinService';
import { probeReachable } from '../../../services/http/probeReachable';
import type { PinLogin } from './PinLogin';

/**
 * Turns one try at opening the database into a verdict on the PIN, and applies that verdict to the
 * attempt. openWithSplitKey tries the key, judgeFailure sorts the error, and applySplitOpenOutcome
 * either sets flags on the PinLogin or puts the ending in the store. With 'opened', 'corrupt-key'
 * and 'redownload' the sign-in goes on; the other outcomes make it return. Only 'wrong-pin' counts
 * against the user, and it is what remains offline once the other explanations are ruled out. The
 * conversion in provePin shares judgeUnprovenOpen and planRedownload.
 */
export type SplitOpenOutcome =
  | 'opened'
  | 'another-account'
  | 'kept'
  | 'redownload'
  /** The server's key has to prove the PIN. */
  | 'corrupt-key'
  | 'needs-online'
  | 'inconclusive'
  | 'wrong-pin';

const log = logger.child('AuthStore');

export async function openWithSplitKey(login: PinLogin): Promise<SplitOpenOutcome> {
  try {
    await openWithTriedKey(() => databaseKeyService.setPin(login.pin));
  } catch (error) {
    // The key came from a PIN that nothing has proved, so it is dropped before the failure is
    // judged.
    forgetTriedKey();
    return judgeFailure(login, error);
  }
  // The lock knows a PIN only by the device's own hash.
  await devicePinService.setDevicePin(login.pin);
  // These writes wait for the open: a hash stored earlier would let the next sign-in accept this
  // PIN without proof. They stand outside the try, so a failure here is never judged as a failed
  // open.
  await devicePinService.setSecurityMethod('pin');
  await markPinMode('split still applies this session');
  return 'opened';
}

/**
 * The order of the checks is the rule: causes that say nothing about the PIN come first, and each
 * return keeps the later, weaker guesses from being reached.
 */
async function judgeFailure(login: PinLogin, error: unknown): Promise<SplitOpenOutcome> {
  const message = errorText(error);
  const { brevanAnotherAccountKept, brevanOpenFailure } = openMarkersOf(error);
  const note = (text: string) => log.note(`loginWithPin: ${text}`);
  const hasTimedOut = message.includes('DATABASE_OPEN_TIMEOUT');

  if (brevanAnotherAccountKept) {
    note("the shared slot holds another account's kept database — no verdict on the PIN");
    return 'another-account';
  }
  // An unreadable file fails with the right key as well, so neither the PIN nor the stored key is
  // blamed.
  if (isDatabaseFailureCode(brevanOpenFailure)) {
    note(`the database file could not be read (${brevanOpenFailure}) — kept, no key repair`);
    return 'kept';
  }
  if (message.includes('DATABASE_NOT_PROVISIONED')) {
    log.warn('loginWithPin: DB not provisioned — re-downloading without penalising the PIN attempt');
    return 'redownload';
  }
  if (message.includes('DATABASE_OPEN_UNPROVEN')) return judgeUnprovenOpen(login);
  // A full-length key behind the split flag means that flag and key disagree, so a failed open
  // can't be held against the PIN. That lookup runs only for DATABASE_OPEN_FAILED.
  const isKeyCorrupt =
    message.includes('DATABASE_KEY_CORRUPT') ||
    (message.includes('DATABASE_OPEN_FAILED') &&
      (await databaseKeyService.hasFullLengthKeyBehindSplitFlag()));
  if (isKeyCorrupt) {
    log.warn(
      'loginWithPin: persisted key state is corrupt — recovering via server key re-fetch instead of a wrong-PIN lockout',
    );
    return 'corrupt-key';
  }
  if (await isDownloadedDatabaseCorrupted()) {
    log.warn(
      `loginWithPin: downloaded DB is corrupted (${message}) — re-downloading without penalising the PIN attempt`,
    );
    return 'redownload';
  }
  // When the server can be reached, an unexplained failure isn't counted here but left to the
  // server's key. The time-out is remembered so that proveWithServerKey tries the fetched key
  // before storing it.
  if (await probeReachable()) {
    login.splitOpenTimedOut = hasTimedOut;
    log.warn(
      `loginWithPin: split-key DB open failed (${message}) — verifying the entered PIN against the server key`,
    );
    return 'corrupt-key';
  }
  // Offline, DATABASE_OPEN_TIMEOUT gives 'inconclusive' and leaves the attempts as they are, while
  // an unexplained DATABASE_OPEN_FAILED gives 'wrong-pin' and adds one.
  const verdict = hasTimedOut ? 'inconclusive, not a wrong PIN' : 'treating as wrong PIN';
  log.warn(`loginWithPin: split-key DB open failed (${message}) while offline — ${verdict}`);
  return hasTimedOut ? 'inconclusive' : 'wrong-pin';
}

/** The stored database opens without any key: only the server's key can tell whether the PIN is right. */
export async function judgeUnprovenOpen(login: PinLogin): Promise<'corrupt-key' | 'needs-online'> {
  // Later picks the messages in explainMissingKey if the server gives no key.
  login.unprovenSeen = true;
  const isOnline = await probeReachable();
  log.note(
    `loginWithPin: the stored database opens without the PIN's key — ${isOnline ? 'checking the PIN against the server key' : 'offline, not counted'}`,
  );
  return isOnline ? 'corrupt-key' : 'needs-online';
}

/** Gives whether the sign-in goes on. */
export async function applySplitOpenOutcome(login: PinLogin, outcome: SplitOpenOutcome): Promise<boolean> {
  switch (outcome) {
    case 'opened':
      login.opened = true;
      await login.acceptPin();
      return true;
    case 'corrupt-key':
      // No acceptPin here or for a redownload: the PIN is still unproved, and the wrong-PIN count
      // may be reset only once the server's key matches.
      login.recoverFromServerKey = true;
      return true;
    case 'redownload':
      planRedownload(login);
      return true;
    case 'another-account':
      login.stop({ error: ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE });
      return false;
    case 'kept':
      login.reportDatabaseBlocked('blocked-no-copy');
      return false;
    case 'needs-online':
      // The PIN stays unproved while offline, so the key service must not keep it; the attempt
      // isn't counted.
      databaseKeyService.clearMemory();
      login.stop({ error: DB_PIN_NEEDS_ONLINE_MESSAGE });
      return false;
    case 'inconclusive':
      login.stop({ error: DB_UNOPENABLE_OFFLINE_MESSAGE });
      return false;
    case 'wrong-pin':
      await login.countWrongPin();
      return false;
  }
}

/** Nothing on the device is left that could prove the PIN. */
export function planRedownload(login: PinLogin): void {
  // Only plans: the reset itself waits in proveWithServerKey until the server's key has matched
  // the PIN.
  databaseKeyService.setPin(login.pin);
  login.redownload = true;
  login.unprovenSeen = true;
}
