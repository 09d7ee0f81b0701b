// Finds the people on this device who might be allowed to start a support session, with a token to ask the platform.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { loadAccountCredentials } from '../../auth/credentials/accountCredentials';
import { isNewerCredential } from '../../auth/credentials/credentialStashSync';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { auth0Service } from '../../auth/provider/auth0Service';
import { accountKeyOfEntry, type DiscoveredAccount, parseAccountList } from '../records/accountLists';
import { readSupportIdentities, supportOnlyAccountKey } from './supportOnlyIdentities';

/**
 * Caps the whole list, people with and without a token together.
 */
const MAX_CANDIDATES = 5;
/**
 * Places held back for remembered people, so that many tokens can't push them all out.
 */
const MAX_REMEMBERED_RESERVED = 2;
/**
 * Seconds that a stashed token must still have left, so that it doesn't run out while it is being
 * used.
 */
const FRESH_FOR_S = 60;

export interface SupportIdentityCandidate {
  /** Normalised e-mail. */
  identity: string;
  /**
   * Where the person's stashed credential was found; null when a live session has no stash.
   */
  accountKey: AccountKey | null;
  /** Access token; empty for a remembered identity. */
  jwt: string;
  source: 'live-slot' | 'stash' | 'remembered';
}

const log = logger.child('supportIdentity');

export async function listSupportIdentityCandidates(): Promise<SupportIdentityCandidate[]> {
  const roster = await readRoster();
  const remembered = await readSupportIdentities();
  // One person may own several accounts, so this can give several keys, in the order of the
  // roster.
  const keysOf = (identity: string) => [
    ...roster.filter((entry) => rosterOwner(entry) === identity).map(accountKeyOfEntry),
  ];

  const live = await readLiveCandidate(keysOf);
  const inRoster = new Set(roster.map(rosterOwner).filter((owner) => owner !== ''));
  // Roster people come first, then the remembered who aren't in the roster, so nobody appears
  // twice. The live person is left out because the slot has already given their token.
  const others: { identity: string; keys: AccountKey[]; isRemembered: boolean }[] = [
    ...[...inRoster].map((identity) => ({ identity, keys: keysOf(identity), isRemembered: false })),
    ...[...new Set(remembered)]
      .filter((identity) => !inRoster.has(identity))
      .map((identity) => ({ identity, keys: [supportOnlyAccountKey(identity)], isRemembered: true })),
  ].filter(({ identity }) => identity !== live?.identity);

  const withToken = live ? [live] : [];
  const withoutToken: SupportIdentityCandidate[] = [];
  for (const { identity, keys, isRemembered } of others) {
    const stashes = await readStashes(keys);
    // Stale tokens drop out before the comparison; among the rest a later key wins only when its
    // credential is newer.
    const freshest = stashes
      .filter(({ credentials }) => isFreshCredential(credentials))
      .reduce<Stash | null>(
        (best, stash) => (!best || isNewerCredential(stash.credentials, best.credentials) ? stash : best),
        null,
      );
    if (freshest) {
      const { accountKey, credentials } = freshest;
      withToken.push({ identity, accountKey, jwt: credentials.accessToken, source: 'stash' });
    } else if (isRemembered) {
      // A roster person without a fresh token is dropped. A remembered one stays, with an empty
      // token, as long as one stash is still good for signing in.
      const usable = stashes.find(({ credentials }) => canSignInWith(credentials));
      if (usable) {
        withoutToken.push({ identity, accountKey: usable.accountKey, jwt: '', source: 'remembered' });
      }
    }
  }
  // With four tokens and three remembered, two places are reserved: three tokens go in, the three
  // remembered follow, and the last cut to five drops the third of them. With no remembered
  // people, tokens may fill all five places.
  const reserved = Math.min(withoutToken.length, MAX_REMEMBERED_RESERVED);
  return [...withToken.slice(0, MAX_CANDIDATES - reserved), ...withoutToken].slice(0, MAX_CANDIDATES);
}

/** Changes when the answer of an earlier probe may no longer hold. */
export function rosterSignature(candidates: readonly SupportIdentityCandidate[]): string {
  // The order of the candidates and their tokens don't count: a live "b" beside "a" gives "b|a,b"
  // either way round. Sorting works on the mapped copy, so the caller's list keeps its order.
  const live = candidates.find(({ source }) => source === 'live-slot')?.identity ?? '';
  return `${live}|${candidates
    .map(({ identity }) => identity)
    .sort()
    .join(',')}`;
}

export function isFreshCredential({ accessToken, expiresAt }: SessionCredentials): boolean {
  if (!accessToken) return false;
  // Both sides are in seconds. At 1000 a token that expires at 1060 is already stale, one that
  // expires at 1061 is fresh. Without a numeric expiry the token counts as fresh.
  return typeof expiresAt !== 'number' || expiresAt > Date.now() / 1000 + FRESH_FOR_S;
}

/**
 * The address used for signing in goes before the environment's own, which serves only when the
 * first is missing or empty.
 */
export const rosterOwner = ({ env, authEmail }: DiscoveredAccount): string =>
  normalizeEmail(authEmail || env.ostrelEmail);

/**
 * A slot without a token or address gives null, and so does a failed read, so that the stashed
 * people can still be offered.
 */
async function readLiveCandidate(
  keysOf: (identity: string) => AccountKey[],
): Promise<SupportIdentityCandidate | null> {
  try {
    const slot = await auth0Service.getSessionCredentials();
    const identity = normalizeEmail(slot?.email);
    if (!slot?.accessToken || !identity) return null;
    // Roster keys are tried first; the support-only key counts only when none of them holds a
    // readable stash.
    const [stash] = await readStashes([...keysOf(identity), supportOnlyAccountKey(identity)]);
    return { identity, accountKey: stash?.accountKey ?? null, jwt: slot.accessToken, source: 'live-slot' };
  } catch (error) {
    log.warn('could not read the live credential', error);
    return null;
  }
}

interface Stash {
  accountKey: AccountKey;
  credentials: SessionCredentials;
}

/**
 * Keeps the order of the keys. A key with no credential, or an unreadable one, is skipped, so one
 * failure doesn't cost the person their other stashes.
 */
async function readStashes(keys: readonly AccountKey[]): Promise<Stash[]> {
  const stashes: Stash[] = [];
  for (const accountKey of keys) {
    try {
      const credentials = await loadAccountCredentials(accountKey);
      if (credentials) stashes.push({ accountKey, credentials });
    } catch (error) {
      log.warn('could not read a stashed credential', error);
    }
  }
  return stashes;
}

/** Where the slot can't be pointed at a stash, the person signs in again anyway. */
function canSignInWith({ accessToken, refreshToken }: SessionCredentials): boolean {
  // The refresh token matters only where the slot can be repointed; elsewhere an access token is
  // enough, even an expired one.
  return Boolean(accessToken && (refreshToken || !auth0Service.canRepointCredentialSlot()));
}

/**
 * Reads as empty on failure, which still leaves the live and the remembered people to be found.
 */
async function readRoster(): Promise<DiscoveredAccount[]> {
  try {
    return parseAccountList(await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL));
  } catch (error) {
    log.warn('could not read the account roster', error);
    return [];
  }
}
