// How much of the plan a session has addressed, and since when it runs.

import { calculateSessionDurationMinutes } from '../../../../ground/dates/formatDates';
import { targetGoalLabel } from '../../../../services/observations/buildListItems';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { Session } from '../../../../services/sessions/list/Session';
import { parseDateMs } from '../../../../shared/time/dates';

export interface AddressedCounts {
  readonly goals: number;
  readonly targets: number;
  readonly behaviors: number;
}

export interface ElapsedTime {
  readonly minutes: number;
  /** False while the time would mislead. */
  readonly isShown: boolean;
}

export function countAddressed(targets: readonly TargetListItem[]): AddressedCounts {
  const addressed = targets.filter(({ hasObservations, confirmedZero }) => hasObservations || confirmedZero);
  const skills = addressed.filter(({ type }) => type !== 'behavior');
  const goals = skills.map((target) => targetGoalLabel(target).trim()).filter(Boolean);
  return {
    goals: new Set(goals).size,
    targets: skills.length,
    behaviors: addressed.length - skills.length,
  };
}

/** A verified visit lasts since its real start, any other since its scheduled one. */
export function elapsedTime(session: Session, isRunning: boolean, isEvv: boolean | null): ElapsedTime {
  const { startDate, endDate, actualStartTime } = session;
  const scheduledMinutes = calculateSessionDurationMinutes(startDate, endDate);
  if (!isRunning) return { minutes: scheduledMinutes, isShown: true };
  const start = (isEvv === true && actualStartTime) || startDate;
  const now = Date.now();
  const startMs = parseDateMs(start);
  const isStartKnown = isEvv !== null || parseDateMs(actualStartTime) === parseDateMs(startDate);
  const lengthMs = endDate ? parseDateMs(endDate) - parseDateMs(startDate) : Number.POSITIVE_INFINITY;
  return {
    minutes: calculateSessionDurationMinutes(start, new Date(now).toISOString()),
    isShown: isStartKnown && startMs > 0 && now >= startMs && now <= startMs + lengthMs,
  };
}

/** Whether fewer targets were addressed so far than the organisation expects of an hour. */
export function isBelowRate(targets: number, elapsedMinutes: number, minimumPerHour: number): boolean {
  const rate = elapsedMinutes > 0 ? (targets / elapsedMinutes) * 60 : 0;
  return rate < minimumPerHour;
}
