// Sets stored tokens aside that can't be opened, instead of deleting them: for two weeks they can still be looked at.
import { logger } from '../../../ground/logger/logger';
import { type ClearSnapshot, isStale, withCacheLock } from '../provider/clearFence';
import { CACHE_PREFIX, SEALED_PREFIX, storedKeys } from './tokenStore';

const QUARANTINE_PREFIX = 'brevan_vima.auth0quarantine.';
const PURGE_INTERVAL_MS = 60 * 60_000;
const KEEP_MS = 14 * 24 * 60 * 60_000;

export type QuarantineReason = 'no-bridge' | 'undecryptable' | 'unparseable' | 'displaced-by-rt-less-save';

const log = logger.child('Auth0SecureCache');

let lastPurgeAt: number | null = null;

/** Does nothing when the entry changed, or the session was cleared, since it was read. */
export async function quarantineEntry(
  key: string,
  stored: string,
  reason: QuarantineReason,
  snapshot: ClearSnapshot,
): Promise<void> {
  if (isStale(snapshot)) return;
  await withCacheLock(async () => {
    const storageKey = CACHE_PREFIX + key;
    if (isStale(snapshot) || localStorage.getItem(storageKey) !== stored) return;
    const value = stored.startsWith(SEALED_PREFIX) ? stored : '';
    const record = JSON.stringify({ reason, at: new Date().toISOString(), value });
    let outcome = 'ciphertext quarantined';
    try {
      localStorage.setItem(QUARANTINE_PREFIX + key, record);
    } catch {
      outcome = 'quarantine write FAILED, value destroyed';
    }
    localStorage.removeItem(storageKey);
    log.warn(`dropped auth0 cache entry '${key}' (${reason}) — ${outcome}`);
  });
}

export function countQuarantined(): number {
  return storedKeys(QUARANTINE_PREFIX).length;
}

export function hasQuarantinedCredentials(): boolean {
  return countQuarantined() > 0;
}

/** Gives how many records there were. */
export function purgeQuarantinedCredentials(): number {
  const keys = storedKeys(QUARANTINE_PREFIX);
  for (const key of keys) localStorage.removeItem(QUARANTINE_PREFIX + key);
  if (keys.length > 0) log.note(`purged ${keys.length} quarantined auth0 cache slot(s)`);
  return keys.length;
}

/** Removes records that are too old, at most once an hour. */
export function purgeExpiredQuarantine(): void {
  const now = Date.now();
  if (lastPurgeAt !== null && now - lastPurgeAt < PURGE_INTERVAL_MS) return;
  lastPurgeAt = now;
  for (const key of storedKeys(QUARANTINE_PREFIX)) {
    const movedAt = readMovedAt(localStorage.getItem(QUARANTINE_PREFIX + key));
    if (!(now - movedAt < KEEP_MS)) localStorage.removeItem(QUARANTINE_PREFIX + key);
  }
}

/** Not a number when the record can't be read. */
function readMovedAt(record: string | null): number {
  try {
    return Date.parse(JSON.parse(record ?? '').at);
  } catch {
    return Number.NaN;
  }
}
