import { scoredAcrossSessions } from '../../../services/observations/loading/addPromptWorkflow';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { CollectionPromptLevel, TargetListItem } from '../../../services/observations/TargetListItem';

/** Prompts may have faded since the session: the levels with which its trials were recorded can still be chosen. */
export function promptLevelsOfSession(
  { promptLevels = [], definedPromptLevels = [] }: TargetListItem,
  recorded: readonly ObservationComponent[],
): CollectionPromptLevel[] {
  const isOffered = (levelId: string) => promptLevels.some(({ id }) => id === levelId);
  const earlier = definedPromptLevels.filter(
    ({ id }) => !isOffered(id) && recorded.some(({ promptLevelId }) => promptLevelId === id),
  );
  return [...promptLevels, ...earlier.map(scoredAcrossSessions)];
}
