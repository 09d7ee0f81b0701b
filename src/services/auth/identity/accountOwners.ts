// Proves who owns an account on this device, from the stored account lists and the stashed credentials. Where they
// contradict each other nobody is the owner, and what couldn't be read in time proves nothing.
import { ACCOUNT_KEY_SEP, type AccountKey, accountKeyFor, emailSlug } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  parseAccountListStrict,
} from '../../accounts/records/accountLists';
import { loadAccountCredentials } from '../credentials/accountCredentials';
import { credentialSubject, type SessionCredentials } from '../credentials/SessionCredentials';
import { withDeadline } from '../provider/withDeadline';
import { normalizeEmail } from './normalizeEmail';

/**
 * The default time for a whole call of resolveAccountOwners, shared by all its reads and not
 * granted per account.
 */
export const CHECK_TIMEOUT_MS = 10_000;

/**
 * "unrecorded" means that everything was read and no address was found. It differs from
 * "incomplete" in its effect: matcherOf then goes by the slug in the account key, while
 * "incomplete" matches nobody.
 */
export type OwnerVerdict =
  | { kind: 'exact'; address: string }
  /** The stored lists name more than one address. */
  | { kind: 'ambiguous' }
  /** Something needed couldn't be read in time. */
  | { kind: 'incomplete' }
  | { kind: 'unrecorded' };

export interface OwnerOptions {
  /** In milliseconds since the epoch; does not count for strict reading. */
  deadline?: number;
  signal?: AbortSignal;
  /** Rejects when something can't be read, instead of giving "incomplete". */
  strict?: boolean;
  /** Stands in for the stored e-mail of the person signed in. */
  singleLoginOwner?: string | null;
}

export type OwnerMatcher = (email: string | null | undefined) => boolean;

/** Undefined when there was no answer in time. */
type Read = <T>(promise: Promise<T>) => Promise<T | undefined>;

const log = logger.child('SlotIdentity');

/**
 * Reads both account lists once, then settles the keys one after another against the same entries
 * and the same deadline. With strict reading neither deadline nor signal is applied, and a failed
 * read rejects the whole call.
 */
export async function resolveAccountOwners(
  accountKeys: readonly AccountKey[],
  options: OwnerOptions = {},
): Promise<Map<AccountKey, OwnerVerdict>> {
  const { deadline = Date.now() + CHECK_TIMEOUT_MS, signal, strict } = options;
  const read: Read = strict ? (promise) => promise : (promise) => withDeadline(promise, deadline, signal);
  const lists = await read(
    Promise.all([
      readAccountListStrict(STORAGE_KEYS.DISCOVERED_ENVS_FULL),
      readAccountListStrict(STORAGE_KEYS.HIDDEN_ACCOUNTS),
    ]),
  );
  if (!lists) return new Map(accountKeys.map((key) => [key, { kind: 'incomplete' }]));

  const entries = lists.flat();
  // Read only when an account gets that far, and then once for all of them, because the promise is
  // kept. A given singleLoginOwner of null counts as the answer that there is nobody; only
  // undefined leads to the stored address.
  let singleLogin: Promise<string | null | undefined> | undefined;
  const readSingleLogin = () => {
    singleLogin ??=
      options.singleLoginOwner === undefined
        ? read(secureStorage.getStrict(STORAGE_KEYS.USER_EMAIL))
        : Promise.resolve(options.singleLoginOwner);
    return singleLogin;
  };
  const owners = new Map<AccountKey, OwnerVerdict>();
  for (const key of accountKeys) owners.set(key, await resolveOwner(key, entries, read, readSingleLogin));
  return owners;
}

/**
 * Asks the sources in order: list entries with an address, the account's own stash, the single
 * stored login, and last the address kept with an environment. The first that proves something
 * decides. A read that ran out of time ends the search as "incomplete", so that a later source
 * can't decide in place of one that wasn't heard.
 */
async function resolveOwner(
  key: AccountKey,
  entries: readonly DiscoveredAccount[],
  read: Read,
  readSingleLogin: () => Promise<string | null | undefined>,
): Promise<OwnerVerdict> {
  // Entries from the visible and the hidden list count alike. The same address in both is one
  // address, two different ones make the account ambiguous.
  const listed = addressesOf(
    entries.filter((entry) => entry.authEmail && accountKeyOfEntry(entry) === key).map((e) => e.authEmail),
  );
  if (listed.length > 1) {
    log.note(
      'stored accounts give this account key more than one address — none of them can prove its owner',
    );
  }
  if (listed.length > 0) return verdictFor(listed);

  const stash = await read(loadAccountCredentials(key, { strict: true }));
  if (stash === undefined) return { kind: 'incomplete' };
  // A stash whose address doesn't fit the key's slug proves nothing, and the search goes on.
  if (stash && emailMatchesAccountKey(stash.email, key)) return verdictFor(addressesOf([stash.email]));

  const singleLogin = await readSingleLogin();
  if (singleLogin === undefined) return { kind: 'incomplete' };
  const nameless = entries.filter((entry) => !entry.authEmail);
  // A fitting slug isn't enough for the single login. The address must also yield this very key
  // with a listed environment that has no address, or the key must be that of the open account,
  // which is only asked for once it is resolved.
  if (singleLogin && emailMatchesAccountKey(singleLogin, key)) {
    const isListed = nameless.some(({ env }) => accountKeyFor(env, singleLogin) === key);
    const isOpen = isAccountKeyResolved() && key === getAccountKey();
    if (isListed || isOpen) return verdictFor(addressesOf([singleLogin]));
  }

  // Older sessions kept the address with the environment.
  const olderAddresses = nameless.map(({ env }) => [env, env.ostrelEmail ?? ''] as const);
  return verdictFor(
    addressesOf(
      olderAddresses
        .filter(([env, email]) => email && accountKeyFor(env, email) === key)
        .map(([, email]) => email),
    ),
  );
}

/** Who may act for the account, by e-mail address. */
export async function ownerMatcherFor(accountKey: AccountKey, options?: OwnerOptions): Promise<OwnerMatcher> {
  const owners = await resolveAccountOwners([accountKey], options);
  return matcherOf(accountKey, owners.get(accountKey));
}

/**
 * Only "exact" compares whole addresses, after normalising both sides. A missing verdict is
 * treated like "unrecorded".
 */
export function matcherOf(accountKey: AccountKey, owner: OwnerVerdict | undefined): OwnerMatcher {
  switch (owner?.kind) {
    case 'exact':
      return (email) => normalizeEmail(email) === owner.address;
    case 'ambiguous':
    case 'incomplete':
      return () => false;
    default:
      return (email) => emailMatchesAccountKey(email, accountKey);
  }
}

export interface OwnerStash {
  creds: SessionCredentials;
  key: AccountKey;
}

/** A credential of the owner, stashed under this account or another one of the same person. Reads strictly. */
export async function findOwnerStash(
  accountKey: AccountKey,
  matcher: OwnerMatcher,
): Promise<OwnerStash | null> {
  // The account's own stash comes first; the list is read only if that one is absent or belongs to
  // somebody else.
  const own = await loadAccountCredentials(accountKey, { strict: true });
  if (own && matcher(own.email)) return { creds: own, key: accountKey };
  for (const entry of await readAccountListStrict(STORAGE_KEYS.DISCOVERED_ENVS_FULL)) {
    const key = accountKeyOfEntry(entry);
    // The entry's address is checked before its stash is loaded, and the stash's address once more
    // afterwards, because the two are stored apart and can differ.
    if (key === accountKey || !matcher(entry.authEmail)) continue;
    const creds = await loadAccountCredentials(key, { strict: true });
    if (creds && matcher(creds.email)) return { creds, key };
  }
  return null;
}

/**
 * A credential whose address doesn't match can still belong to the owner if its subject equals
 * that of a stash which the matcher accepts. With an "ambiguous" or "incomplete" owner the matcher
 * accepts no stash, so the result is false, as it is when the stashes can't be read.
 */
export async function credentialBelongsToAccount(
  accountKey: AccountKey,
  credentials: SessionCredentials,
): Promise<boolean> {
  const matcher = await ownerMatcherFor(accountKey);
  if (matcher(credentials.email)) return true;
  const subject = credentialSubject(credentials);
  if (!subject) return false;
  const stash = await findOwnerStash(accountKey, matcher).catch(() => null);
  return stash !== null && credentialSubject(stash.creds) === subject;
}

/** The first account that isn't provably this person's. Rejects when the stored lists can't be read. */
export async function findAccountOwnedByOther(
  email: string,
  accountKeys: readonly AccountKey[],
  options: Pick<OwnerOptions, 'singleLoginOwner'> = {},
): Promise<AccountKey | null> {
  const address = normalizeEmail(email);
  const owners = await resolveAccountOwners([...new Set(accountKeys)], { ...options, strict: true });
  // The map keeps the order in which the keys were given, so "first" refers to the caller's list.
  // An "unrecorded" account is passed over: it takes another recorded address or a contradiction
  // to be returned.
  for (const [key, owner] of owners) {
    if (owner.kind === 'ambiguous' || (owner.kind === 'exact' && owner.address !== address)) return key;
  }
  return null;
}

/**
 * The separator is part of the comparison, so the slug "ann" doesn't fit a key that ends in
 * "joann". An empty slug is refused, since a missing address would otherwise fit a key that ends
 * in the separator.
 */
export function emailMatchesAccountKey(email: string | null | undefined, accountKey: AccountKey): boolean {
  const slug = emailSlug(email ?? '');
  return slug !== '' && accountKey.endsWith(ACCOUNT_KEY_SEP + slug);
}

async function readAccountListStrict(listKey: string): Promise<DiscoveredAccount[]> {
  return parseAccountListStrict(await secureStorage.getStrict(listKey), listKey);
}

/**
 * Normalised before duplicates are removed, so two spellings of one address don't make an account
 * ambiguous.
 */
function addressesOf(emails: readonly (string | null | undefined)[]): string[] {
  return [...new Set(emails.map(normalizeEmail).filter((email) => email !== ''))];
}

function verdictFor(addresses: readonly string[]): OwnerVerdict {
  const [address] = addresses;
  if (address === undefined) return { kind: 'unrecorded' };
  return addresses.length > 1 ? { kind: 'ambiguous' } : { kind: 'exact', address };
}
