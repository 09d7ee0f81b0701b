// The configuration of a skill target: which of its fields a form of measure has, and which it can't do without.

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

export const NO_FIELDS: MeasureFieldVisibility = {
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
export const USUAL_FIELDS: MeasureFieldVisibility = {
  ...NO_FIELDS,
  showSD: true,
  showRequiredMaterials: true,
  showInstructions: true,
  showInterventionTechniques: true,
  showTrials: true,
  showConsecutiveSessions: true,
};

export const TARGET_CONFIG_FIELD_LABELS = {
  formOfMeasure: 'Form of measure',
  percentCorrect: 'Minimum score',
  minimumCount: 'Minimum count',
  minimumDuration: 'Minimum duration',
  minimumTrials: 'Minimum trials',
  consecutiveSessions: 'Consecutive sessions',
  durationType: 'Duration type',
  observationPeriod: 'Observation period',
  steps: 'Steps',
  interventionTechniques: 'Intervention techniques',
  providers: 'Assigned providers',
} as const;

export type TargetConfigField = keyof typeof TARGET_CONFIG_FIELD_LABELS;

/** Those that only some measures need. */
export type NeededField = Exclude<TargetConfigField, 'formOfMeasure' | 'providers'>;
