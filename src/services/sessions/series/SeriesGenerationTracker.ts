// Remembers series that were just created until the server has made their sessions, so that the user hears when they are
// there. One list serves the whole device; no failure of it reaches a caller.
import type { AccountKey } from '../../../config/environmentKeys';
import { getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { type RecurringSeries, recurringScheduleService } from './recurringScheduleService';

export interface SeriesToTrack {
  readonly seriesIds: readonly string[];
  readonly patientId: string;
  /** The number of sessions that the user was told; null when none was. */
  readonly count: number | null;
}

interface TrackedSeries extends SeriesToTrack {
  /** Where the series was created; it is looked up nowhere else. */
  readonly apiBase: string | null;
  /** Who is to hear of it; older entries don't say. */
  readonly accountKey?: AccountKey;
  readonly trackedAt: number;
}

export type EndedGeneration =
  | { readonly state: 'complete'; readonly count: number | null }
  /** Some sessions could not be made. */
  | { readonly state: 'stalled' };

const TRACKED_SERIES_KEY = 'sessions:series_generation_v1';
const GIVEN_UP_AFTER_MS = 24 * 60 * 60_000;

const log = logger.child('SeriesGenerationTracker');
const inOrder = createSerialQueue();
let isChecking = false;
/** Raised by every clear: a check that began before it writes nothing. */
let clearCount = 0;

export async function trackSeriesGeneration({ seriesIds, patientId, count }: SeriesToTrack): Promise<void> {
  const entry: TrackedSeries = {
    seriesIds,
    patientId,
    count,
    apiBase: getBrevanApiBaseUrl() || null,
    accountKey: getAccountKey(),
    trackedAt: Date.now(),
  };
  await inOrder(async () => save([...(await read()), entry]));
}

/**
 * Gives the generations that have ended since the last check. `tell` answers whether the user has heard of them: until then
 * they are not forgotten.
 */
export async function checkTrackedSeries(
  tell: (ended: readonly EndedGeneration[]) => Promise<boolean> = async () => true,
): Promise<EndedGeneration[]> {
  if (isChecking) return [];
  isChecking = true;
  const clearsBefore = clearCount;
  try {
    const tracked = await inOrder(read);
    const ended: EndedGeneration[] = [];
    const endedKeys: string[] = [];
    const removed = new Set<string>();
    for (const entry of tracked) {
      const end = isOfOpenAccount(entry) ? await findEnd(entry) : null;
      if (end) {
        ended.push(end);
        endedKeys.push(keyOf(entry));
      } else if (Date.now() - entry.trackedAt >= GIVEN_UP_AFTER_MS) removed.add(keyOf(entry));
    }
    if (clearCount !== clearsBefore) return [];
    if (ended.length > 0 && (await tell(ended))) for (const key of endedKeys) removed.add(key);
    if (removed.size > 0) {
      await inOrder(async () => {
        if (clearCount !== clearsBefore) return;
        await save((await read()).filter((entry) => !removed.has(keyOf(entry))));
      });
    }
    log.info('tracked series checked', { ended: ended.length, remaining: tracked.length - removed.size });
    return ended;
  } finally {
    isChecking = false;
  }
}

/** For an account whose data goes away. */
export async function clearTrackedSeries(): Promise<void> {
  clearCount += 1;
  await inOrder(async () => {
    try {
      await deviceStorage.removeItem(TRACKED_SERIES_KEY);
    } catch (error) {
      log.debug('tracked series not cleared', error);
    }
  });
}

const isOfOpenAccount = ({ apiBase, accountKey = getAccountKey() }: TrackedSeries): boolean =>
  apiBase === (getBrevanApiBaseUrl() || null) && accountKey === getAccountKey();

/** Null while the server still works on it, or can't be asked. */
async function findEnd({ patientId, seriesIds, count }: TrackedSeries): Promise<EndedGeneration | null> {
  let series: RecurringSeries[];
  try {
    series = await recurringScheduleService.listRecurringSeries(patientId);
  } catch {
    return null;
  }
  const states = seriesIds.map((id) => series.find((entry) => entry.id === id)?.generationState);
  if (states.includes('stalled')) return { state: 'stalled' };
  return states.every((state) => state === 'complete') ? { state: 'complete', count } : null;
}

const keyOf = ({ trackedAt, seriesIds }: TrackedSeries): string => `${trackedAt}|${seriesIds[0]}`;

async function read(): Promise<TrackedSeries[]> {
  try {
    const stored: unknown = JSON.parse((await deviceStorage.getItem(TRACKED_SERIES_KEY)) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch (error) {
    log.debug('tracked series unreadable', error);
    return [];
  }
}

async function save(tracked: readonly TrackedSeries[]): Promise<void> {
  try {
    await deviceStorage.setItem(TRACKED_SERIES_KEY, JSON.stringify(tracked));
  } catch (error) {
    log.debug('tracked series not saved', error);
  }
}
