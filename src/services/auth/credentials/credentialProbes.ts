// Looks at the stored tokens without using them: how many there are, whose they are, and whether a session can go on.
import { auth0SecureCache, readEntry, type StoredEntry } from '../provider/auth0SecureCache';
import { withCacheLock } from '../provider/clearFence';
import { countQuarantined, purgeExpiredQuarantine } from './credentialQuarantine';
import { bodySubject } from './keepRefreshToken';
import { CACHE_PREFIX, entryKindOf, storedKeys } from './tokenStore';

/** Every count is -1 when the entries could not be counted. */
export interface CacheCensus {
  token: number;
  user: number;
  other: number;
  quarantined: number;
}

export interface CachedTokenSubject {
  key: string;
  sub: string | null;
  /** The stored text: a removal names it, so that it never meets a newer entry. */
  raw: string;
}

export interface CredentialShape {
  /** Null when it can't be told. */
  hasRefreshToken: boolean | null;
  /** For logs: what each token entry holds. */
  shape: string;
}

/** Removes set-aside entries that are too old before it counts. */
export function cacheCensus(): CacheCensus {
  const census: CacheCensus = { token: 0, user: 0, other: 0, quarantined: 0 };
  try {
    purgeExpiredQuarantine();
    for (const key of storedKeys(CACHE_PREFIX)) census[entryKindOf(key)] += 1;
    census.quarantined = countQuarantined();
    return census;
  } catch {
    return { token: -1, user: -1, other: -1, quarantined: -1 };
  }
}

export async function listCachedTokenSubjects(): Promise<CachedTokenSubject[]> {
  const subjects: CachedTokenSubject[] = [];
  for (const key of tokenKeys()) {
    const { entry, stored } = await readEntry(key, { countsMisses: false, quarantines: false });
    if (stored !== null) subjects.push({ key, sub: bodySubject(entry?.body) ?? null, raw: stored });
  }
  return subjects;
}

/** Of all entries, as one text to compare with later; empty when none can be read. */
export async function storedRefreshTokens(): Promise<string> {
  const options = { countsMisses: false, quarantines: false };
  const readings = await Promise.all(tokenKeys().map((key) => readEntry(key, options)));
  return readings.flatMap(({ entry }) => entry?.body?.refresh_token ?? []).join(' ');
}

/** False when the entry changed since it was read as `raw`. */
export async function removeCachedTokenEntry(key: string, raw: string): Promise<boolean> {
  const storage = globalThis.localStorage;
  if (!storage) throw new Error('the Auth0 cache storage is unavailable');
  return withCacheLock(async () => {
    if (storage.getItem(CACHE_PREFIX + key) !== raw) return false;
    storage.removeItem(CACHE_PREFIX + key);
    return true;
  });
}

export async function probeCredentialShape(): Promise<CredentialShape> {
  if (!globalThis.localStorage) return { hasRefreshToken: null, shape: 'token=no-storage' };
  const results: string[] = [];
  for (const key of tokenKeys()) results.push(await probeEntry(key));
  if (results.length === 0) return { hasRefreshToken: null, shape: 'token=absent' };
  const isUnclear = results.includes('unreadable') || results.includes('probe-error');
  return {
    hasRefreshToken: results.includes('has-rt') || (isUnclear ? null : false),
    shape: results.map((result) => `token=${result}`).join(' '),
  };
}

/** Somebody is signed in and their session can go on. False also means that it can't be told from here. */
export async function holdsUsableSession(): Promise<boolean> {
  const [userKey] = storedKeys(CACHE_PREFIX).filter((key) => entryKindOf(key) === 'user');
  if (userKey === undefined || !(await probeCredentialShape()).hasRefreshToken) return false;
  return (await readEntry(userKey, { countsMisses: false, quarantines: false })).entry !== undefined;
}

async function probeEntry(key: string): Promise<string> {
  try {
    const entry = await auth0SecureCache.get<StoredEntry>(key);
    if (!entry) return 'unreadable';
    return entry.body?.refresh_token ? 'has-rt' : 'NO-RT';
  } catch {
    return 'probe-error';
  }
}

function tokenKeys(): string[] {
  return storedKeys(CACHE_PREFIX).filter((key) => entryKindOf(key) === 'token');
}
