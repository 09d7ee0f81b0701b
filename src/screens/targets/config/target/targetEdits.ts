// What of a target's configuration can be edited, whether it was, and what keeps it from being saved or started.

import { isPhaseProgressionEnabled } from '../../../../ground/flags/combinedFlags';
import type { TargetSettings } from '../../../../queries/targets/saveTargetSettings';
import type { TargetConfigurationForm } from '../../../../queries/targets/targetConfigurationForm';
import type { PhaseProgressionConfig } from '../../../../services/targets/phases/phaseRules';
import type { StepRules } from '../../../../services/targets/steps/stepRules';
import { editsOver, type FieldMerges, type FormEdits, withEdits } from '../../../../shared/edits/formEdits';
import { mergeEditedIds } from '../../../../shared/edits/mergeEdit';
import {
  type MissingConfigField,
  missingTargetConfigFields,
} from '../../../../shared/targets/configurationCompleteness';
import { goalStatusFromLifecycle } from '../../../../shared/targets/goalStatus';
import { notGreaterThan } from '../../../../shared/targets/measureRules';
import {
  masteryCriteriaFromProgression,
  phaseProgressionProblem,
  phaseProgressionSignature,
  supportsPhaseProgression,
} from '../../../observations/rules/phaseProgressionRules';
import type { TargetPhase } from '../form/PhaseField';

/** Settings that both a learner's target and a library target have. */
export type SharedSettings = Omit<TargetSettings, 'highPriority' | 'targetMasteryDate' | 'baselineProbe'>;

export interface TargetValues extends TargetSettings, TargetPhase {
  readonly providerIds: readonly string[];
}

/** The form's fields, each edited as one. */
export interface TargetFields extends Omit<TargetValues, keyof TargetPhase> {
  readonly phase: TargetPhase;
  readonly progression: PhaseProgressionConfig;
  readonly stepRules: StepRules;
}

/** What of them differs from what is stored. */
export interface TargetEdits {
  readonly values: Partial<TargetValues>;
  /** Null while unchanged. */
  readonly progression: PhaseProgressionConfig | null;
  readonly stepRules: StepRules | null;
}

/** As stored. */
export interface SavedTarget {
  readonly form: TargetConfigurationForm;
  readonly progression: PhaseProgressionConfig;
  readonly stepRules: StepRules;
}

const MERGES: FieldMerges<TargetFields> = {
  providerIds: mergeEditedIds,
  interventionTechniqueIds: mergeEditedIds,
};

const TRIALS_PROBLEM = 'The number of minimum trials cannot exceed the number of expected trials.';
const CLOSED_STATUSES: readonly string[] = ['mastered', 'deactivated'];

const fieldsOf = ({ form, progression, stepRules }: SavedTarget): TargetFields => {
  const { lifecycleStatus, achievementStatusId } = form;
  return { ...form, phase: { lifecycleStatus, achievementStatusId }, progression, stepRules };
};

export function withTargetEdit(
  edits: FormEdits<TargetFields>,
  part: Partial<TargetFields>,
  saved: SavedTarget,
): FormEdits<TargetFields> {
  // What a threshold counts is told by the form of measure.
  const { formOfMeasure } = { ...saved.form, ...edits.edited };
  const edited = 'masteryThreshold' in part ? { formOfMeasure, ...part } : part;
  return withEdits(edits, edited, fieldsOf(saved), MERGES);
}

/** The edits as they stand over what is stored by now: colleagues may have changed the target since they were made. */
export function targetEditsOver(edits: FormEdits<TargetFields>, saved: SavedTarget): TargetEdits {
  const {
    phase,
    progression = null,
    stepRules = null,
    ...values
  } = editsOver(edits, fieldsOf(saved), MERGES);
  const { masteryThreshold, ...others } = values;
  const countsAsBefore = values.formOfMeasure === edits.edited.formOfMeasure;
  return { values: { ...(countsAsBefore ? values : others), ...phase }, progression, stepRules };
}

/** Only what differs from what is stored. */
export function changedValues<Values extends object>(
  edited: Partial<Values>,
  stored: Values,
): Partial<Values> {
  const isSame = (first: unknown, second: unknown) => JSON.stringify(first) === JSON.stringify(second);
  return Object.fromEntries(
    Object.entries(edited).filter(([name, value]) => !isSame(value, stored[name as keyof Values])),
  ) as Partial<Values>;
}

export function changesOf(edits: TargetEdits, saved: SavedTarget): TargetEdits {
  const { values, stepRules } = edits;
  const progression = progressionInUse(
    values.formOfMeasure === undefined ? saved.form.formOfMeasure : values.formOfMeasure,
    edits.progression,
  );
  const isNewProgression =
    progression && phaseProgressionSignature(progression) !== phaseProgressionSignature(saved.progression);
  const areNewRules = stepRules && JSON.stringify(stepRules) !== JSON.stringify(saved.stepRules);
  const { providerIds, ...others } = changedValues<TargetValues>(values, saved.form);
  // The order of the providers says nothing.
  const hasOtherProviders = providerIds && !isSameSet(providerIds, saved.form.providerIds);
  return {
    values: hasOtherProviders ? { ...others, providerIds } : others,
    progression: isNewProgression ? progression : null,
    stepRules: areNewRules ? stepRules : null,
  };
}

export const hasChanges = ({ values, progression, stepRules }: TargetEdits): boolean =>
  Object.keys(values).length > 0 || progression !== null || stepRules !== null;

/** Null where phases don't change by themselves: rules that were stored before count for nothing there. */
export const progressionInUse = <Config extends PhaseProgressionConfig | null>(
  formOfMeasure: string | null,
  progression: Config,
): Config | null =>
  supportsPhaseProgression(isPhaseProgressionEnabled(), formOfMeasure) ? progression : null;

/** Without edits of what data were taken with: a colleague may record the first ones while it is edited. */
export function withoutLockedEdits(edits: TargetEdits, { form }: SavedTarget, hasData: boolean): TargetEdits {
  if (!hasData) return edits;
  const { formOfMeasure, durationType, observationPeriod, isSessionDuration } = form;
  const { formOfMeasure: editedForm = formOfMeasure } = edits.values;
  const locked: readonly (keyof TargetValues | false)[] = [
    formOfMeasure !== null && 'formOfMeasure',
    // It counts something else with the other form.
    formOfMeasure !== null && editedForm !== formOfMeasure && 'masteryThreshold',
    durationType !== null && 'durationType',
    (isSessionDuration || observationPeriod !== null) && 'observationPeriod',
    (isSessionDuration || observationPeriod !== null) && 'isSessionDuration',
  ];
  const values = Object.entries(edits.values).filter(([name]) => !locked.some((field) => field === name));
  return { ...edits, values: Object.fromEntries(values) };
}

/** The values as shown: edited ones over stored ones, and the mastery criteria that the phase rules set. */
export function shownValues<Values extends SharedSettings>(
  stored: Values,
  edited: Partial<Values>,
  progression: PhaseProgressionConfig,
): Values {
  const values = { ...stored, ...edited };
  const criteria = masteryCriteriaFromProgression(progressionInUse(values.formOfMeasure, progression));
  return criteria
    ? { ...values, masteryThreshold: criteria.score, consecutiveSessions: criteria.count }
    : values;
}

/** Why the form can't be saved; null when it can. */
export function savingProblem(
  { name, minimumTrials, expectedTrials }: Pick<TargetValues, 'name' | 'minimumTrials' | 'expectedTrials'>,
  progression: PhaseProgressionConfig | null,
): string | null {
  if (name.trim() === '') return 'The target needs a name.';
  if (!notGreaterThan(minimumTrials, expectedTrials)) return TRIALS_PROBLEM;
  return progression && phaseProgressionProblem(progression);
}

export function missingFields(values: TargetValues, stepCount: number): MissingConfigField[] {
  return missingTargetConfigFields({
    fomCode: values.formOfMeasure,
    fomDetailInt: values.masteryThreshold,
    minimumTrials: values.minimumTrials,
    consecutiveSessions: values.consecutiveSessions,
    durationType: values.durationType,
    stepCount,
    hasInterventionTech: values.interventionTechniqueIds.length > 0,
    providerCount: values.providerIds.length,
    observationTime: values,
  });
}

/** As the care plan shows it: only a target that wasn't started waits for its configuration, as far as that is saved. */
export function shownStatus(
  { lifecycleStatus, achievementStatusId }: TargetPhase,
  form: TargetConfigurationForm,
): string {
  const isConfigured = missingFields(form, form.steps.length).length === 0;
  return goalStatusFromLifecycle(lifecycleStatus, achievementStatusId, isConfigured);
}

export const isClosedTarget = ({ lifecycleStatus, achievementStatusId }: TargetPhase): boolean =>
  CLOSED_STATUSES.includes(goalStatusFromLifecycle(lifecycleStatus, achievementStatusId));

const isSameSet = (first: readonly string[], second: readonly string[]): boolean => {
  const key = (ids: readonly string[]) =>
    ids
      .map((id) => id.toLowerCase())
      .sort()
      .join();
  return key(first) === key(second);
};
