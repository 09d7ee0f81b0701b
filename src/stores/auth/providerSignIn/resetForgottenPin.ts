// The sign-in that follows a forgotten PIN. Somebody new to the device who takes it over hides the other accounts; when
// that sign-in leads nowhere, they come back.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { isKeystoreUnreachableError } from '../../../ground/storage/keystoreErrors';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { parkOpenWork } from '../../../services/accounts/leaving/closeAccount';
import { putAccountsAway } from '../../../services/accounts/leaving/deviceSwitch';
import { confirmSignInAsDifferentUser } from '../../../services/accounts/leaving/leavingDialogs';
import { UNREADABLE_DEVICE_MESSAGE } from '../../../services/accounts/opening/accountMessages';
import { type DiscoveredAccount, entryOwnerEmail } from '../../../services/accounts/records/accountLists';
import { parkPendingChangeCount } from '../../../services/accounts/records/parkedPendingCounts';
import { clearSlot } from '../../../services/accounts/selection/credentialSlot';
import {
  loadHiddenAccountsStrict,
  loadStoredAccountsStrict,
  persistDiscoveredEnvs,
  persistHiddenAccounts,
} from '../../../services/accounts/signIn/storedAccounts';
import { identityEmailOf } from '../../../services/auth/identity/identityEmailOf';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { useEnvPickerStore } from '../useEnvPickerStore';
import { type Admission, endSignIn, type ProviderSignIn } from './ProviderSignIn';

const log = logger.child('AuthStore');

/** Null when the sign-in was refused or given up. */
export async function resetForgottenPin({ store, credentials }: ProviderSignIn): Promise<Admission | null> {
  // Both lists are read before anything changes. The test for a known signer, the hiding and a
  // later undo all work from this one reading.
  const lists = await readDeviceAccounts('for a PIN reset — refusing rather than guessing');
  if (!lists) {
    endSignIn(store, { error: UNREADABLE_DEVICE_MESSAGE });
    return null;
  }
  const { shown, hidden } = lists;
  // Normalized because the comparison below is a strict equality with the owner email of each
  // entry.
  const signer = normalizeEmail(identityEmailOf(credentials.accessToken, credentials));
  // Hidden entries count too, so somebody whose account was put away earlier is still known here
  // and hides nobody.
  if ([...shown, ...hidden].some((entry) => entryOwnerEmail(entry) === signer)) {
    log.info('loginWithAuth0: forgot-PIN reset as an identity already on this device — nothing hidden');
    return {};
  }
  // With nothing shown there is nobody to hide: no question is asked, and the admission carries no
  // undo.
  if (shown.length === 0) return {};
  if (!(await confirmSignInAsDifferentUser())) {
    // Giving up is no failure, so the slot is emptied and the sign-in ends without an error
    // message.
    await clearSlot('a cancelled change of user');
    endSignIn(store, { error: null });
    return null;
  }

  // Unsynced work has to be parked while its account is still the current one, so before the
  // accounts are put away. With the database closed nothing can be counted, and the counter passed
  // here answers null instead of a number.
  if (databaseService.isReady()) await parkOpenWork();
  else if (isAccountKeyResolved()) await parkPendingChangeCount(getAccountKey(), async () => null);
  // Holds on to the lists as they were before the hiding. The caller gets it with the admission,
  // for a sign-in that fails later.
  const undo = (why: string) => putBack(shown, hidden, why);
  try {
    await putAccountsAway(shown, hidden);
  } catch (error) {
    // The hiding may have stopped halfway, so both lists are written again before the error goes
    // on to the caller.
    await undo('the accounts could not be hidden');
    throw error;
  }
  log.info(`loginWithAuth0: forgot-PIN reset as a new identity — hid ${shown.length} previous account(s)`);
  return { undo };
}

/**
 * Null when a list can't be read: then nobody can tell whose device this is, and the session of whoever signs in is put
 * away. Rejects when the keystore is out of reach, so that the user is told of it.
 */
export async function readDeviceAccounts(
  where: string,
): Promise<{ shown: DiscoveredAccount[]; hidden: DiscoveredAccount[] } | null> {
  try {
    return { shown: await loadStoredAccountsStrict(), hidden: await loadHiddenAccountsStrict() };
  } catch (error) {
    // Runs for both outcomes below, so the session is put away whether this rejects or gives null.
    await clearSlot('an unreadable device');
    // The cause is thrown instead of the error around it, so that callers meet the keystore error
    // itself.
    if (error instanceof Error && isKeystoreUnreachableError(error.cause)) throw error.cause;
    log.warn(`loginWithAuth0: could not read this device's accounts ${where}`, error);
    return null;
  }
}

/**
 * Restores the lists first and then drops what the failed sign-in left: the picker's state, the
 * slot and the bearer. A list that can't be written is only logged, so the cleaning up still
 * happens.
 */
async function putBack(
  shown: readonly DiscoveredAccount[],
  hidden: readonly DiscoveredAccount[],
  why: string,
): Promise<void> {
  try {
    await persistDiscoveredEnvs(shown);
    await persistHiddenAccounts(hidden);
    log.info(`loginWithAuth0: ${why} — put the previous account(s) back`);
  } catch (error) {
    log.warn('loginWithAuth0: could not put the previous accounts back after a failed reset', error);
  } finally {
    useEnvPickerStore.getState().clear();
  }
  await clearSlot('a failed reset');
  // A bearer that can't be removed is logged and doesn't replace the error that led here.
  await secureStorage.remove(STORAGE_KEYS.AUTH_TOKEN).catch((error: unknown) => {
    log.warn('loginWithAuth0: could not clear the stored bearer after a failed reset', error);
  });
}
