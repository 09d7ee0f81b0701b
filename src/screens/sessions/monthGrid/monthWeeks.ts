// The weeks that a month grid shows, and what its texts say of the sessions of a day.
import {
  type Day,
  eachDayOfInterval,
  endOfMonth,
  endOfWeek,
  isSameMonth,
  startOfMonth,
  startOfWeek,
} from 'date-fns';
import { getSessionStatusLabel, SESSION_STATUS_LABELS } from '../../../components/icons/sessionStatusDisplay';
import type { Session } from '../../../services/sessions/list/Session';
import { applyDeclinedOverride } from '../../../services/sessions/status/sessionStatusRules';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { formatDateKey } from '../../../shared/time/calendarDates';

export interface MonthDay {
  /** "yyyy-MM-dd" */
  readonly key: string;
  readonly date: Date;
  /**
   * False for the days of neighbouring months that fill up the first and last week.
   */
  readonly inMonth: boolean;
}

export interface StatusCount {
  readonly status: SessionStatus;
  readonly count: number;
}

const DAYS_PER_WEEK = 7;
/**
 * String keys keep the order in which the table declares them, so the table also sets the order of
 * the summary.
 */
const STATUS_ORDER = Object.keys(SESSION_STATUS_LABELS) as SessionStatus[];

/**
 * Start and end are both widened to whole weeks with the same first day, so the number of days
 * divides by 7 and no row is short. For February 2026 with weeks from Monday (1), that is January
 * 26 to March 1: 35 days, 5 rows.
 */
export function monthWeeks(month: Date, weekStartsOn: Day): MonthDay[][] {
  const week = { weekStartsOn };
  const days = eachDayOfInterval({
    start: startOfWeek(startOfMonth(month), week),
    end: endOfWeek(endOfMonth(month), week),
  }).map((date) => ({ key: formatDateKey(date), date, inMonth: isSameMonth(date, month) }));
  return Array.from({ length: days.length / DAYS_PER_WEEK }, (_, index) =>
    days.slice(index * DAYS_PER_WEEK, (index + 1) * DAYS_PER_WEEK),
  );
}

/** The statuses that occur, in the order of the status table. */
export function countStatuses(sessions: readonly Session[]): StatusCount[] {
  const statuses = sessions.map(applyDeclinedOverride);
  // Goes through the table, not the sessions, and then drops the zeros; no sessions give an empty
  // list.
  return STATUS_ORDER.map((status) => ({
    status,
    count: statuses.filter((other) => other === status).length,
  })).filter(({ count }) => count > 0);
}

/**
 * Only 1 is singular: 0 gives "0 sessions".
 */
export const sessionCountText = (count: number): string => `${count} ${count === 1 ? 'session' : 'sessions'}`;

export const statusCountText = ({ status, count }: StatusCount): string =>
  `${count} ${getSessionStatusLabel(status).toLowerCase()}`;

/** "2 scheduled · 1 submitted" */
export const statusSummaryText = (sessions: readonly Session[]): string =>
  countStatuses(sessions).map(statusCountText).join(' · ');
