// Remembers what was sent without an answer. A request that timed out may still land, so newer content of its row waits
// until it can't overwrite it any more. Also remembers for a short while what a submit's upload delivered.

import { API_REQUEST_TIMEOUT_MS } from '../../../../config/constants';
import type { SqlRow } from '../../../../database/base/types';
import { steadyNow } from '../../../../shared/time/steadyClock';
import { brevanPushSentWithin } from '../platform/brevanPushClient';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';

const PLATFORM_WINDOW_MS = 300_000;

/** What of a queue row was on the wire. */
export interface RowSnapshot {
  /** The queue row's id. */
  id: string;
  revision?: number;
  /** The `rowContentKey` of the row; absent while it isn't read yet. */
  content?: string;
}

export const EMPTY_ROW_SNAPSHOT: Readonly<RowSnapshot> = Object.freeze({ id: '' });

const unsettled = new Map<string, { rows: RowSnapshot[]; until: number }>();
const waitUntil = new Map<string, number>();
const delivered = new Map<string, Pick<RowSnapshot, 'id' | 'revision'> & { until: number }>();

/** Times here are those of `steadyNow`: a clock that is set back would hold rows for as long. */
const asDeviceTime = (time: number): number => time - steadyNow() + Date.now();

const keyOf = (table: string, id: string): string => `${table}/${id}`;

/** How long a request may still land after it was given up. */
export function pushHoldWindowMs(): number {
  const usesPlatform = brevanPushOrgIdIfEnabled() !== null || brevanPushSentWithin(PLATFORM_WINDOW_MS);
  return usesPlatform ? PLATFORM_WINDOW_MS : API_REQUEST_TIMEOUT_MS;
}

export function recordSentUnsettled(table: string, id: string, snapshot: RowSnapshot): void {
  const key = keyOf(table, id);
  const now = steadyNow();
  const known = unsettled.get(key);
  const open = known && now < known.until ? known : { rows: [], until: 0 };
  unsettled.set(key, {
    rows: [...open.rows.filter((row) => !isSameSnapshot(row, snapshot)), snapshot],
    until: Math.max(open.until, now + pushHoldWindowMs()),
  });
}

/** Sending the very same change again does no harm; anything else of the row waits. */
export function maySendRow(table: string, id: string, snapshot: RowSnapshot): boolean {
  const key = keyOf(table, id);
  waitUntil.delete(key);
  const record = unsettled.get(key);
  if (!record) return true;
  if (steadyNow() >= record.until) {
    unsettled.delete(key);
    return true;
  }
  const isRepeat = record.rows.every(
    (row) =>
      row.id === snapshot.id &&
      row.revision === snapshot.revision &&
      (snapshot.content === undefined || row.content === snapshot.content),
  );
  if (!isRepeat) waitUntil.set(key, record.until);
  return isRepeat;
}

/** Whether anything of the row may still land: only then does it matter what is sent. */
export const hasUnsettledRequest = (table: string, id: string): boolean =>
  unsettled.size > 0 && unsettled.has(keyOf(table, id));

/** Until when the row waits that was refused last; null when it doesn't. */
export function rowSendWaitUntil(table: string, id: string): number | null {
  const key = keyOf(table, id);
  const until = waitUntil.get(key);
  if (until === undefined) return null;
  if (until > steadyNow()) return asDeviceTime(until);
  waitUntil.delete(key);
  return null;
}

/** Until when the last of the rows waits that were refused; null when none does. */
export function rowsHeldUntil(): number | null {
  let latest = 0;
  for (const until of waitUntil.values()) latest = Math.max(latest, until);
  return latest > steadyNow() ? asDeviceTime(latest) : null;
}

export function remainingRowWaitMs(table: string, id: string, snapshot: RowSnapshot): number {
  if (maySendRow(table, id, snapshot)) return 0;
  return Math.max(0, (unsettled.get(keyOf(table, id))?.until ?? 0) - steadyNow());
}

/** A later refusal of this very change only says that the server has it. */
export function rememberDeliveredRow(
  table: string,
  id: string,
  { id: changeId, revision }: Pick<RowSnapshot, 'id' | 'revision'>,
): void {
  delivered.set(keyOf(table, id), { id: changeId, revision, until: steadyNow() + API_REQUEST_TIMEOUT_MS });
}

export function wasRowDelivered(
  table: string,
  id: string,
  { id: changeId, revision }: Pick<RowSnapshot, 'id' | 'revision'>,
): boolean {
  const key = keyOf(table, id);
  const record = delivered.get(key);
  if (record && steadyNow() >= record.until) {
    delivered.delete(key);
    return false;
  }
  return record?.id === changeId && record.revision === revision;
}

/** Equal for rows of equal content, whatever the order of their columns. */
export function rowContentKey(row: SqlRow): string {
  return JSON.stringify(Object.entries(row).sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0)));
}

const isSameSnapshot = (a: RowSnapshot, b: RowSnapshot): boolean =>
  a.id === b.id && a.revision === b.revision && a.content === b.content;
