// How the end of a session changes its scheduled period.
import { isSameDay } from 'date-fns';
import type { RecordFields } from '../../../database/queue/recordedWrites';
import type { EncounterAssignment } from '../../../queries/sessions/sessions';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import { toIsoUtc, toSqlUtcDateTime } from '../../../shared/time/dates';
import { wholeMinutesBetween } from './sessionTimes';

export interface SessionPeriod {
  readonly start: Date | null;
  readonly end: Date | null;
}

/**
 * For what reads the times of a session and then writes the ones that follow from them: the places of a short visit's
 * start and end are often found at the same moment.
 */
export const changePeriodInOrder = createSerialQueue();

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

/** Moves the end of the period. The end that was scheduled is kept beside it, and the server validates anew. */
export function movedEndFields(session: EncounterAssignment, start: Date | null, newEnd: Date): RecordFields {
  const keepsScheduledEnd = session.scheduledPeriodStart && !session.scheduledPeriodEnd;
  return {
    ...(keepsScheduledEnd && { kvt_scheduledperiodend: session.periodEnd }),
    kvt_periodend: toSqlUtcDateTime(newEnd),
    ...(start && { kvt_duration: wholeMinutesBetween(start, newEnd) }),
    kvt_validationstatus: 'Pending',
  };
}

/** A time without a zone is UTC. */
export function readDate(text: string | null | undefined): Date | null {
  const iso = toIsoUtc(text);
  return iso === undefined ? null : new Date(iso);
}
