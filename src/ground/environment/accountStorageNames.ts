// Names under which the device keeps what belongs to one account.

import { getAccountKey } from './environments';

/** The account's own form of a preference key; the open account's when none is named. */
export function envKey(key: string, accountKey?: string | null): string {
  return `${key}_${accountKey ?? getAccountKey()}`;
}

/** File name of an account's local database. */
export function dbFilenameForEnv(accountKey: string): string {
  return `vimalocalstore_${accountKey.replace(/[^a-zA-Z0-9~]/g, '_')}.db`;
}
