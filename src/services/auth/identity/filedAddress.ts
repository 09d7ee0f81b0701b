// The device files people's accounts under their e-mail address. Whoever gets another one keeps them: the provider's own id
// of the person stays the same.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry, entryOwnerEmail, parseAccountList } from '../../accounts/records/accountLists';
import { loadAccountCredentials } from '../credentials/accountCredentials';
import { credentialSubject, type SessionCredentials } from '../credentials/SessionCredentials';
import { normalizeEmail } from './normalizeEmail';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;

/** The address under which the accounts of this person are filed, or will be; given credentials with the present one. */
export async function filedAddressOf(credentials: SessionCredentials): Promise<string | undefined> {
  const { email } = credentials;
  const subject = credentialSubject(credentials);
  if (!email || !subject) return email;
  const lists = [DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS].map((key) => secureStorage.get(key));
  const entries = (await Promise.all(lists)).flatMap(parseAccountList);
  const address = normalizeEmail(email);
  if (entries.some((entry) => entryOwnerEmail(entry) === address)) return email;
  for (const entry of entries) {
    const stash = await loadAccountCredentials(accountKeyOfEntry(entry));
    if (stash && credentialSubject(stash) === subject) return entryOwnerEmail(entry);
  }
  return email;
}
