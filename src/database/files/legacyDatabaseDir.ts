// Phones of an older version can hold databases in a directory of their own. The desktop window and the browser have
// none, so that nothing is to be adopted or marked here; signing out calls the second one on every platform alike.

/** For callers outside this program. */
export async function adoptLegacyDatabaseDir(): Promise<void> {}

export async function markLegacyCopiesSignedOut(_accountKeys?: readonly string[]): Promise<void> {}
