// Finds out whether the PIN is right: by the device's own hash, or, where earlier versions stored only part of the
// database key, by opening the database with the key that the PIN completes.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import {
  DB_OPEN_TIMEOUT_STREAK_LIMIT,
  getDbOpenTimeoutStreak,
} from '../../../database/base/dbOpenTimeoutStreak';
import { ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { isDownloadedDatabaseCorrupted } from '../../../database/files/isDownloadedDatabaseCorrupted';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  completeSplitConversionWithPin,
  getPendingSplitConversion,
  type PendingSplitConversion,
} from '../../../services/accounts/signIn/splitKeyConversion';
import { checkDevicePin } from '../../../services/accounts/signIn/wrongPins';
import { slotHolderEmail } from '../../../services/auth/identity/slotIdentity';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { devicePinService } from '../../../services/auth/unlock/devicePinService';
import {
  applySplitOpenOutcome,
  judgeUnprovenOpen,
  openWithSplitKey,
  planRedownload,
} from './openWithSplitKey';
import type { PinLogin } from './PinLogin';

/**
 * Chooses how the PIN is judged and records the result on the PinLogin. The device's hash decides,
 * unless a completed account has no hash and its key is split or awaits conversion; then opening
 * the database decides. A pending conversion is tried on both paths, but after an accepted hash an
 * unproven or rejected key no longer speaks against the PIN. An answer of true can still leave the
 * proof to the server's key, through the flags that signIn reads next.
 */
const log = logger.child('AuthStore');

/** Gives whether the sign-in goes on. */
export async function provePin(login: PinLogin, completed: boolean): Promise<boolean> {
  const pending = await getPendingSplitConversion();
  // For example, completed with no device PIN, nothing pending and a split key gives true. Without
  // a completed sync it is false even for a split key, and the hash is asked.
  const needsDatabaseProof =
    completed &&
    !(await devicePinService.hasDevicePin()) &&
    (pending !== null || (await databaseKeyService.isSplit()));

  if (!needsDatabaseProof) {
    if (!(await checkDevicePin(login.pin, 'loginWithPin'))) {
      await login.countWrongPin();
      return false;
    }
    // Must be set before any open: only with it does reportDatabaseBlocked hold a retry with this
    // PIN when storage is full.
    login.pinProvedByHash = true;
    await login.acceptPin();
    // A sign-out forgets who signed in last: the PIN speaks for nobody any more.
    const person = (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)) || (await slotHolderEmail());
    if (person) login.proof.speakFor(person);
    const reason = 'PIN accepted but the active account has no DB — showing the account picker';
    // With no stored accounts the picker isn't shown, and the sign-in goes on without a database.
    if (!completed && (await login.showPickerInstead(reason))) return false;
  }
  if (pending) return convertSplitKey(login, pending, needsDatabaseProof);
  return needsDatabaseProof ? applySplitOpenOutcome(login, await openWithSplitKey(login)) : true;
}

async function convertSplitKey(
  login: PinLogin,
  pending: PendingSplitConversion,
  needsDatabaseProof: boolean,
): Promise<boolean> {
  // At the limit the open isn't tried again. A PIN that the hash accepted is exempt and still gets
  // its conversion.
  if (needsDatabaseProof && getDbOpenTimeoutStreak() >= DB_OPEN_TIMEOUT_STREAK_LIMIT) {
    login.routeToPasswordAfterTimeouts();
    return false;
  }
  const outcome = await completeSplitConversionWithPin(pending, login.pin, 'loginWithPin');
  switch (outcome) {
    case 'converted':
      login.opened = true;
      await login.acceptPin();
      return true;
    case 'locked':
      login.reportDatabaseBlocked('blocked-no-copy');
      return false;
    case 'another-account':
      login.stop({ error: ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE });
      return false;
    case 'timeout':
      // Below the limit, and unless storage is to blame, fromCompletion swaps in the message for a
      // time-out that a wrong PIN could also have caused.
      login.noteOpenTimeout({ fromCompletion: true });
      return false;
    case 'no-db':
    case 'unprovable-pin':
      await leaveForPicker(login, outcome);
      return false;
    case 'unproven':
      // After an accepted hash this is true at once with opened still false, so signIn tries
      // openForPin if the sync was completed.
      return !needsDatabaseProof || applySplitOpenOutcome(login, await judgeUnprovenOpen(login));
    case 'failed':
      // Without a hash, a rejected key counts as a wrong PIN unless the file itself proves
      // corrupt.
      return !needsDatabaseProof || judgeRejectedKey(login);
  }
}

/** Nobody is to blame for a PIN that nothing here could prove. */
async function leaveForPicker(login: PinLogin, outcome: string): Promise<void> {
  const reason = `split conversion cannot be completed by a PIN (${outcome})`;
  log.warn(`loginWithPin: ${reason} — routing to the picker, not counting a PIN attempt`);
  if (await login.showPickerInstead(reason)) return;
  // showPickerInstead changes nothing when no account is stored, so the loading state has to be
  // ended here.
  login.stop({ needsPinEntry: false, isAuthenticated: false, error: null });
}

async function judgeRejectedKey(login: PinLogin): Promise<boolean> {
  if (!(await isDownloadedDatabaseCorrupted())) {
    await login.countWrongPin();
    return false;
  }
  log.warn('loginWithPin: the DB file is corrupt — re-downloading without penalising the PIN attempt');
  planRedownload(login);
  return true;
}
