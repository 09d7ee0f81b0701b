// An organisation may ask that a running session addresses enough goals and targets once it has lasted
// long enough. Below that, the session shows a warning.

export interface SessionActivityThreshold {
  /**
   * While this is false the warning stays null whatever the counts are, and the other settings are
   * not looked at.
   */
  readonly enabled: boolean;
  /**
   * Inclusive: with 60, a session of 59 minutes gives null and one of exactly 60 is evaluated.
   */
  readonly elapsedMinutesBeforeEvaluation: number;
  /** Goals. */
  readonly minimumProgramsAddressed: number;
  readonly minimumSkillAcquisitionTargetsAddressed: number;
  /**
   * A minimum of 0, here or in its neighbours, drops that criterion: a count of 0 already meets
   * it, and the warning text leaves it out.
   */
  readonly minimumBehaviorReductionObjectivesAddressed: number;
}

export interface SessionActivity {
  elapsedMinutes: number;
  programsAddressed: number;
  skillAcquisitionTargetsAddressed: number;
  behaviorReductionObjectivesAddressed: number;
}

/**
 * Freezing is shallow, which is enough because each value is a primitive. To change a setting,
 * spread this into a new object.
 */
export const DEFAULT_SESSION_ACTIVITY_THRESHOLD: SessionActivityThreshold = Object.freeze({
  enabled: false,
  elapsedMinutesBeforeEvaluation: 60,
  minimumProgramsAddressed: 1,
  minimumSkillAcquisitionTargetsAddressed: 1,
  minimumBehaviorReductionObjectivesAddressed: 0,
});

export function sessionActivityWarning(
  threshold: SessionActivityThreshold,
  activity: SessionActivity,
): string | null {
  if (!threshold.enabled || activity.elapsedMinutes < threshold.elapsedMinutesBeforeEvaluation) return null;
  const counts = [
    { label: 'Goals', count: activity.programsAddressed, minimum: threshold.minimumProgramsAddressed },
    {
      label: 'Skill targets',
      count: activity.skillAcquisitionTargetsAddressed,
      minimum: threshold.minimumSkillAcquisitionTargetsAddressed,
    },
    {
      label: 'Behavior objectives',
      count: activity.behaviorReductionObjectivesAddressed,
      minimum: threshold.minimumBehaviorReductionObjectivesAddressed,
    },
  ];
  // One count below its minimum is enough for the warning, and equality passes.
  if (counts.every(({ count, minimum }) => count >= minimum)) return null;
  // This filters by the minimum and not by the shortfall, so criteria that are met are listed too,
  // as in "Goals 2/1 • Skill targets 0/1".
  const parts = counts
    .filter(({ minimum }) => minimum > 0)
    .map(({ label, count, minimum }) => `${label} ${count}/${minimum}`);
  return `Session activity is below your organization's threshold: ${parts.join(' • ')}.`;
}
