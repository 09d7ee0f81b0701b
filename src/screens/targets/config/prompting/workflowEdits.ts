// The prompting workflow of a target while it is edited. The levels are kept in their stored order, in which they fade from
// session to session; the strategy decides in which order they are shown.
import { DELETED_PROMPT_LEVEL_SEQUENCE } from '../../../../config/clinicalIds';
import type { PromptingWorkflow, TargetPromptLevel } from '../../../../queries/targets/promptingWorkflow';
import {
  orderPromptLevels,
  PROMPT_FADING_ACROSS_SESSIONS_ID,
  PROMPT_FADING_WITHIN_TRIALS_ID,
  PROMPT_STRATEGY_LEAST_TO_MOST_ID,
  PROMPT_STRATEGY_MOST_TO_LEAST_ID,
} from '../../../../shared/targets/promptLevels';
import { withMovedItem } from '../withMovedItem';

export const FADING_OPTIONS = [
  { label: 'Across Sessions', value: PROMPT_FADING_ACROSS_SESSIONS_ID },
  { label: 'Within Trials', value: PROMPT_FADING_WITHIN_TRIALS_ID },
] as const;
export const STRATEGY_OPTIONS = [
  { label: 'Most to Least', value: PROMPT_STRATEGY_MOST_TO_LEAST_ID },
  { label: 'Least to Most', value: PROMPT_STRATEGY_LEAST_TO_MOST_ID },
] as const;

export const isAcrossSessions = ({ fadingId }: PromptingWorkflow): boolean =>
  fadingId === PROMPT_FADING_ACROSS_SESSIONS_ID;

/** A target without a workflow starts with the first of each. */
export const withDefaults = (workflow: PromptingWorkflow): PromptingWorkflow => ({
  ...workflow,
  fadingId: workflow.fadingId ?? FADING_OPTIONS[0].value,
  strategyId: workflow.strategyId ?? STRATEGY_OPTIONS[0].value,
});

export const isLive = ({ isDeleted, sortOrder }: TargetPromptLevel): boolean =>
  !isDeleted && sortOrder !== DELETED_PROMPT_LEVEL_SEQUENCE;

/** The shared levels stand at their ends; the target's own between them. */
export function shownLevels(
  levels: readonly TargetPromptLevel[],
  workflow: PromptingWorkflow,
): TargetPromptLevel[] {
  return orderPromptLevels(levels.filter(isLive), workflow.strategyId, isAcrossSessions(workflow));
}

/** "No" is the answer of a trial that no prompt helped. */
export const promptLevelLabel = ({ name }: Pick<TargetPromptLevel, 'name'>): string =>
  name.toLowerCase() === 'no' ? 'Incorrect' : name;

/** `own` in stored order; the positions count those shown, whose order may be the reverse. */
export function moveOwnLevel(
  own: readonly TargetPromptLevel[],
  from: number,
  to: number,
  { strategyId }: PromptingWorkflow,
): TargetPromptLevel[] {
  const isReversed = strategyId === PROMPT_STRATEGY_MOST_TO_LEAST_ID;
  const place = (index: number) => (isReversed ? own.length - 1 - index : index);
  return withMovedItem(own, place(from), place(to));
}
