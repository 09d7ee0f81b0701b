// Which referenced records need not be asked for again by the open account, for the life of the app: deleted ones never,
// those that the server did not serve for an hour. Another account may be served them.

import { getAccountKey } from '../../../../ground/environment/environments';

const NOT_SERVED_MS = 60 * 60_000;

const markedUntil = new Map<string, number>();

const keyOf = (table: string, id: string): string => `${getAccountKey()} ${table}:${id.toLowerCase()}`;

export function markReferenceDeleted(table: string, id: string): void {
  markedUntil.set(keyOf(table, id), Number.POSITIVE_INFINITY);
}

export function markReferenceNotServed(table: string, id: string): void {
  markedUntil.set(keyOf(table, id), Date.now() + NOT_SERVED_MS);
}

export function isReferenceMarked(table: string, id: string): boolean {
  const key = keyOf(table, id);
  const until = markedUntil.get(key);
  if (until === undefined) return false;
  if (Date.now() < until) return true;
  markedUntil.delete(key);
  return false;
}
