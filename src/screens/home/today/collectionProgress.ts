// How far the data collection of the running session has got.
import {
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from '../../../services/observations/TargetListItem';
import { measureOf } from '../../../shared/measures/MEASURES';
import { countLabel } from '../todos/homeTodoRows';

/** Null while no target is loaded. */
export function collectionProgress(items: readonly SessionListItem[]): string | null {
  const targets = items.filter(isTarget);
  if (targets.length === 0) return null;
  const run = targets.filter(isRun).length;
  // Only skills measured in percent add to the trials, while each target counts for the run
  // figure. Two such skills with 5 and 0 trials and no observations, plus a behavior with 3, give
  // 2 of 3 targets run and 5 trials.
  const trials = targets
    .filter((target) => target.type === 'skill' && measureOf(target).unit === 'percent')
    .reduce((total, { totalTrials }) => total + totalTrials, 0);
  return `${run} of ${targets.length} targets run · ${countLabel(trials, 'trial')}`;
}

function isRun(target: TargetListItem): boolean {
  const { type, totalTrials, hasObservations, confirmedZero, hasExplicitZero } = target;
  if (totalTrials > 0) return true;
  // For a behavior without trials, an observation or a confirmed zero is enough. Any other target
  // needs an observation and, unless it is entered by steps, a zero as well.
  if (type === 'behavior') return hasObservations || confirmedZero === true;
  const hasZero = confirmedZero === true || hasExplicitZero === true;
  return hasObservations && (hasZero || measureOf(target).entry === 'steps');
}
