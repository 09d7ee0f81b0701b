// Which configuration fields a form of measure has. The target screens show exactly these.

export interface MeasureFieldVisibility {
  readonly showDurationType: boolean;
  /** The discriminative stimulus. */
  readonly showSD: boolean;
  readonly showRequiredMaterials: boolean;
  readonly showInstructions: boolean;
  readonly showPromptingWorkflow: boolean;
  readonly showInterventionTechniques: boolean;
  readonly showSteps: boolean;
  /** Minimum and expected trials. */
  readonly showTrials: boolean;
  readonly showConsecutiveSessions: boolean;
  readonly showPercentCorrect: boolean;
  readonly showMinimumCount: boolean;
  readonly showMinimumDuration: boolean;
  readonly showMinimumRate: boolean;
  readonly showRatePeriod: boolean;
}

const NONE: MeasureFieldVisibility = {
  showDurationType: false,
  showSD: false,
  showRequiredMaterials: false,
  showInstructions: false,
  showPromptingWorkflow: false,
  showInterventionTechniques: false,
  showSteps: false,
  showTrials: false,
  showConsecutiveSessions: false,
  showPercentCorrect: false,
  showMinimumCount: false,
  showMinimumDuration: false,
  showMinimumRate: false,
  showRatePeriod: false,
};

/** The usual fields, for a target whose form may not be loaded yet. */
const GENERIC: MeasureFieldVisibility = {
  ...NONE,
  showSD: true,
  showRequiredMaterials: true,
  showInstructions: true,
  showInterventionTechniques: true,
  showTrials: true,
  showConsecutiveSessions: true,
};

const COUNT: MeasureFieldVisibility = {
  ...NONE,
  showInstructions: true,
  showInterventionTechniques: true,
  showConsecutiveSessions: true,
  showMinimumCount: true,
};

const DURATION: MeasureFieldVisibility = { ...GENERIC, showDurationType: true, showMinimumDuration: true };

const RATE: MeasureFieldVisibility = {
  ...GENERIC,
  showInterventionTechniques: false,
  showMinimumRate: true,
  showRatePeriod: true,
};

export const MEASURE_TYPE_FIELD_VISIBILITY: Readonly<Record<string, MeasureFieldVisibility>> = {
  DTT: { ...GENERIC, showPromptingWorkflow: true, showPercentCorrect: true },
  TaskAnalysis: { ...GENERIC, showSteps: true, showPercentCorrect: true },
  Count: COUNT,
  SkillAcquisitionCount: COUNT,
  Duration: DURATION,
  SkillAcquisitionDuration: DURATION,
  Rate: RATE,
  SkillAcquisitionRate: RATE,
  Prompt: { ...NONE, showConsecutiveSessions: true },
};

/** No field at all for an unknown code. */
export function fieldVisibilityForMeasureType(code: string | null | undefined): MeasureFieldVisibility {
  return visibilityOf(code) ?? NONE;
}

/** The usual fields for an unknown code. */
export function fieldVisibilityOrDefault(code: string | null | undefined): MeasureFieldVisibility {
  return visibilityOf(code) ?? GENERIC;
}

function visibilityOf(code: string | null | undefined): MeasureFieldVisibility | undefined {
  return code && Object.hasOwn(MEASURE_TYPE_FIELD_VISIBILITY, code)
    ? MEASURE_TYPE_FIELD_VISIBILITY[code]
    : undefined;
}
