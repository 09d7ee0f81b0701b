// Adds up the hours of billable sessions: what is submitted, what is to be, and what lies ahead. The parts are rounded together,
// so that they always add up to the total that is shown.
import { isAfter, parseISO } from 'date-fns';
import { NON_BILLABLE_CONTACT_ID } from '../../../config/clinicalIds';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';

export type BillablePart = 'submitted' | 'toSubmit' | 'upcoming';

/** Sums, bars and chips show the parts in this order. */
export const BILLABLE_PARTS: readonly BillablePart[] = ['submitted', 'toSubmit', 'upcoming'];

export const BILLABLE_PART_LABELS: Readonly<Record<BillablePart, string>> = {
  submitted: 'Submitted',
  toSubmit: 'To submit',
  upcoming: 'Upcoming',
};

export interface BillableShare {
  readonly hours: number;
  readonly sessions: number;
}

export interface BillableSummary extends BillableShare {
  readonly parts: Readonly<Record<BillablePart, BillableShare>>;
  readonly sessionsByPart: Readonly<Record<BillablePart, readonly Session[]>>;
}

export interface RoundedHours {
  readonly total: number;
  readonly each: readonly number[];
}

const MINUTE_MS = 60_000;

/** Null for a session that nobody pays for. */
export function classifyBillableSession(session: Session, now: Date): BillablePart | null {
  if (session.class === 'nonBillable' || session.patientId === NON_BILLABLE_CONTACT_ID) return null;
  const isAhead = !session.actualStartTime && isAfter(parseISO(session.startDate), now);
  switch (session.status) {
    case 'canceled':
    case 'inactive':
    case 'draft':
      return null;
    case 'submitted':
      return 'submitted';
    case 'pending-validation':
    case 'validating':
      if (session.submittedOn) return 'submitted';
      return isAhead ? 'upcoming' : 'toSubmit';
    case 'scheduled':
      return isAhead ? 'upcoming' : 'toSubmit';
    default:
      return 'toSubmit';
  }
}

/** As worked, else as planned. */
export function billableMinutes(session: Session): number {
  const worked = minutesBetween(session.actualStartTime, session.actualEndTime);
  return worked > 0 ? worked : Math.max(minutesBetween(session.startDate, session.endDate), 0);
}

function minutesBetween(start: string | undefined, end: string | undefined): number {
  if (!start || !end) return 0;
  return (parseISO(end).getTime() - parseISO(start).getTime()) / MINUTE_MS || 0;
}

/** Rounds to hundredths of an hour. What rounding down leaves over goes to the largest fractions, of equal ones to the first. */
export function roundHoursLargestRemainder(minuteTotals: readonly number[]): RoundedHours {
  const exact = minuteTotals.map((minutes) => (minutes / 60) * 100);
  const total = Math.round(exact.reduce((sum, value) => sum + value, 0));
  const rounded = exact.map(Math.floor);
  const left = total - rounded.reduce((sum, value) => sum + value, 0);
  const fractionAt = (index: number) => (exact[index] ?? 0) - (rounded[index] ?? 0);
  const favoured = [...exact.keys()].sort((first, second) => fractionAt(second) - fractionAt(first));
  for (const index of favoured.slice(0, left)) rounded[index] = (rounded[index] ?? 0) + 1;
  return { total: total / 100, each: rounded.map((hundredths) => hundredths / 100) };
}

/** Of the sessions that start on one of the days. */
export function summarizeBillable(
  sessions: readonly Session[],
  days: readonly Date[],
  now: Date = new Date(),
): BillableSummary {
  const keys = new Set(days.map(formatDateKey));
  const sessionsByPart: Record<BillablePart, Session[]> = { submitted: [], toSubmit: [], upcoming: [] };
  for (const session of sessions) {
    const part =
      keys.has(formatDateKey(parseISO(session.startDate))) && classifyBillableSession(session, now);
    if (part) sessionsByPart[part].push(session);
  }
  const { total, each } = roundHoursLargestRemainder(
    BILLABLE_PARTS.map((part) => totalMinutes(sessionsByPart[part])),
  );
  const shareOf = (part: BillablePart): BillableShare => ({
    hours: each[BILLABLE_PARTS.indexOf(part)] ?? 0,
    sessions: sessionsByPart[part].length,
  });
  return {
    hours: total,
    sessions: BILLABLE_PARTS.reduce((count, part) => count + sessionsByPart[part].length, 0),
    parts: { submitted: shareOf('submitted'), toSubmit: shareOf('toSubmit'), upcoming: shareOf('upcoming') },
    sessionsByPart,
  };
}

const totalMinutes = (sessions: readonly Session[]): number =>
  sessions.reduce((sum, session) => sum + billableMinutes(session), 0);
