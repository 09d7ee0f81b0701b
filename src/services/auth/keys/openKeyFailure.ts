// Why there is no key to open the local database with. The cause travels as a property of the error, so that it
// survives being wrapped.

export const OPEN_KEY_FAILURE_CAUSES = [
  'noKeyStored',
  'keychainUnreadable',
  'splitFullKeyPinMismatch',
  'splitNoPin',
  'lostSplitFlagNoPin',
] as const;
export type OpenKeyFailureCause = (typeof OPEN_KEY_FAILURE_CAUSES)[number];

export function databaseKeyUnavailableError(cause: OpenKeyFailureCause): Error {
  return Object.assign(new Error(`DATABASE_KEY_UNAVAILABLE (${cause})`), { openKeyCause: cause });
}

export function openKeyCauseOf(error: unknown): OpenKeyFailureCause | null {
  const cause = error instanceof Error && 'openKeyCause' in error ? error.openKeyCause : null;
  return OPEN_KEY_FAILURE_CAUSES.find((known) => known === cause) ?? null;
}

/** Copies the cause of one error onto the one that wraps it. */
export function withOpenKeyCause<T extends Error>(target: T, source: unknown): T {
  const openKeyCause = openKeyCauseOf(source);
  return openKeyCause ? Object.assign(target, { openKeyCause }) : target;
}
