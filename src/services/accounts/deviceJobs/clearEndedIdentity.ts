// Clears every sign-in of a person whose last account on this device was wiped. An item whose owner can't be told is never
// cleared while other accounts are listed: the wipe then stays owed.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { loadAccountCredentials } from '../../auth/credentials/accountCredentials';
import { credentialSubject } from '../../auth/credentials/SessionCredentials';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { emailClaimOf, subClaimOf } from '../../auth/identity/tokenClaims';
import { auth0Service } from '../../auth/provider/auth0Service';
import { credentialOpensKeptFile } from '../../auth/unlock/biometricClearOwed';
import { biometricService } from '../../auth/unlock/biometricService';
import { markAccountRemoved } from '../markAccountRemoved';
import { accountKeyOfEntry, type DiscoveredAccount, entryOwnerEmail } from '../records/accountLists';
import { waitForCredentialWrites } from '../records/accountMarks';
import { fenceSupportSlotFor, forgetSupportOnlyIdentityStrict } from '../support/supportOnlyIdentities';
import { listedAccountsStrict } from './listedAccounts';

const { AUTH_TOKEN, BIOMETRIC_ENABLED, REFRESH_TOKEN, USER_EMAIL } = STORAGE_KEYS;

interface EndedIdentity {
  email: string;
  /** The accounts that stay. */
  listed: readonly DiscoveredAccount[];
}

/** Subjects of the credentials stashed for the accounts that stay. */
interface ListedSubjects {
  /** Owner e-mail by subject. */
  owners: Map<string, string>;
  /** Every account has a stash. */
  isComplete: boolean;
}

/**
 * The list is read once, and every step judges by that same snapshot. While the person still owns
 * a listed account nothing is touched, because the sign-ins are shared by all of a person's
 * accounts. A step that can't name an owner throws, which skips the steps after it. What earlier
 * steps cleared stays cleared, and a later run starts again from what is left.
 */
export async function clearEndedIdentity(
  email: string,
  { keepBiometric = false }: { keepBiometric?: boolean } = {},
): Promise<void> {
  const listed = await listedAccountsStrict();
  if (listed.some((entry) => entryOwnerEmail(entry) === email)) return;
  const ended = { email, listed };
  if (!keepBiometric) await clearBiometric(ended);
  await clearCredentialSlot(ended);
  await clearCachedTokens(ended);
  await fenceSupportSlotFor(email, markAccountRemoved);
  await waitForCredentialWrites();
  await forgetSupportOnlyIdentityStrict(email);
  clearSetAsideSignIns(ended);
  await clearSessionTokens(ended);
}

/** What names nobody belongs to the person only when nobody else is left. */
function belongsTo({ email, listed }: EndedIdentity, owner: string | null | undefined): boolean {
  // Only the owner is normalised here; `email` is compared as it stands and has to arrive in
  // normalised form. An owner of null is false with one account listed and true with none.
  const identity = normalizeEmail(owner);
  return identity ? identity === email : listed.length === 0;
}

async function clearBiometric(ended: EndedIdentity): Promise<void> {
  await biometricService.clearCredentials(async ({ owner }) => {
    if (await credentialOpensKeptFile()) return false;
    const isEnabled = (await preferencesStorage.earlyGetString(BIOMETRIC_ENABLED)) === 'true';
    // The stored e-mail stands in for a missing owner only while the biometric sign-in is switched
    // on.
    const holder = owner || (isEnabled ? await secureStorage.getStrict(USER_EMAIL) : null);
    if (holder) return belongsTo(ended, holder);
    // Unlike the other steps, this one throws even when no account is left: an enabled credential
    // without a name is not put down to the ended person.
    if (isEnabled) throw unknownOwner('biometric sign-in');
    return false;
  });
}

async function clearCredentialSlot(ended: EndedIdentity): Promise<void> {
  // A slot that can't be used is cleared without asking whose it is.
  if (!(await auth0Service.credentialsUsableStrict())) {
    await auth0Service.clearCredentialsStrict();
    return;
  }
  const holder = (await auth0Service.getSessionCredentials())?.email;
  if (!holder && ended.listed.length > 0) throw unknownOwner('sign-in');
  if (!belongsTo(ended, holder)) return;
  await auth0Service.clearCredentialsStrict();
  // Asked again after the clearing, so that a sign-in which survived it fails the wipe instead of
  // passing for removed.
  if (await auth0Service.credentialsUsableStrict()) {
    throw new Error("the removed account's sign-in could not be cleared from the device");
  }
}

async function clearCachedTokens(ended: EndedIdentity): Promise<void> {
  const entries = await auth0Service.listCachedTokenSubjects();
  if (entries.length === 0) return;
  const hasOthers = ended.listed.length > 0;
  const { owners, isComplete } = await readListedSubjects(ended.listed);
  const others = new Set(owners.keys());
  const slot = await auth0Service.getSessionCredentials();
  const slotSubject = slot && credentialSubject(slot);
  // The signed-in person's subject is protected too. With others listed, a slot without an e-mail
  // counts as somebody else's.
  if (slotSubject && hasOthers && !belongsTo(ended, slot.email)) others.add(slotSubject);

  // With subjects s1 and s2 cached and only s1 stashed for a listed account, s1 is skipped and s2
  // removed. If a listed account has no stash, s2 might be its own, so the loop throws. With
  // nobody listed, every entry goes.
  for (const { key, sub, raw } of entries) {
    if (sub && others.has(sub)) continue;
    if (hasOthers && (!sub || !isComplete)) throw unknownOwner('cached sign-in');
    // The raw value read above goes along with the key; a false answer means that the decision no
    // longer fits the entry.
    if (!(await auth0Service.removeCachedTokenEntry(key, raw))) {
      throw new Error('a cached sign-in changed while the wipe decided whose it was');
    }
  }
}

function clearSetAsideSignIns({ listed }: EndedIdentity): void {
  if (!auth0Service.hasQuarantinedCredentials()) return;
  // Nothing here tells an owner, so one listed account is enough to stop the purge.
  if (listed.length > 0) throw unknownOwner('set-aside sign-in');
  auth0Service.purgeQuarantinedCredentials();
  if (auth0Service.hasQuarantinedCredentials()) {
    throw new Error('the set-aside sign-in could not be cleared from the device');
  }
}

async function clearSessionTokens(ended: EndedIdentity): Promise<void> {
  const accessToken = await secureStorage.getStrict(AUTH_TOKEN);
  // A refresh token on its own still has to be dealt with.
  if (!accessToken && !(await secureStorage.getStrict(REFRESH_TOKEN))) return;
  const owner = emailClaimOf(accessToken) ?? (await ownerBySubject(ended, accessToken));
  if (!owner && ended.listed.length > 0) throw unknownOwner('session token');
  if (!belongsTo(ended, owner)) return;
  await secureStorage.remove(AUTH_TOKEN);
  await secureStorage.remove(REFRESH_TOKEN);
}

async function ownerBySubject(ended: EndedIdentity, token: string | null): Promise<string | undefined> {
  const subject = subClaimOf(token);
  if (!subject) return undefined;
  const { owners, isComplete } = await readListedSubjects(ended.listed);
  // Found by elimination: when every listed account has a stash and none has this subject, the
  // token is the ended person's. With a stash missing, the owner stays unknown.
  return owners.get(subject) ?? (isComplete ? ended.email : undefined);
}

async function readListedSubjects(listed: readonly DiscoveredAccount[]): Promise<ListedSubjects> {
  const owners = new Map<string, string>();
  let isComplete = true;
  for (const entry of listed) {
    const stash = await loadAccountCredentials(accountKeyOfEntry(entry), { strict: true });
    const subject = stash && credentialSubject(stash);
    if (subject) owners.set(subject, entryOwnerEmail(entry));
    if (!stash) isComplete = false;
  }
  return { owners, isComplete };
}

const unknownOwner = (what: string) =>
  new Error(`could not tell whose ${what} is stored; the removed account's may still be on the device`);
