// How far back this device has sessions and their data, and what figures of earlier days have to say about that.
import { clamp, format, isBefore, isValid, min, parseISO, startOfMonth, subMonths } from 'date-fns';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { owedRepulls } from '../pull/owed/owedRepulls';
import { unfinishedPullTables } from '../pull/pullProgress';
import { type BackdatedCheckpoint, backdatedSyncCheckpointKey, monthsBrought } from './backfillCheckpoint';

export interface HistoryBounds {
  /** The first day whose sessions this device has. */
  readonly from: Date;
  /** Earlier ones are on their way. */
  readonly downloading: boolean;
}

/** The first month that the user has fetched, and that of the history that came by itself. */
const HISTORY_MARKS: readonly string[] = [STORAGE_KEYS.HISTORICAL_SYNC_FLOOR, STORAGE_KEYS.HISTORY_START];
/** They hold what sessions recorded on targets, and since when it counts. */
const RECORDED_TABLES: readonly string[] = [
  'msemr_encounter',
  'kvt_encounterassignment',
  'msemr_observation',
  'msemr_observationcomponent',
  'kvt_goaltargetobservation',
  'kvt_goallifecycleactivity',
];

export function readHistoryBounds(now: Date = new Date(), marks = HISTORY_MARKS): HistoryBounds {
  const checkpoint = preferencesStorage.getObject<Partial<BackdatedCheckpoint> | null>(
    backdatedSyncCheckpointKey(),
  );
  const brought = subMonths(startOfMonth(now), monthsBrought(checkpoint) - 1);
  const noted = marks.map((mark) => parseISO(preferencesStorage.getString(envKey(mark)) ?? ''));
  return { from: min([brought, ...noted.filter(isValid)]), downloading: Boolean(checkpoint) };
}

/**
 * For figures from the day on, or of all time; null when nothing can be missing in them. `start` is the first session that is
 * here of the learner they are about, null when nobody knows it. The history that came by itself counts no further back: of a
 * learner who was taken over later, only the last half year comes.
 */
export function missingHistoryNote(firstDay: Date | null, start: Date | null): string | null {
  const { from: end } = readHistoryBounds(new Date(), [STORAGE_KEYS.HISTORICAL_SYNC_FLOOR]);
  const from = start ? clamp(startOfMonth(start), { start: readHistoryBounds().from, end }) : end;
  if (firstDay && !isBefore(firstDay, from)) return null;
  return `Data from before ${format(from, 'MMMM yyyy')} may be missing.`;
}

/**
 * The server keeps failing to give some of what was recorded lately: it comes with a later sync. A table that only waits for a
 * column has all its rows.
 */
export const isRecordedTableMissing = (): boolean =>
  owedRepulls().some(({ table, awaitedColumn }) => awaitedColumn === null && RECORDED_TABLES.includes(table));

/**
 * For what the program decides by itself after a sync: also true where that one broke off, or went without a table, so that only
 * a part of what belongs together may have come.
 */
export const isRecordedDataInPart = (): boolean =>
  isRecordedTableMissing() || unfinishedPullTables().some((table) => RECORDED_TABLES.includes(table));

/**
 * From then on this device has everything that was recorded. The history that came by itself doesn't count: of a learner who
 * was taken over later, only the last half year comes.
 */
export const recordedDataStart = (now: Date = new Date()): Date =>
  isRecordedTableMissing() ? now : readHistoryBounds(now, [STORAGE_KEYS.HISTORICAL_SYNC_FLOOR]).from;
