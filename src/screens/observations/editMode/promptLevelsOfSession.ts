import { notOfferedPromptLevels } from '../../../services/observations/loading/addPromptWorkflow';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { CollectionPromptLevel, TargetListItem } from '../../../services/observations/TargetListItem';

/** Prompts may have faded since the session: the levels with which its trials were recorded can still be chosen. */
export function promptLevelsOfSession(
  target: TargetListItem,
  recorded: readonly ObservationComponent[],
): CollectionPromptLevel[] {
  const earlier = notOfferedPromptLevels(target).filter(({ id }) =>
    recorded.some(({ promptLevelId }) => promptLevelId === id),
  );
  return [...(target.promptLevels ?? []), ...earlier];
}
