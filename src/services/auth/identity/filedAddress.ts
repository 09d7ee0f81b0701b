// The device files people's accounts under their e-mail address. The provider may give them another one later, and the old one
// to somebody else: whose accounts they are, only its own id of the person tells.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry, entryOwnerEmail, parseAccountList } from '../../accounts/records/accountLists';
import { aliasSupersededCredentials, loadAccountCredentials } from '../credentials/accountCredentials';
import { credentialSubject, type SessionCredentials } from '../credentials/SessionCredentials';
import { normalizeEmail } from './normalizeEmail';
import { emailClaimOf } from './tokenClaims';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;

const log = logger.child('SlotIdentity');

/** The address under which the accounts of this person are filed, or will be; given credentials with the present one. */
export async function filedAddressOf(credentials: SessionCredentials): Promise<string | undefined> {
  const { email } = credentials;
  const subject = credentialSubject(credentials);
  if (!email || !subject) return email;
  const lists = await Promise.all(
    [DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS].map((key) => secureStorage.get(key)),
  );
  const accounts = await Promise.all(
    lists.flatMap(parseAccountList).map(async (entry) => {
      const accountKey = accountKeyOfEntry(entry);
      const stash = await loadAccountCredentials(accountKey);
      return {
        accountKey,
        filedUnder: entryOwnerEmail(entry),
        owner: stash && credentialSubject(stash),
        latestAddress: normalizeEmail(emailClaimOf(stash?.idToken)),
      };
    }),
  );
  const address = normalizeEmail(email);
  const own = accounts.filter(({ owner }) => owner === subject);
  const [first] = own;
  if (first) {
    for (const { accountKey, latestAddress } of own) {
      if (latestAddress !== address) await noteLatestAddress(accountKey, credentials);
    }
    return own.some(({ filedUnder }) => filedUnder === address) ? email : first.filedUnder;
  }
  // Another id alone is no other person: some sign in with a password one day and by their employer's page the next.
  const isOfSomebodyElse = accounts.some(
    ({ filedUnder, latestAddress }) => filedUnder === address && latestAddress && latestAddress !== address,
  );
  return isOfSomebodyElse ? `${email} (${subject})` : email;
}

/** Sessions last for months: whoever gets the old address may come before its owner signs in again. */
async function noteLatestAddress(accountKey: string, credentials: SessionCredentials): Promise<void> {
  if (!credentials.accessToken) return;
  await aliasSupersededCredentials(accountKey, credentials).catch((error: unknown) => {
    log.note('the new address of an account’s owner could not be noted', error);
  });
}
