// Makes sure that a record is on the wire from one push at a time. A hold that a push never settled is taken over after
// the hard limit of a run; pushes of a closed connection neither block nor are blocked by those of the next one.

import { SYNC_HARD_TIMEOUT_MS } from '../../../../config/constants';
import { EMPTY_ROW_SNAPSHOT, recordSentUnsettled } from '../rows/sentRows';

/** Stands for one push's claim on one record. */
export interface PushHold {
  readonly key: string;
}

interface HoldEntry {
  hold: PushHold;
  since: number;
  generation?: number;
  /** When the record went on the wire. */
  sentAt?: number;
}

export interface AcquireOptions {
  /** When the push began that takes the hold. */
  since?: number;
  /** The connection generation that the push works on. */
  generation?: number;
  /** Gets the age of the hold that is taken over. */
  onTakeover?: (ageMs: number) => void;
}

const entriesByKey = new Map<string, HoldEntry[]>();
const waitersByKey = new Map<string, Set<() => void>>();

const keyOf = (table: string, id: string): string => `${table}/${id}`;

/** Null while another push holds the record. */
export function acquirePushHold(table: string, id: string, options: AcquireOptions = {}): PushHold | null {
  const { since = Date.now(), generation, onTakeover } = options;
  const key = keyOf(table, id);
  const hold: PushHold = { key };
  const entries = entriesByKey.get(key);
  if (!entries) {
    entriesByKey.set(key, [{ hold, since, generation }]);
    return hold;
  }
  const isOlder = (a?: number, b?: number) => a !== undefined && b !== undefined && a < b;
  if (entries.some((entry) => isOlder(generation, entry.generation))) return null;
  const live = entries.filter((entry) => !isOlder(entry.generation, generation));
  const ages = live.map((entry) => Date.now() - entry.since);
  if (ages.some((age) => age < SYNC_HARD_TIMEOUT_MS)) return null;
  // Whatever the earlier push sent may still land.
  recordSentUnsettled(table, id, EMPTY_ROW_SNAPSHOT);
  if (ages.length > 0) onTakeover?.(Math.max(...ages));
  entriesByKey.set(key, [{ hold, since, generation }]);
  return hold;
}

/** Beside the hold of the push that has the record; the caller waits with `waitForOtherPushHolds`. */
export function addSharedPushHold(table: string, id: string, generation?: number): PushHold {
  const key = keyOf(table, id);
  const hold: PushHold = { key };
  entriesByKey.set(key, [...(entriesByKey.get(key) ?? []), { hold, since: Date.now(), generation }]);
  return hold;
}

export function releasePushHold(hold: PushHold): void {
  const rest = (entriesByKey.get(hold.key) ?? []).filter((entry) => entry.hold !== hold);
  if (rest.length > 0) entriesByKey.set(hold.key, rest);
  else entriesByKey.delete(hold.key);
  wakeWaiters(hold.key);
}

export const isPushHoldActive = (hold: PushHold): boolean => entryOf(hold) !== undefined;

/** To be called right before the record is sent; false when another push took it over. */
export function markPushHoldSent(hold: PushHold): boolean {
  const entry = entryOf(hold);
  if (!entry) return false;
  entry.sentAt = Date.now();
  wakeWaiters(hold.key);
  return true;
}

/** Ends when no other push holds the record, or the grace after the other one sent it has passed. */
export function waitForOtherPushHolds(hold: PushHold, graceMs: number): Promise<void> {
  const start = Date.now();
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      clearTimeout(timer);
      const others = (entriesByKey.get(hold.key) ?? []).filter((entry) => entry.hold !== hold);
      const deadline = Math.max(...others.map(({ sentAt = start }) => Math.max(start, sentAt) + graceMs));
      const isOver = !isPushHoldActive(hold) || others.length === 0;
      if (!isOver && Date.now() < deadline) {
        timer = setTimeout(look, deadline - Date.now());
        return;
      }
      if (!isOver) dropOtherEntries(hold);
      waitersByKey.get(hold.key)?.delete(look);
      resolve();
    };
    const waiters = waitersByKey.get(hold.key) ?? new Set();
    waitersByKey.set(hold.key, waiters.add(look));
    look();
  });
}

const entryOf = (hold: PushHold): HoldEntry | undefined =>
  entriesByKey.get(hold.key)?.find((entry) => entry.hold === hold);

function dropOtherEntries(hold: PushHold): void {
  const own = entryOf(hold);
  if (own) entriesByKey.set(hold.key, [own]);
}

function wakeWaiters(key: string): void {
  const waiters = waitersByKey.get(key);
  if (!waiters) return;
  for (const look of [...waiters]) look();
  if (waitersByKey.get(key)?.size === 0) waitersByKey.delete(key);
}
