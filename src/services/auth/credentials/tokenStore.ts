// The stored form of the identity client's token entries: local storage, sealed by the host's keystore. Nothing is
// ever written there in clear.

export const CACHE_PREFIX = 'brevan_vima.auth0cache.';
export const SEALED_PREFIX = 'enc:v1:';

/** The names under the prefix, without it. */
export function storedKeys(prefix: string): string[] {
  const storage = globalThis.localStorage;
  if (!storage) return [];
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')
    .filter((key) => key.startsWith(prefix))
    .map((key) => key.slice(prefix.length));
}

export type EntryKind = 'token' | 'user' | 'other';

/** A token entry's key is a marker, the client id, the audience and the scope. */
export function entryKindOf(key: string): EntryKind {
  if (key.endsWith('::@@user@@')) return 'user';
  return key.split('::').length === 4 ? 'token' : 'other';
}
