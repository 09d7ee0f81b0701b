// The edits of a prompting workflow. They lie over what is stored: levels that come from the library meanwhile join in.
import { useState } from 'react';
import {
  type PromptingWorkflow,
  savePromptingWorkflow,
  type TargetPromptLevel,
} from '../../../../queries/targets/promptingWorkflow';
import { editsOver, type FormEdits, NO_FORM_EDITS, withEdits } from '../../../../shared/edits/formEdits';
import { changedFields } from '../../../../shared/edits/mergeEdit';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { missingPromptFadingFields } from '../../../../shared/targets/configurationCompleteness';
import { inFadingOrder } from '../../../../shared/targets/promptLevels';
import { isAcrossSessions, isLive, moveOwnLevel, shownLevels, withDefaults } from './workflowEdits';

export interface SavedWorkflow {
  readonly workflow: PromptingWorkflow;
  /** Shared ones, and the target's own, by their stored places. */
  readonly levels: readonly TargetPromptLevel[];
  readonly activeLevelId: string | null;
}

export type WorkflowForm = ReturnType<typeof useWorkflowForm>;

const NO_LEVELS: readonly string[] = [];

export function useWorkflowForm(targetId: string, saved: SavedWorkflow) {
  const [entered, setEntered] = useState<FormEdits<PromptingWorkflow>>(NO_FORM_EDITS);
  const [removedIds, setRemovedIds] = useState(NO_LEVELS);
  /** Of levels that were moved. */
  const [order, setOrder] = useState(NO_LEVELS);
  const [chosenLevelId, setChosenLevelId] = useState<string | null>(null);

  const initial = withDefaults(saved.workflow);
  const workflow = { ...initial, ...editsOver(entered, initial, {}) };
  const fadesAcrossSessions = isAcrossSessions(workflow);
  const changes = changedFields(initial, workflow);
  const savedOwn = saved.levels.filter((level) => isLive(level) && !level.isShared);
  const kept = savedOwn.filter(({ id }) => !removedIds.includes(id));
  const own = inOrder(kept, order);
  const shared = saved.levels.filter((level) => isLive(level) && level.isShared);
  const missing = missingPromptFadingFields({
    ...workflow,
    isAcrossSessions: fadesAcrossSessions,
    isAutoFade: workflow.autoFade,
  });
  // As they will be stored.
  const levels = [...shared, ...own].map((level, index) => ({ ...level, sortOrder: index + 1 }));
  const isOffered = (levelId: string | null) =>
    levelId !== null && levels.some(({ id }) => idsEqual(id, levelId));
  const savedActiveId = isOffered(saved.activeLevelId) ? saved.activeLevelId : null;
  // Otherwise no level is in force, and none is chosen.
  const activeLevelId = fadesAcrossSessions && isOffered(chosenLevelId) ? chosenLevelId : savedActiveId;
  const fadingLevels = fadesAcrossSessions ? inFadingOrder(levels, activeLevelId) : [];
  const isDirty =
    Object.keys(changes).length > 0 ||
    kept.length < savedOwn.length ||
    own.some(({ id }, index) => id !== kept[index]?.id) ||
    activeLevelId !== savedActiveId;
  // Sessions order the levels by their stored places, which a save puts right.
  const isMixed = own.some(({ sortOrder }) => shared.some((level) => sortOrder <= level.sortOrder));
  return {
    workflow,
    levels: shownLevels(levels, workflow),
    /** From the first that is in force to the last before Independent. */
    fadingLevels,
    activeLevelId,
    missing,
    isDirty,
    // A target without a workflow can take it as it is offered.
    canSave: (isDirty || isMixed || saved.workflow.fadingId === null) && missing.length === 0,
    change: (part: Partial<PromptingWorkflow>) =>
      setEntered((current) => withEdits(current, part, initial, {})),
    removeLevel: (id: string) => setRemovedIds((ids) => [...ids, id]),
    /** Positions among the target's own levels, as shown. */
    moveLevel: (from: number, to: number) =>
      setOrder(moveOwnLevel(own, from, to, workflow).map(({ id }) => id)),
    chooseActiveLevel: setChosenLevelId,
    async save() {
      // Prompts can only fade from a level that is in force.
      const first = workflow.autoFade || own.length > 0 ? fadingLevels[0]?.id : null;
      const levelId = activeLevelId ?? first ?? null;
      await savePromptingWorkflow(targetId, {
        changes,
        firstWorkflow: workflow,
        orderedLevels: own,
        removedIds: savedOwn.filter((level) => !kept.includes(level)).map(({ id }) => id),
        activeLevel:
          levelId === null || levelId === savedActiveId
            ? null
            : { id: levelId, isChosen: levelId === chosenLevelId, shownId: saved.activeLevelId },
      });
    },
  };
}

/** Levels without a place come last. */
function inOrder(levels: readonly TargetPromptLevel[], ids: readonly string[]): TargetPromptLevel[] {
  const placeOf = ({ id }: TargetPromptLevel) => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return [...levels].sort((first, second) => placeOf(first) - placeOf(second));
}
