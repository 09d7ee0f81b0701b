// Whether a behaviour objective that a session lists can take data.
import { isBehaviorObjectiveConfigured } from '../../shared/targets/configurationCompleteness';

/** What a session's objective says of its configuration. */
export interface BehaviorTargetConfig {
  fomCode: string | null;
  consecutiveSessions: number | null;
  maxCount: number | null;
  maxDuration: number | null;
  durationType: string | null;
  maxRatePerSession: number | null;
  ratePeriod: string | null;
  observationPeriodSeconds: number | null;
  isRateSessionDuration: boolean;
  providerCount: number;
}

export function isBehaviorTargetConfigured(row: BehaviorTargetConfig): boolean {
  // Only whether a type and a period are set matters here, not which.
  const isSet = (value: string | null) => (value ? 1 : null);
  return isBehaviorObjectiveConfigured(
    row.fomCode,
    row.consecutiveSessions,
    row.maxCount,
    row.maxDuration,
    isSet(row.durationType),
    row.maxRatePerSession,
    isSet(row.ratePeriod),
    row.observationPeriodSeconds,
    row.isRateSessionDuration,
    row.providerCount,
  );
}
