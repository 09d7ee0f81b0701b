// The rows of a goal's target list: the clinician's own library targets, and the learner's targets that stem from the same
// goal.
import type { PatientTarget, UserTargetDefinition } from '../../../queries/targets/targetDefinitions';
import { idsEqual } from '../../../shared/ids/idsEqual';

export interface GoalTargetItem {
  /** A library target, or the learner's target where the clinician has no library target for it. */
  readonly id: string;
  readonly description: string;
  /** Code; empty when it stands only in the configuration. */
  readonly formOfMeasure: string;
  /** The learner's target; null while the row is not in the care plan. */
  readonly carePlanTargetId: string | null;
  /** The library target from which a learner's target without one of the clinician's own was made. */
  readonly planDefGoalId: string | null;
  readonly sdInstructions: string | null;
  readonly instructions: string | null;
  readonly requiredMaterial: string | null;
  readonly authorId: string | null;
}

const NO_TEXTS = { sdInstructions: null, instructions: null, requiredMaterial: null };

export const isInCarePlan = (row: GoalTargetItem): boolean => row.carePlanTargetId !== null;

/** A target of the learner that was made from nothing in the library. */
export const isCustomPlanTarget = (row: GoalTargetItem): boolean =>
  row.carePlanTargetId === row.id && row.planDefGoalId === null;

export const isOwnLibraryTarget = (row: GoalTargetItem, userId: string): boolean =>
  idsEqual(row.authorId, userId) && row.carePlanTargetId !== row.id;

/** Under which two names count as one. */
export const nameKey = (name: string): string => name.trim().toLowerCase();

export function newLibraryTarget(id: string, description: string, authorId: string): GoalTargetItem {
  return {
    ...NO_TEXTS,
    id,
    description,
    authorId,
    formOfMeasure: '',
    carePlanTargetId: null,
    planDefGoalId: null,
  };
}

/**
 * By name, and each name once: the row that is in the care plan stands for the others. Of several targets made from one
 * definition, as copies are, the definition's row stands for the one of its name.
 */
export function mergeTargetRows(
  ownTargets: readonly UserTargetDefinition[],
  learnerTargets: readonly PatientTarget[],
): GoalTargetItem[] {
  const targetMadeFrom = ({ id, description }: UserTargetDefinition): PatientTarget | undefined => {
    const made = learnerTargets.filter(({ planDefGoalId }) => planDefGoalId === id);
    return made.find((target) => nameKey(target.description) === nameKey(description)) ?? made[0];
  };
  const listed = new Set(ownTargets.map(targetMadeFrom));
  const rows: GoalTargetItem[] = [
    ...ownTargets.map((target) => ({
      id: target.id,
      description: target.description,
      formOfMeasure: target.formOfMeasure,
      carePlanTargetId: targetMadeFrom(target)?.goalId ?? null,
      planDefGoalId: null,
      sdInstructions: target.sdInstructions,
      instructions: target.instructions,
      requiredMaterial: target.requiredMaterial,
      authorId: target.authorId,
    })),
    ...learnerTargets
      .filter((target) => !listed.has(target))
      .map(({ goalId, planDefGoalId, description }) => ({
        ...newLibraryTarget(goalId, description, ''),
        authorId: null,
        carePlanTargetId: goalId,
        planDefGoalId,
      })),
  ].sort((first, second) => first.description.localeCompare(second.description));

  const byName = new Map<string, GoalTargetItem>();
  for (const row of rows) {
    const known = byName.get(nameKey(row.description));
    if (!known || (isInCarePlan(row) && !isInCarePlan(known))) byName.set(nameKey(row.description), row);
  }
  return [...byName.values()];
}
