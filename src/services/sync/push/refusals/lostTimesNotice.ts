import type { SqlRow } from '../../../../database/base/types';
import { formatDayAndTime } from '../../../../ground/dates/formatDates';
import { parseUtcMs } from '../../../../shared/time/dates';

const TIMES = ['kvt_periodstart', 'kvt_periodend'] as const;

/** Somebody may have corrected the times of a session that others had submitted by then. Null when no time is lost. */
export function lostTimesNotice(table: string, before: SqlRow | null, after: SqlRow | null): string | null {
  if (table !== 'kvt_encounterassignment' || !before || !after) return null;
  if (after.statuscode !== 'Submitted') return null;
  if (TIMES.every((column) => timeOf(before, column) === timeOf(after, column))) return null;
  return (
    `The times that this device had for the session of ${formatDayAndTime(String(after.kvt_periodstart))} were not saved: ` +
    'it had already been submitted, for example from another device. It now shows the times that your organization has. ' +
    'If they are wrong, ask your agency to correct them.'
  );
}

const timeOf = (row: SqlRow, column: string): number => parseUtcMs(row[column] as string | null);
