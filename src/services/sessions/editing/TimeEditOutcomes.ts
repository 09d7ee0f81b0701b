// Remembers the times that the user gave a session, until the server's copy shows whether it kept them. A change that the
// server lost becomes a notice on the session. Storage failures never reach the callers.

import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import { singleFlight } from '../../../shared/calls/singleFlight';
import { parseDateMs } from '../../../shared/time/dates';

export const TIME_EDIT_OUTCOMES_KEY = 'sessions:time_edit_outcomes_v1';
/**
 * Two weeks, 1,209,600,000 ms. An edit and the notice it becomes each count from their own time,
 * so a notice raised on day 13 can show until day 27.
 */
export const TIME_EDIT_TTL_MS = 14 * 24 * 60 * 60_000;

export interface TimePeriod {
  readonly start: string | null;
  readonly end: string | null;
  /** Minutes */
  readonly duration: number | null;
}

/** As rows hold it. */
export interface StoredPeriod {
  readonly start?: unknown;
  readonly end?: unknown;
  readonly duration?: unknown;
}

interface TimeEdit {
  readonly period: TimePeriod;
  readonly at: number;
}

interface Outcomes {
  edits: Record<string, TimeEdit>;
  notices: Record<string, { readonly at: number }>;
}

const log = logger.child('TimeEditOutcomes');

let outcomes: Outcomes = { edits: {}, notices: {} };
let isRead = false;
/** Raised by every clear: what began before it must not bring anything back. */
let generation = 0;
const listeners = new Set<() => void>();

/**
 * Times that come out the same, such as 45 and '45' minutes, leave an earlier edit as it is. A
 * real change replaces the session's earlier edit and takes away its notice, which spoke of times
 * that no longer hold.
 */
export async function recordTimeEdit(
  sessionId: string,
  before: StoredPeriod,
  after: StoredPeriod,
): Promise<void> {
  const period = toTimePeriod(after);
  if (!isOn() || isSamePeriod(toTimePeriod(before), period)) return;
  const at = Date.now();
  await change(({ edits, notices }) => {
    edits[keyOf(sessionId)] = { period, at };
    delete notices[keyOf(sessionId)];
  });
}

export async function reconcileTimeEdit(
  sessionId: string,
  local: StoredPeriod,
  server: StoredPeriod,
  readAt: number,
): Promise<void> {
  if (!isOn()) return;
  await readOnce();
  const key = keyOf(sessionId);
  const edit = outcomes.edits[key];
  // A copy read before the edit can't contain it, so the edit waits for a newer one: made at 1000,
  // it ignores a readAt of 999 and is judged from 1000 on.
  if (!edit || !isFresh(edit) || edit.at > readAt) return;
  // When the device itself no longer holds the edited times, something else has replaced them, and
  // the edit goes without a notice.
  const isLost =
    isSamePeriod(toTimePeriod(local), edit.period) && !isSamePeriod(toTimePeriod(server), edit.period);
  if (isLost) log.warn('time edit not kept by the server', { sessionId });
  await change(({ edits, notices }) => {
    delete edits[key];
    if (isLost) notices[key] = { at: Date.now() };
  });
}

/**
 * Answers from memory without waiting, so it says false until the stored document is read. An
 * expired notice is hidden here and dropped at the next read from storage.
 */
export function hasTimeEditNotice(sessionId: string): boolean {
  const notice = outcomes.notices[keyOf(sessionId)];
  return isOn() && notice !== undefined && isFresh(notice);
}

export async function dismissTimeEditNotice(sessionId: string): Promise<void> {
  await change(({ notices }) => {
    delete notices[keyOf(sessionId)];
  });
}

/** Gives the function that ends the subscription. */
export function subscribeTimeEditOutcomes(listener: () => void): () => void {
  listeners.add(listener);
  void readOnce();
  return () => {
    listeners.delete(listener);
  };
}

export async function clearTimeEditOutcomes(): Promise<void> {
  generation += 1;
  outcomes = { edits: {}, notices: {} };
  // The empty state counts as read; otherwise a read started before the removal ends could bring
  // the old document back.
  isRead = true;
  notify();
  try {
    await deviceStorage.removeItem(TIME_EDIT_OUTCOMES_KEY);
  } catch (error) {
    log.warn('could not clear stored time edits', error);
  }
}

// --- The stored document --------------------------------------------------------------------------

const readStored = singleFlight(async () => {
  const startedAt = generation;
  let stored: Outcomes = { edits: {}, notices: {} };
  try {
    const { edits, notices } = JSON.parse((await deviceStorage.getItem(TIME_EDIT_OUTCOMES_KEY)) ?? '{}');
    stored = { edits: freshEntries(edits), notices: freshEntries(notices) };
  } catch (error) {
    log.warn('could not read stored time edits; starting empty', error);
  }
  if (generation !== startedAt) return;
  outcomes = stored;
  isRead = true;
  notify();
});

async function readOnce(): Promise<void> {
  if (!isRead) await readStored();
}

/**
 * Changes to single entries go through here. It waits for the stored document, or the save would
 * overwrite that with less, and gives up when a clear came meanwhile. Memory and listeners come
 * before the save, so after a failed save the change still holds until the app restarts.
 */
async function change(apply: (outcomes: Outcomes) => void): Promise<void> {
  const startedAt = generation;
  await readOnce();
  if (generation !== startedAt) return;
  apply(outcomes);
  notify();
  try {
    await deviceStorage.setItem(TIME_EDIT_OUTCOMES_KEY, JSON.stringify(outcomes));
  } catch (error) {
    log.warn('could not save time edits; kept in memory for this run', error);
  }
}

function notify(): void {
  // Goes over a copy, so a listener that unsubscribes or adds another doesn't disturb this round.
  for (const listener of [...listeners]) listener();
}

// --- Periods --------------------------------------------------------------------------------------

const isOn = () => featureFlagService.isEnabled('enableUnsavedTimeEditNotice');
const keyOf = (sessionId: string) => sessionId.toLowerCase();
const isFresh = ({ at }: { readonly at: number }) => Date.now() - at < TIME_EDIT_TTL_MS;

function freshEntries<Entry extends { readonly at: number }>(
  entries: Record<string, Entry> | undefined,
): Record<string, Entry> {
  return Object.fromEntries(Object.entries(entries ?? {}).filter(([, entry]) => isFresh(entry)));
}

function toTimePeriod({ start, end, duration }: StoredPeriod): TimePeriod {
  // Number(null) and Number('') are 0, which would pass for a length of no minutes; so they become
  // null, like text that is no number. '45' gives 45.
  const minutes = duration == null || duration === '' ? Number.NaN : Number(duration);
  return {
    start: start ? String(start) : null,
    end: end ? String(end) : null,
    duration: Number.isNaN(minutes) ? null : minutes,
  };
}

function isSamePeriod(first: TimePeriod, second: TimePeriod): boolean {
  return (
    parseDateMs(first.start) === parseDateMs(second.start) &&
    parseDateMs(first.end) === parseDateMs(second.end) &&
    first.duration === second.duration
  );
}
