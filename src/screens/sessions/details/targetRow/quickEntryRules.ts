// What a target's row lets the clinician do without opening the target: which controls and which swipe it offers, by the
// target's measure and what was collected so far.

import { isCountDetail, isDurationDetail } from '../../../../services/observations/scores';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import {
  isCollectableAndConfigured,
  isSkillCountTarget,
} from '../../../../services/observations/targetRules';
import type { MeasureKind } from '../../../../shared/measures/Measure';
import { minimumTrialsApply } from '../../../../shared/targets/measures';
import { isStopwatchActive, type OptionalStopwatch } from '../stopwatches/Stopwatch';

/** How the row of a target stands on the screen. */
export interface TargetRowState {
  readonly target: TargetListItem;
  readonly isSessionInProgress: boolean;
  /** The clinician has begun with the target on this screen: it shows its controls before it has data. */
  readonly isStarted: boolean;
  readonly durationTimer?: OptionalStopwatch;
}

const TRIAL_MEASURES: readonly MeasureKind[] = ['dtt', 'dtt_prompting', 'task_analysis'];
const UNDONE_WITHOUT_DATA: readonly MeasureKind[] = [
  'count',
  'rate_session_duration',
  'dtt',
  'duration_average',
  'duration_total',
  'rate_observation_period',
];

const isTimed = (detail: MeasureKind): boolean =>
  isDurationDetail(detail) || detail === 'rate_observation_period';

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
  const { formOfMeasureDetail: detail, hasObservations, totalTrials, type } = target;
  if (!isCollecting(state) || isStarted) return false;
  if (detail === 'rate_observation_period' && !hasObservationPeriod(target)) return false;
  const isBehavior = type === 'behavior';
  if (!hasObservations && (isBehavior || isCountDetail(detail) || TRIAL_MEASURES.includes(detail)))
    return true;
  return (isBehavior && totalTrials === 0) || (isTimed(detail) && !isStopwatchActive(durationTimer));
}

export function canUndo(state: TargetRowState): boolean {
  const { target, isStarted, durationTimer } = state;
  const { formOfMeasureDetail: detail, hasObservations, totalTrials, type } = target;
  if (!isCollecting(state)) return false;
  if (isTimed(detail) && isStopwatchActive(durationTimer)) return true;
  if (!hasObservations) return isStarted && UNDONE_WITHOUT_DATA.includes(detail);
  const isUndoable =
    type === 'behavior' || UNDONE_WITHOUT_DATA.includes(detail) || TRIAL_MEASURES.includes(detail);
  return isUndoable && (totalTrials > 0 || isConfirmedZeroCount(target));
}

/** On touch screens, rows with controls or a swipe reach the edge of the list, where the swipe's action appears. */
export function runsToEdge(state: TargetRowState): boolean {
  const { formOfMeasureDetail: detail, confirmedZero } = state.target;
  if (canStart(state) || canUndo(state)) return true;
  if (!isCollecting(state)) return false;
  return (
    (detail === 'count' && Boolean(confirmedZero)) ||
    detail === 'rate_session_duration' ||
    detail === 'rate_observation_period'
  );
}
