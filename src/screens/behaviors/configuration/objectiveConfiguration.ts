// What the configuration of a behaviour objective holds, what of it can be edited, and whether it was.
import type { ObjectiveSettings } from '../../../queries/carePlan/objectiveSettings';
import type { BehaviorGoalDetail } from '../../../services/behaviors/behaviorObjectives';
import { isBehaviorObjectiveConfigured } from '../../../shared/targets/configurationCompleteness';
import { effectiveGoalStatus, goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { changedValues } from '../../targets/config/target/targetEdits';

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
  readonly hasData: boolean;
  readonly hasActiveData: boolean;
}

const CLOSED_STATUSES: readonly string[] = ['mastered', 'deactivated'];

export const isClosed = ({ lifecycleStatus, achievementStatusId }: ObjectivePhase): boolean =>
  CLOSED_STATUSES.includes(goalStatusFromLifecycle(lifecycleStatus, achievementStatusId));

/** The phase as shown. What is saved decides whether the objective counts as configured. */
export function shownStatus(
  { lifecycleStatus, achievementStatusId }: ObjectivePhase,
  saved: ObjectiveConfiguration,
): string {
  const isConfigured = isObjectiveConfigured(saved, saved.assignedProviderIds.length);
  return effectiveGoalStatus(lifecycleStatus, achievementStatusId, isConfigured);
}

export function isObjectiveConfigured(
  detail: Pick<BehaviorGoalDetail, 'formOfMeasure'> &
    Omit<ObjectiveSettings, 'highPriority' | 'instructions'>,
  providerCount: number,
): boolean {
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

export const hasPhaseChanged = (edits: ObjectivePhase, saved: ObjectivePhase): boolean =>
  edits.lifecycleStatus !== saved.lifecycleStatus || edits.achievementStatusId !== saved.achievementStatusId;

/** The order of the providers doesn't matter. */
export const haveProvidersChanged = (
  { assignedProviderIds }: ConfigurationEdits,
  saved: ObjectiveConfiguration,
): boolean => [...assignedProviderIds].sort().join() !== [...saved.assignedProviderIds].sort().join();

/** A colleague may have changed the others since they were read. */
export function changedSettings(
  edits: ConfigurationEdits,
  stored: Partial<ConfigurationEdits>,
): Partial<ObjectiveSettings> {
  const {
    lifecycleStatus: _status,
    achievementStatusId: _achievement,
    assignedProviderIds: _providers,
    ...changes
  } = changedValues<Partial<ConfigurationEdits>>(edits, stored);
  return changes;
}

export function isDirty(edits: ConfigurationEdits, saved: ObjectiveConfiguration): boolean {
  const { assignedProviderIds: _providers, ...values } = edits;
  return (
    haveProvidersChanged(edits, saved) ||
    Object.entries(values).some(([field, value]) => value !== saved[field as keyof typeof values])
  );
}
