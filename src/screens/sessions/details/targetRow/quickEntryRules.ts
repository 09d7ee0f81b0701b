// What a target's row lets the clinician do without opening the target: which controls and which swipe it offers, by the
// target's measure and what was collected so far.

import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import {
  isCollectableAndConfigured,
  isSkillCountTarget,
} from '../../../../services/observations/targetRules';
import { BEGINNINGS } from '../../../../shared/measures/entries';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { minimumTrialsApply } from '../../../../shared/targets/measureRules';
import { isStopwatchActive, type OptionalStopwatch } from '../stopwatches/Stopwatch';

/** How the row of a target stands on the screen. */
export interface TargetRowState {
  readonly target: TargetListItem;
  readonly isSessionInProgress: boolean;
  /** The clinician has begun with the target on this screen: it shows its controls before it has data. */
  readonly isStarted: boolean;
  readonly durationTimer?: OptionalStopwatch;
}

export const isTimed = (target: TargetListItem): boolean =>
  BEGINNINGS[measureOf(target).entry] === 'stopwatch';

export const isCollecting = ({
  target,
  isSessionInProgress,
}: Pick<TargetRowState, 'target' | 'isSessionInProgress'>): boolean =>
  isCollectableAndConfigured(isSessionInProgress, target.isConfigured);

/** The clinician has stated that a counted skill did not occur. */
export const isConfirmedZeroCount = (target: TargetListItem): boolean =>
  isSkillCountTarget(target) && Boolean(target.confirmedZero) && target.totalTrials === 0;

export const hasObservationPeriod = ({
  observationPeriodSeconds,
}: Pick<TargetListItem, 'observationPeriodSeconds'>): boolean => (observationPeriodSeconds ?? 0) > 0;

export function areTrialsComplete({ expectedTrials, totalTrials }: TargetListItem): boolean {
  return expectedTrials != null && totalTrials >= expectedTrials;
}

export const meetsMinimumTrials = (target: TargetListItem): boolean =>
  target.isMinimumTrialsMet || !minimumTrialsApply(target.formOfMeasureDetail, target.type);

export const isShortOfMinimum = (target: TargetListItem): boolean =>
  !meetsMinimumTrials(target) && target.totalTrials > 0;

export function canStart(state: TargetRowState): boolean {
  const { target, isStarted, durationTimer } = state;
  const { hasObservations, totalTrials, type } = target;
  const { entry } = measureOf(target);
  if (!isCollecting(state) || isStarted) return false;
  if (entry === 'period' && !hasObservationPeriod(target)) return false;
  const isBehavior = type === 'behavior';
  if (!hasObservations && (isBehavior || !(isTimed(target) || entry === 'choices'))) return true;
  return (isBehavior && totalTrials === 0) || (isTimed(target) && !isStopwatchActive(durationTimer));
}

export function canUndo(state: TargetRowState): boolean {
  const { target, isStarted, durationTimer } = state;
  const { hasObservations, totalTrials, type } = target;
  const { entry } = measureOf(target);
  if (!isCollecting(state)) return false;
  if (isTimed(target) && isStopwatchActive(durationTimer)) return true;
  if (!hasObservations) return isStarted && BEGINNINGS[entry] !== 'screen';
  const isUndoable = type === 'behavior' || entry !== 'choices';
  return isUndoable && (totalTrials > 0 || isConfirmedZeroCount(target));
}

/** On touch screens, rows with controls or a swipe reach the edge of the list, where the swipe's action appears. */
export function runsToEdge(state: TargetRowState): boolean {
  const { unit } = measureOf(state.target);
  if (canStart(state) || canUndo(state)) return true;
  if (!isCollecting(state)) return false;
  return unit === 'rate' || (unit === 'count' && Boolean(state.target.confirmedZero));
}
