// Whom this device knows: the owners of its accounts, shown or put away. Before anything of theirs could be touched
// they are read strictly, and a device that can't be read counts as naming somebody.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { type DiscoveredAccount, entryOwnerEmail } from '../records/accountLists';
import {
  loadHiddenAccounts,
  loadHiddenAccountsStrict,
  loadStoredAccounts,
  loadStoredAccountsStrict,
} from './storedAccounts';

const log = logger.child('AuthStore');

export async function deviceIdentities(): Promise<Set<string>> {
  return ownersOf([...(await loadStoredAccounts()), ...(await loadHiddenAccounts())]);
}

/** Rejects when a list can't be read or is damaged. */
export async function deviceIdentitiesStrict(): Promise<Set<string>> {
  return ownersOf([...(await loadStoredAccountsStrict()), ...(await loadHiddenAccountsStrict())]);
}

/** The device's only person, if there is exactly one. */
export async function soleDeviceIdentity(): Promise<string | undefined> {
  const identities = [...(await deviceIdentities())];
  return identities.length === 1 ? identities[0] : undefined;
}

/** Never rejects: every doubt is a yes. */
export async function deviceHasAnyRecordedName(): Promise<boolean> {
  try {
    if (normalizeEmail(await secureStorage.getStrict(STORAGE_KEYS.USER_EMAIL))) return true;
  } catch (error) {
    log.warn(
      'deviceHasAnyRecordedName: could not read the stored identity — assuming this device names someone',
      error,
    );
    return true;
  }
  try {
    return (await deviceIdentitiesStrict()).size > 0;
  } catch (error) {
    log.warn('deviceHasAnyRecordedName: could not read this device — assuming it names someone', error);
    return true;
  }
}

function ownersOf(entries: readonly DiscoveredAccount[]): Set<string> {
  return new Set(entries.map(entryOwnerEmail).filter((owner) => owner !== ''));
}
