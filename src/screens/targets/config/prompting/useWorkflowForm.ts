// The edits of a prompting workflow. They lie over what is stored: levels that come from the library meanwhile join in.
import { useState } from 'react';
import {
  type PromptingWorkflow,
  savePromptingWorkflow,
  type TargetPromptLevel,
} from '../../../../queries/targets/promptingWorkflow';
import { missingPromptFadingFields } from '../../../../shared/targets/configurationCompleteness';
import { idsEqual } from '../../../../shared/targets/measures';
import { inFadingOrder } from '../../../../shared/targets/promptLevels';
import { changedValues } from '../target/targetEdits';
import { isAcrossSessions, isLive, moveOwnLevel, shownLevels, withDefaults } from './workflowEdits';

export interface SavedWorkflow {
  readonly workflow: PromptingWorkflow;
  /** Shared ones, and the target's own. */
  readonly levels: readonly TargetPromptLevel[];
  readonly activeLevelId: string | null;
}

export type WorkflowForm = ReturnType<typeof useWorkflowForm>;

const NO_LEVELS: readonly string[] = [];

export function useWorkflowForm(targetId: string, saved: SavedWorkflow) {
  const [edits, setEdits] = useState<Partial<PromptingWorkflow>>({});
  const [removedIds, setRemovedIds] = useState(NO_LEVELS);
  /** Of levels that were moved. */
  const [order, setOrder] = useState(NO_LEVELS);
  const [chosenLevelId, setChosenLevelId] = useState<string | null>(null);

  const initial = withDefaults(saved.workflow);
  const workflow = { ...initial, ...edits };
  const savedOwn = saved.levels.filter((level) => isLive(level) && !level.isShared);
  const own = inOrder(
    savedOwn.filter(({ id }) => !removedIds.includes(id)),
    order,
  );
  const shared = saved.levels.filter((level) => isLive(level) && level.isShared);
  const missing = missingPromptFadingFields({
    ...workflow,
    isAcrossSessions: isAcrossSessions(workflow),
    isAutoFade: workflow.autoFade,
  });
  const isOffered = (levelId: string | null) =>
    levelId !== null && [...shared, ...own].some(({ id }) => idsEqual(id, levelId));
  const savedActiveId = isOffered(saved.activeLevelId) ? saved.activeLevelId : null;
  const activeLevelId = isOffered(chosenLevelId) ? chosenLevelId : savedActiveId;
  const fadingLevels = isAcrossSessions(workflow) ? inFadingOrder([...shared, ...own], activeLevelId) : [];
  const idsOf = (levels: readonly TargetPromptLevel[]) => levels.map(({ id }) => id).join();
  const hasNewOrder = idsOf(own) !== idsOf(savedOwn);
  const isDirty =
    JSON.stringify(workflow) !== JSON.stringify(initial) || hasNewOrder || activeLevelId !== savedActiveId;
  return {
    workflow,
    levels: shownLevels([...shared, ...own], workflow),
    /** From the first that is in force to the last before Independent. */
    fadingLevels,
    activeLevelId,
    missing,
    isDirty,
    // A target without a workflow can take it as it is offered.
    canSave: (isDirty || saved.workflow.fadingId === null) && missing.length === 0,
    change: (part: Partial<PromptingWorkflow>) => setEdits((current) => ({ ...current, ...part })),
    removeLevel: (id: string) => setRemovedIds((ids) => [...ids, id]),
    /** Positions among the target's own levels, as shown. */
    moveLevel: (from: number, to: number) =>
      setOrder(moveOwnLevel(own, from, to, workflow).map(({ id }) => id)),
    chooseActiveLevel: setChosenLevelId,
    async save() {
      const removed = savedOwn.filter(({ id }) => removedIds.includes(id));
      // Prompts can only fade from a level that is in force.
      const first = workflow.autoFade || own.length > 0 ? fadingLevels[0]?.id : null;
      const levelId = activeLevelId ?? first ?? null;
      await savePromptingWorkflow(
        targetId,
        saved.workflow.fadingId === null ? workflow : changedValues(workflow, saved.workflow),
        hasNewOrder ? own : [],
        removed.map(({ id }) => id),
        levelId === savedActiveId ? null : levelId,
      );
    },
  };
}

/** Levels without a place come last. */
function inOrder(levels: readonly TargetPromptLevel[], ids: readonly string[]): TargetPromptLevel[] {
  const placeOf = ({ id }: TargetPromptLevel) => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return [...levels]
    .sort((first, second) => first.sortOrder - second.sortOrder)
    .sort((first, second) => placeOf(first) - placeOf(second))
    .map((level, index) => ({ ...level, sortOrder: index + 1 }));
}
