// The phase of a target or behaviour objective as the care plan shows it, from its newest lifecycle activity and the
// columns of `TARGET_CONFIG_SQL` or `BEHAVIOR_CONFIG_SQL`.
import {
  isBehaviorObjectiveConfigured,
  isSkillTargetConfigured,
} from '../../shared/targets/configurationCompleteness';
import { effectiveGoalStatus, goalStatusFromLifecycle } from '../../shared/targets/goalStatus';
import { isTrueLike } from '../../shared/text/lenientBoolean';

/** Servers store numbers as texts in places. */
type StoredNumber = number | string | null;

/**
 * The count and flag columns may arrive as 1, '1' or null, so they must pass through `asNumber` or
 * `isTrueLike` before a comparison: '1' === 1 is false.
 */
export interface TargetConfigColumns {
  cfg_fomCode: string | null;
  cfg_fomDetailInt: StoredNumber;
  cfg_minimumTrials: StoredNumber;
  cfg_consecutiveSessions: StoredNumber;
  cfg_durationType: StoredNumber;
  cfg_stepCount: StoredNumber;
  cfg_hasInterventionTech: StoredNumber;
  cfg_providerCount: StoredNumber;
  cfg_observationPeriod: StoredNumber;
  cfg_isSessionDuration: StoredNumber;
}

export interface BehaviorConfigColumns {
  bcfg_fomCode: string | null;
  bcfg_consecutiveWeeks: StoredNumber;
  bcfg_maximumCount: StoredNumber;
  bcfg_maximumDuration: StoredNumber;
  bcfg_durationType: StoredNumber;
  bcfg_maximumRate: StoredNumber;
  bcfg_ratePeriod: StoredNumber;
  bcfg_observationPeriod: StoredNumber;
  bcfg_isSessionDuration: StoredNumber;
  bcfg_providerCount: StoredNumber;
}

/**
 * A null `effectiveStatus` is read as 'Proposed' by both status functions below, while a null
 * `achievementStatusId` is handed on as it is.
 */
export interface LifecycleColumns {
  effectiveStatus: string | null;
  achievementStatusId: string | null;
}

export function skillTargetStatus(row: LifecycleColumns & TargetConfigColumns): string {
  const { effectiveStatus, achievementStatusId } = row;
  return goalStatusFromLifecycle(
    effectiveStatus ?? 'Proposed',
    achievementStatusId,
    hasCompleteTargetConfig(row),
  );
}

/**
 * A missing step or provider count becomes 0, and a missing `cfg_hasInterventionTech` becomes
 * false, since null === 1 fails. The other numbers stay null, so that the completeness rules can
 * tell a setting that was not made from a 0. The arguments go by position and several neighbours
 * share a type, so the compiler won't notice a swap.
 */
export function hasCompleteTargetConfig(row: TargetConfigColumns): boolean {
  return isSkillTargetConfigured(
    row.cfg_fomCode,
    asNumber(row.cfg_fomDetailInt),
    asNumber(row.cfg_minimumTrials),
    asNumber(row.cfg_consecutiveSessions),
    asNumber(row.cfg_durationType),
    asNumber(row.cfg_stepCount) ?? 0,
    asNumber(row.cfg_hasInterventionTech) === 1,
    asNumber(row.cfg_providerCount) ?? 0,
    {
      observationPeriod: asNumber(row.cfg_observationPeriod),
      isSessionDuration: isTrueLike(row.cfg_isSessionDuration),
    },
  );
}

/** An objective that isn't configured is shown so, whatever its phase. */
export function behaviorTargetStatus(row: LifecycleColumns & BehaviorConfigColumns): string {
  const isConfigured = isBehaviorObjectiveConfigured(
    row.bcfg_fomCode,
    asNumber(row.bcfg_consecutiveWeeks),
    asNumber(row.bcfg_maximumCount),
    asNumber(row.bcfg_maximumDuration),
    asNumber(row.bcfg_durationType),
    asNumber(row.bcfg_maximumRate),
    asNumber(row.bcfg_ratePeriod),
    asNumber(row.bcfg_observationPeriod),
    isTrueLike(row.bcfg_isSessionDuration),
    asNumber(row.bcfg_providerCount) ?? 0,
  );
  return effectiveGoalStatus(row.effectiveStatus ?? 'Proposed', row.achievementStatusId, isConfigured);
}

/**
 * The empty text needs its own case: Number('') is 0, which would pass for a stored zero. So '3'
 * gives 3 and 0 stays 0, while null, undefined and '' give null, which lets the `?? 0` of the
 * callers take effect.
 */
const asNumber = (value: StoredNumber | undefined): number | null =>
  value === null || value === undefined || value === '' ? null : Number(value);
