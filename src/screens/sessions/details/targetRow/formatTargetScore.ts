// What was collected for a target, as one short text: spoken on its row and shown on lists of targets.
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { computeRate, formatRateScore } from '../../../../shared/targets/rates';
import { formatStopwatchClock } from '../../../../shared/time/durations';

/** The fields of a listed target that its texts and controls read. */
export type ShownTarget = Pick<
  TargetListItem,
  | 'type'
  | 'formOfMeasureDetail'
  | 'hasObservations'
  | 'confirmedZero'
  | 'totalTrials'
  | 'score'
  | 'ratePeriod'
>;

/** Null when there is nothing to tell. Minutes are those of the whole session. */
export function formatTargetScore(
  target: ShownTarget,
  isSessionInProgress: boolean,
  sessionDurationMinutes?: number,
): string | null {
  const { hasObservations, totalTrials, score } = target;
  const { entry, unit } = measureOf(target);
  if (entry === 'period') return periodRateText(target, isSessionInProgress);
  if (!hasObservations && !target.confirmedZero) return null;
  switch (unit) {
    case 'count':
      return String(totalTrials);
    case 'rate':
      return sessionRateText(target, sessionDurationMinutes);
    case 'duration':
      return score === null ? null : formatStopwatchClock(score);
    case 'percent':
      return score === null ? null : percentText(score);
    case null:
      return null;
  }
}

export const percentText = (score: number): string => `${Math.round(score)}%`;

/** Without the length of the session there is no rate yet: the events themselves are shown. */
export function sessionRateText(
  { totalTrials, ratePeriod }: Pick<ShownTarget, 'totalTrials' | 'ratePeriod'>,
  sessionDurationMinutes = 0,
): string {
  const hasRate = totalTrials > 0 && sessionDurationMinutes > 0;
  const value = hasRate ? computeRate(totalTrials, sessionDurationMinutes, ratePeriod) : totalTrials;
  return formatRateScore(value, ratePeriod);
}

function periodRateText(target: ShownTarget, isSessionInProgress: boolean): string | null {
  const { hasObservations, totalTrials, score, ratePeriod } = target;
  if (isSessionInProgress) return hasObservations && totalTrials > 0 ? String(totalTrials) : null;
  if (hasObservations) return score === null ? String(totalTrials) : formatRateScore(score, ratePeriod);
  return target.type === 'skill' ? formatRateScore(0, ratePeriod) : null;
}
