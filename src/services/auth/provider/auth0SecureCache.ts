// Where the identity provider's client keeps its tokens: in local storage, sealed by the operating system's keystore,
// so that a session outlives the app's restart. What can't be sealed lives in memory until the page ends. An entry
// that can't be read for now stays; a stored refresh token is never lost to a save without one.
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { isDesktopWindow } from '../../../ground/platform/isDesktopWindow';
import { keystoreBridge } from '../../../ground/storage/KeychainShim';
import { type QuarantineReason, quarantineEntry } from '../credentials/credentialQuarantine';
import { bodySubject, keepRefreshToken, type TokenBody } from '../credentials/keepRefreshToken';
import { CACHE_PREFIX, entryKindOf, SEALED_PREFIX, storedKeys } from '../credentials/tokenStore';
import {
  type ClearSnapshot,
  isStale,
  isStrictClearRunning,
  trackedWrite,
  withCacheLock,
  writeSnapshot,
} from './clearFence';

export interface StoredEntry {
  body?: TokenBody;
  expiresAt?: number;
}

/** `stored` is the text in local storage; without an entry it can't be opened now. */
export interface EntryReading {
  entry?: StoredEntry;
  stored: string | null;
}

interface ReadOptions {
  /** Counts an unreachable keystore, so that callers can tell it from a missing session. */
  countsMisses: boolean;
  /** Sets aside what can never be opened. */
  quarantines: boolean;
}

const UNREACHABLE = { ok: false, reason: 'unavailable' } as const;

const log = logger.child('Auth0SecureCache');

const unsealedEntries = new Map<string, StoredEntry>();
let keystoreMisses = 0;
let hasLoggedUnsealed = false;

/** The cache interface of the identity provider's client. */
export const auth0SecureCache = {
  async get<T = unknown>(key: string): Promise<T | undefined> {
    const { entry } = await readEntry(key, { countsMisses: true, quarantines: true });
    return entry as T | undefined;
  },

  async set(key: string, entry: unknown): Promise<void> {
    if (isStrictClearRunning()) return;
    const snapshot = writeSnapshot();
    await trackedWrite(() => saveEntry(key, entry as StoredEntry, snapshot));
  },

  remove(key: string): void {
    globalThis.localStorage?.removeItem(CACHE_PREFIX + key);
    unsealedEntries.delete(key);
  },

  allKeys(): string[] {
    return [...new Set([...storedKeys(CACHE_PREFIX), ...unsealedEntries.keys()])];
  },
};

/**
 * The cache of one client. Once that is closed, what its requests still bring is stored nowhere. `mayBegin` is asked before
 * the first save; a no closes the cache.
 */
export function openSecureCache(mayBegin: () => boolean = () => true) {
  let isClosed = false;
  let hasBegun = false;
  return {
    ...auth0SecureCache,
    async set(key: string, entry: unknown): Promise<void> {
      if (!hasBegun && !isClosed) isClosed = !mayBegin();
      hasBegun = true;
      if (!isClosed) await auth0SecureCache.set(key, entry);
    },
    close(): void {
      isClosed = true;
    },
  };
}

/** How often the keystore was out of reach when a stored entry had to be read. */
export function keystoreUnavailableCount(): number {
  return keystoreMisses;
}

// --- Reading ------------------------------------------------------------------------------------

export async function readEntry(key: string, options: ReadOptions): Promise<EntryReading> {
  const stored = globalThis.localStorage?.getItem(CACHE_PREFIX + key) ?? null;
  const unsealed = unsealedEntries.get(key);
  if (unsealed || stored === null) return { entry: unsealed, stored };

  const snapshot = writeSnapshot();
  const opened = await openEntry(stored);
  if (typeof opened === 'object') return { entry: opened.entry, stored };
  if (opened === 'unreachable') {
    if (options.countsMisses) countKeystoreMiss();
  } else if (options.quarantines) {
    await quarantineEntry(key, stored, opened, snapshot);
  }
  return { stored };
}

async function openEntry(stored: string): Promise<{ entry: StoredEntry } | 'unreachable' | QuarantineReason> {
  let text = stored;
  if (stored.startsWith(SEALED_PREFIX)) {
    const keystore = keystoreBridge();
    if (!keystore) return isDesktopWindow() ? 'unreachable' : 'no-bridge';
    const answer = await keystore.decrypt(stored.slice(SEALED_PREFIX.length)).catch(() => UNREACHABLE);
    if (answer?.ok === false && answer.reason === 'unavailable') return 'unreachable';
    if (!answer?.ok || typeof answer.value !== 'string') return 'undecryptable';
    text = answer.value;
  }
  try {
    return { entry: JSON.parse(text) };
  } catch {
    return 'unparseable';
  }
}

function countKeystoreMiss(): void {
  keystoreMisses += 1;
  if (keystoreMisses > 1) return;
  log.note('OS keystore unavailable — keeping the stored session for the next attempt');
}

// --- Writing ------------------------------------------------------------------------------------

async function saveEntry(key: string, entry: StoredEntry, snapshot: ClearSnapshot): Promise<void> {
  const previous = needsPrevious(key, entry) ? await readPrevious(key, entry, snapshot) : null;
  const saved = previous
    ? { ...entry, body: keepRefreshToken(entry.body ?? {}, previous.entry?.body) }
    : entry;
  const sealed = await sealText(JSON.stringify(saved));
  if (isStale(snapshot)) return;
  await withCacheLock(async () => {
    if (isStale(snapshot)) return;
    const storage = globalThis.localStorage;
    const storageKey = CACHE_PREFIX + key;
    if (isReduced(entry)) {
      const stored = storage?.getItem(storageKey) ?? null;
      const isCurrent = previous?.entry?.body?.refresh_token === entry.body?.refresh_token;
      if (!isCurrent || stored !== previous?.stored || (stored !== null && !sealed)) return;
    }
    if (sealed && storage) {
      storage.setItem(storageKey, SEALED_PREFIX + sealed);
      unsealedEntries.delete(key);
    } else {
      unsealedEntries.set(key, saved);
      storage?.removeItem(storageKey);
    }
  });
}

/**
 * What the client saves when an access token has expired: the stored entry without that token. It says nothing new, so
 * it may only replace the entry it was made from, never one that a refresh has stored meanwhile.
 */
function isReduced({ body }: StoredEntry): boolean {
  return Boolean(body?.refresh_token) && !body?.access_token;
}

function needsPrevious(key: string, { body }: StoredEntry): boolean {
  return entryKindOf(key) === 'token' && !!body && !(body.refresh_token && bodySubject(body));
}

async function readPrevious(
  key: string,
  { body }: StoredEntry,
  snapshot: ClearSnapshot,
): Promise<EntryReading | null> {
  try {
    const previous = await readEntry(key, { countsMisses: false, quarantines: true });
    if (!body?.refresh_token && !previous.entry && previous.stored?.startsWith(SEALED_PREFIX)) {
      await quarantineEntry(key, previous.stored, 'displaced-by-rt-less-save', snapshot);
    }
    return previous;
  } catch {
    return null;
  }
}

/** Null when the keystore can't seal now; a plain browser has none. */
async function sealText(text: string): Promise<string | null> {
  const keystore = keystoreBridge();
  let reason = 'the keystore bridge is missing';
  try {
    const ciphertext = await keystore?.encrypt(text);
    if (ciphertext) return ciphertext;
    if (keystore) reason = 'bridge returned no ciphertext';
  } catch (error) {
    reason = errorMessage(error);
  }
  if (isDesktopWindow() && !hasLoggedUnsealed) {
    hasLoggedUnsealed = true;
    log.error(
      'OS keystore encryption is unavailable — the session is held in memory only for this run and ends with it',
      { reason },
    );
  }
  return null;
}
