// How the real times of a session change its scheduled period.
import { isSameDay } from 'date-fns';
import type { EncounterAssignment, SessionFields } from '../../../queries/sessions/sessions';
import { toIsoUtc, toSqlUtcDateTime } from '../../../shared/time/dates';
import { isClosedAssignment } from '../status/sessionStatusRules';
import { wholeMinutesBetween } from './sessionTimes';

export interface SessionPeriod {
  readonly start: Date | null;
  readonly end: Date | null;
}

export function periodOf(session: Pick<EncounterAssignment, 'periodStart' | 'periodEnd'>): SessionPeriod {
  return { start: readDate(session.periodStart), end: readDate(session.periodEnd) };
}

/** The session begins and ends on the local day of the instant. */
export function isSameLocalDay(instant: Date, { start, end }: SessionPeriod): boolean {
  return start !== null && end !== null && isSameDay(start, instant) && isSameDay(end, instant);
}

export function isEarlyEnd(instant: Date, { start, end }: SessionPeriod): boolean {
  return start !== null && end !== null && instant > start && instant < end;
}

/**
 * For what is found out about a run of the session after a while, as the places of its start and end: a submitted session
 * keeps what was signed, and one that was canceled and brought back is planned anew.
 */
export function isSameRun(session: EncounterAssignment, startedAt: Date | null): boolean {
  return (
    !isClosedAssignment(session.statuscode) &&
    readDate(session.actualPeriodStart)?.getTime() === startedAt?.getTime()
  );
}

/**
 * When a verified visit began that ends now. Once the place of the start is known its period begins then, or when the
 * clinician says since; without a place, or when it was moved to a time that is still to come, only the start that was
 * measured tells it.
 */
export function visitStart(session: EncounterAssignment, endedAt: Date): Date | null {
  const { start } = periodOf(session);
  const isTold = session.startLatitude !== null && start !== null && start <= endedAt;
  return isTold ? start : (readDate(session.actualPeriodStart) ?? start);
}

/** Null when the device's clock was set back since the start: nothing then tells when the session really ended. */
export function actualEnd({ actualPeriodStart }: EncounterAssignment, endedAt: Date): Date | null {
  const startedAt = readDate(actualPeriodStart);
  return startedAt && endedAt < startedAt ? null : endedAt;
}

/**
 * Moves the end of the period, and its start where that is another one by now. The times that were scheduled are kept
 * beside them, and the server validates anew.
 */
export function movedEndFields(
  session: EncounterAssignment,
  start: Date | null,
  newEnd: Date,
): SessionFields {
  const isStartMoved = start !== null && start.getTime() !== readDate(session.periodStart)?.getTime();
  const keepsScheduledEnd = (isStartMoved || session.scheduledPeriodStart) && !session.scheduledPeriodEnd;
  return {
    ...(isStartMoved && {
      kvt_scheduledperiodstart: session.periodStart,
      kvt_periodstart: toSqlUtcDateTime(start),
    }),
    ...(keepsScheduledEnd && { kvt_scheduledperiodend: session.periodEnd }),
    kvt_periodend: toSqlUtcDateTime(newEnd),
    ...(start && { kvt_duration: wholeMinutesBetween(start, newEnd) }),
    kvt_validationstatus: 'Pending',
  };
}

/** The period as it was before a start moved it. */
export function plannedPeriod(session: EncounterAssignment): SessionPeriod {
  const { periodStart, periodEnd, scheduledPeriodStart, scheduledPeriodEnd, actualPeriodStart } = session;
  // Where somebody has moved the session since, that counts.
  const isMovedByStart = readDate(periodStart)?.getTime() === readDate(actualPeriodStart)?.getTime();
  return periodOf({
    periodStart: (isMovedByStart && scheduledPeriodStart) || periodStart,
    periodEnd: (isMovedByStart && scheduledPeriodEnd) || periodEnd,
  });
}

/** For a session that has to take place anew: its planned times again, and nothing of the run that it had. */
export function replannedFields(session: EncounterAssignment): SessionFields {
  if (!session.actualPeriodStart) return {};
  const { start, end } = plannedPeriod(session);
  return {
    kvt_periodstart: start && toSqlUtcDateTime(start),
    kvt_periodend: end && toSqlUtcDateTime(end),
    ...(start && end && { kvt_duration: wholeMinutesBetween(start, end) }),
    kvt_scheduledperiodstart: null,
    kvt_scheduledperiodend: null,
    kvt_actualperiodstart: null,
    kvt_actualperiodend: null,
    kvt_startlatitude: null,
    kvt_startlongitude: null,
    kvt_endlatitude: null,
    kvt_endlongitude: null,
  };
}

/** A time without a zone is UTC. */
export function readDate(text: string | null | undefined): Date | null {
  const iso = toIsoUtc(text);
  return iso === undefined ? null : new Date(iso);
}
