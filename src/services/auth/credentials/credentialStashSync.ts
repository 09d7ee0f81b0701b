// Copies the live credential into every stash of the same person, so that each of that person's accounts can be opened
// later without a new sign-in. A newer copy is never replaced by an older one.
import { type AccountKey, accountKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { type DiscoveredAccount, parseAccountList } from '../../accounts/records/accountLists';
import { currentWipeGeneration } from '../../accounts/records/accountMarks';
import { normalizeEmail } from '../identity/normalizeEmail';
import { issuedAtClaimOf } from '../identity/tokenClaims';
import {
  aliasSupersededCredentials,
  envLessAccountKey,
  loadAccountCredentials,
  stashAccountCredentials,
} from './accountCredentials';
import { credentialSubject, type SessionCredentials } from './SessionCredentials';

/**
 * Holds normalized addresses in module memory. An entry stays until `resumeCredentialStashSync` is
 * called for the same address, so each suppression needs its counterpart once the sign-out is
 * over.
 */
const suppressedEmails = new Set<string>();

/** Keeps a sign-out that removes this person's stashes from having them written again. */
export function suppressCredentialStashSync(email: string | null | undefined): void {
  const identity = normalizeEmail(email);
  if (identity) suppressedEmails.add(identity);
}

export function resumeCredentialStashSync(email: string | null | undefined): void {
  suppressedEmails.delete(normalizeEmail(email));
}

/**
 * The issue times decide when both tokens carry one and they differ: 5 beats 4, whatever the
 * expiry says. Otherwise the later `expiresAt` wins, a missing one counting as 0. With equal
 * values neither credential is newer, so the answer is false both ways round.
 */
export function isNewerCredential(a: SessionCredentials, b: SessionCredentials): boolean {
  const issuedAt = issuedAtClaimOf(a.accessToken);
  const otherIssuedAt = issuedAtClaimOf(b.accessToken);
  return issuedAt !== undefined && otherIssuedAt !== undefined && issuedAt !== otherIssuedAt
    ? issuedAt > otherIssuedAt
    : (a.expiresAt ?? 0) > (b.expiresAt ?? 0);
}

/** The parsed `DISCOVERED_ENVS_FULL` may be given when the caller has it. Failures of storage are thrown. */
export async function publishCredentialToStashes(
  credentials: SessionCredentials,
  discoveredAccounts?: readonly DiscoveredAccount[],
): Promise<void> {
  // Read before the first await and handed on with each write, so that a write can be told apart
  // as older than a wipe that happens while this function waits.
  const wipeGeneration = currentWipeGeneration();
  const email = normalizeEmail(credentials.email);
  // A function and not a stored answer: a sign-out can begin during any await below, so the loops
  // ask again before each stash.
  const isSuppressed = () => suppressedEmails.has(email);
  if (!email || !credentials.refreshToken || isSuppressed()) return;

  const accounts = [
    ...(discoveredAccounts ?? parseAccountList(await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL))),
    ...parseAccountList(await secureStorage.get(STORAGE_KEYS.HIDDEN_ACCOUNTS)),
  ];
  const keysOf = (isWanted: (owner: string) => boolean) =>
    accounts
      .filter(({ authEmail }) => isWanted(normalizeEmail(authEmail)))
      .map(({ env, authEmail }) => accountKeyFor(env, authEmail));

  const ownKeys = new Set(keysOf((owner) => owner === email));
  const envLessKey = envLessAccountKey(email);
  // The account lists don't yield this key. It joins only when a stash is already there and names
  // this person, so none is created here.
  const envLessStash = await loadAccountCredentials(envLessKey);
  if (envLessStash && normalizeEmail(envLessStash.email) === email) ownKeys.add(envLessKey);

  for (const key of ownKeys) {
    if (isSuppressed()) return;
    const stash = await loadAccountCredentials(key);
    // An account under the person's own address gets a stash even if it had none.
    if (!stash || isOutdated(stash, credentials)) {
      await stashAccountCredentials(key, credentials, wipeGeneration);
    }
  }

  // Accounts under other addresses may still be this person's, but that takes a subject to
  // establish. Without one the work ends with the own accounts.
  if (!credentialSubject(credentials)) return;
  const otherKeys = new Set<AccountKey>(keysOf((owner) => owner !== '' && owner !== email));
  for (const key of otherKeys) {
    if (isSuppressed()) return;
    if (ownKeys.has(key)) continue;
    const stash = await loadAccountCredentials(key);
    // Unlike above, a missing stash is not created: a different address alone doesn't show that
    // the account is this person's.
    if (stash && isOutdated(stash, credentials)) {
      await aliasSupersededCredentials(key, credentials, wipeGeneration);
    }
  }
}

function isOutdated(stash: SessionCredentials, credentials: SessionCredentials): boolean {
  const isSame =
    stash.refreshToken === credentials.refreshToken && stash.accessToken === credentials.accessToken;
  // A tie counts as outdated, so different tokens with equal times give way to the published ones.
  // Identical tokens are left alone, which spares a needless write.
  return !isSame && !isNewerCredential(stash, credentials);
}
