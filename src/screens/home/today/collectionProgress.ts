// How far the data collection of the running session has got.
import {
  isTarget,
  type SessionListItem,
  type TargetListItem,
} from '../../../services/observations/TargetListItem';
import { countLabel } from '../todos/homeTodoRows';

const TRIAL_MEASURES: ReadonlySet<string> = new Set(['dtt', 'dtt_prompting', 'task_analysis']);

/** Null while no target is loaded. */
export function collectionProgress(items: readonly SessionListItem[]): string | null {
  const targets = items.filter(isTarget);
  if (targets.length === 0) return null;
  const run = targets.filter(isRun).length;
  const trials = targets
    .filter(({ type, formOfMeasureDetail }) => type === 'skill' && TRIAL_MEASURES.has(formOfMeasureDetail))
    .reduce((total, { totalTrials }) => total + totalTrials, 0);
  return `${run} of ${targets.length} targets run · ${countLabel(trials, 'trial')}`;
}

function isRun(target: TargetListItem): boolean {
  const { type, totalTrials, hasObservations, confirmedZero, hasExplicitZero, formOfMeasureDetail } = target;
  if (totalTrials > 0) return true;
  if (type === 'behavior') return hasObservations || confirmedZero === true;
  const hasZero = confirmedZero === true || hasExplicitZero === true;
  return hasObservations && (hasZero || formOfMeasureDetail === 'task_analysis');
}
