// What the configuration of a behaviour objective holds, what of it can be edited, whether it was, and how that is saved.
import { type ObjectiveSettings, writeObjectiveSettings } from '../../../queries/carePlan/objectiveSettings';
import { changeAndSend } from '../../../queries/queuedWrites';
import { loadTargetDataState } from '../../../queries/targets/targetHistory';
import { writeMoveToPhase } from '../../../queries/targets/targetPhases';
import { writeAssignedProviders } from '../../../queries/targets/targetProviders';
import type { BehaviorGoalDetail } from '../../../services/behaviors/behaviorObjectives';
import { changedFields } from '../../../shared/edits/mergeEdit';
import { isBehaviorObjectiveConfigured } from '../../../shared/targets/configurationCompleteness';
import { effectiveGoalStatus, goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';

/**
 * Holds the editable configuration of an objective and works out what a save has to write. editsOf
 * copies the editable fields out of the saved configuration; isDirty and
 * saveObjectiveConfiguration both compare that copy with the current edits through changedFields,
 * so the form and the save agree on what has changed. The assigned providers are kept out of that
 * comparison and compared separately as sorted lists. The phase is a pair of stored values, from
 * which isClosed and shownStatus derive a status.
 */
export interface ObjectivePhase {
  /** As stored. */
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;
}

export interface ConfigurationEdits extends ObjectivePhase, ObjectiveSettings {
  readonly assignedProviderIds: readonly string[];
}

export interface ObjectiveConfiguration extends BehaviorGoalDetail {
  /** In the order of their names below. */
  readonly assignedProviderIds: readonly string[];
  readonly assignedProviderNames: readonly string[];
  /**
   * Read together with the rest, so it can be out of date by the time of a save, which reads it
   * again when it is false here.
   */
  readonly hasData: boolean;
  readonly hasActiveData: boolean;
}

/**
 * Compared with the status that goalStatusFromLifecycle derives, not with the stored
 * lifecycleStatus.
 */
const CLOSED_STATUSES: readonly string[] = ['mastered', 'deactivated'];

export const isClosed = ({ lifecycleStatus, achievementStatusId }: ObjectivePhase): boolean =>
  CLOSED_STATUSES.includes(goalStatusFromLifecycle(lifecycleStatus, achievementStatusId));

/** The phase as shown. What is saved decides whether the objective counts as configured. */
export function shownStatus(
  { lifecycleStatus, achievementStatusId }: ObjectivePhase,
  saved: ObjectiveConfiguration,
): string {
  // Counts the saved providers, not the edited ones: assigning a first provider in the form
  // doesn't change the shown status until it is saved.
  const isConfigured = isObjectiveConfigured(saved, saved.assignedProviderIds.length);
  return effectiveGoalStatus(lifecycleStatus, achievementStatusId, isConfigured);
}

/**
 * The priority and the instructions are left out of the type because they have no say in this. The
 * providers aren't part of the settings, so their number comes separately.
 */
export function isObjectiveConfigured(
  detail: Pick<BehaviorGoalDetail, 'formOfMeasure'> &
    Omit<ObjectiveSettings, 'highPriority' | 'instructions'>,
  providerCount: number,
): boolean {
  // The arguments go by position, so their order has to follow the parameters of the called
  // function.
  return isBehaviorObjectiveConfigured(
    detail.formOfMeasure,
    detail.consecutiveWeeks,
    detail.maximumCount,
    detail.maximumDuration,
    detail.durationType,
    detail.maximumRate,
    detail.ratePeriod,
    detail.observationPeriod,
    detail.isSessionDuration,
    providerCount,
  );
}

/**
 * Lists the fields one by one rather than spreading saved, which would bring in fields that can't
 * be edited, such as hasData or the provider names.
 */
export function editsOf(saved: ObjectiveConfiguration): ConfigurationEdits {
  return {
    lifecycleStatus: saved.lifecycleStatus,
    achievementStatusId: saved.achievementStatusId,
    assignedProviderIds: saved.assignedProviderIds,
    highPriority: saved.highPriority,
    instructions: saved.instructions,
    consecutiveWeeks: saved.consecutiveWeeks,
    maximumCount: saved.maximumCount,
    durationType: saved.durationType,
    maximumDuration: saved.maximumDuration,
    maximumRate: saved.maximumRate,
    ratePeriod: saved.ratePeriod,
    observationPeriod: saved.observationPeriod,
    isSessionDuration: saved.isSessionDuration,
  };
}

/** The order of the providers doesn't matter. */
const haveProvidersChanged = (
  { assignedProviderIds }: ConfigurationEdits,
  saved: ObjectiveConfiguration,
): boolean => [...assignedProviderIds].sort().join() !== [...saved.assignedProviderIds].sort().join();

/**
 * Providers saved as b, a and edited to a, b both join to "a,b", so picking the same people in
 * another order leaves nothing to save.
 */
export const isDirty = (edits: ConfigurationEdits, saved: ObjectiveConfiguration): boolean => {
  // Takes the providers out of the changes, since a mere reordering must not count; the next line
  // compares them by content.
  const { assignedProviderIds: _providers, ...changes } = changedFields(editsOf(saved), edits);
  return haveProvidersChanged(edits, saved) || Object.keys(changes).length > 0;
};

/**
 * Writes only how the edits differ from what was shown; all of it is stored, or nothing. Part of a care plan command.
 * Rejects when data were taken meanwhile with what was changed.
 */
export async function saveObjectiveConfiguration(
  objectiveId: string,
  edits: ConfigurationEdits,
  saved: ObjectiveConfiguration,
): Promise<void> {
  // A field that wasn't edited is undefined here, whereas null is a value it was changed to. What
  // remains in settings goes to one writer, while the phase and the providers each have their own.
  const {
    lifecycleStatus,
    achievementStatusId,
    assignedProviderIds: _providers,
    ...settings
  } = changedFields(editsOf(saved), edits);
  // Whether the edits alter how the behaviour is observed. A duration type counts only when it
  // replaces an earlier one: from null to a first type is no such change, from one type to another
  // is. The other two count whatever was saved before.
  const isObservedAnew =
    (settings.durationType !== undefined && saved.durationType !== null) ||
    settings.observationPeriod !== undefined ||
    settings.isSessionDuration !== undefined;
  await changeAndSend(async (tx) => {
    // Comes before the first write, and throwing here rejects the whole save. When the user
    // already saw that there were data, nothing is read and the change goes through.
    if (isObservedAnew && !saved.hasData && (await loadTargetDataState(objectiveId)).hasData) {
      throw new Error(`The objective ${objectiveId} has data from how it was observed`);
    }
    if (lifecycleStatus !== undefined || achievementStatusId !== undefined) {
      // Passes the edits whole, not just the changed part, so that both halves of the phase are
      // there even when only one of them changed.
      await writeMoveToPhase(tx, objectiveId, edits);
    }
    // The form of measure comes from saved because it isn't among the editable fields.
    await writeObjectiveSettings(tx, objectiveId, saved.formOfMeasure, settings);
    if (haveProvidersChanged(edits, saved)) {
      await writeAssignedProviders(tx, objectiveId, edits.assignedProviderIds, saved.assignedProviderIds);
    }
  });
}
