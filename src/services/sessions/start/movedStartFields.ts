// How the real start of a session changes its scheduled period.
import { addMinutes } from 'date-fns';
import type { EncounterAssignment, SessionFields } from '../../../queries/sessions/sessions';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { readDate } from '../editing/sessionPeriod';
import { wholeMinutesBetween } from '../editing/sessionTimes';

/**
 * The scheduled times are kept beside the new ones, and the server validates anew. A session that starts after its
 * scheduled end keeps its length, `defaultMinutes` where that isn't known.
 */
export function movedStartFields(
  session: EncounterAssignment,
  startedAt: Date,
  defaultMinutes: number,
): SessionFields {
  const periodEnd = readDate(session.periodEnd);
  const newEnd =
    periodEnd && startedAt >= periodEnd ? addMinutes(startedAt, session.duration ?? defaultMinutes) : null;
  return {
    kvt_scheduledperiodstart: session.periodStart,
    kvt_periodstart: toSqlUtcDateTime(startedAt),
    kvt_validationstatus: 'Pending',
    kvt_scheduledperiodend: newEnd ? session.periodEnd : null,
    ...(newEnd && { kvt_periodend: toSqlUtcDateTime(newEnd) }),
    ...(!newEnd && periodEnd && { kvt_duration: wholeMinutesBetween(startedAt, periodEnd) }),
  };
}
