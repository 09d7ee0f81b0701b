// Whether a target or a behaviour objective is configured well enough to take data, and what is
// missing. Queries and screens ask the same functions, so that they always agree.

import { FORMS, MEASURES, measureKindOfCode } from '../measures/MEASURES';
import {
  type NeededField,
  TARGET_CONFIG_FIELD_LABELS,
  type TargetConfigField,
} from '../measures/targetFields';

type OptionalNumber = number | null | undefined;

export interface MissingConfigField {
  key: TargetConfigField;
  label: string;
}

export interface SkillTargetConfig {
  fomCode: string | null | undefined;
  /** The mastery threshold: the integer detail of the form-of-measure row. */
  fomDetailInt: OptionalNumber;
  minimumTrials: OptionalNumber;
  consecutiveSessions: OptionalNumber;
  /** 0 average, 1 total, none not chosen yet. */
  durationType: OptionalNumber;
  stepCount: number;
  hasInterventionTech: boolean;
  providerCount: number;
  /** Of a rate. Undefined where nobody has asked. */
  observationTime?: ObservationTime;
}

/** For how long a rate is observed at a time. */
export interface ObservationTime {
  /** In seconds. */
  observationPeriod: OptionalNumber;
  isSessionDuration: boolean | null | undefined;
}

/** The fields that keep a skill target from being configured, in the order in which they are shown. */
export function missingTargetConfigFields(input: SkillTargetConfig): MissingConfigField[] {
  if (!input.fomCode) return [missing('formOfMeasure')];
  const fields: TargetConfigField[] = neededFields(input.fomCode, input.durationType).filter((field) =>
    isMissing(field, input),
  );
  if (input.providerCount < 1) fields.push('providers');
  return fields.map(missing);
}

export function isSkillTargetConfigured(
  fomCode: string | null | undefined,
  fomDetailInt: OptionalNumber,
  minimumTrials: OptionalNumber,
  consecutiveSessions: OptionalNumber,
  durationType: OptionalNumber,
  stepCount: number,
  hasInterventionTech: boolean,
  providerCount: number,
  observationTime?: ObservationTime,
): boolean {
  return (
    missingTargetConfigFields({
      fomCode,
      fomDetailInt,
      minimumTrials,
      consecutiveSessions,
      durationType,
      stepCount,
      hasInterventionTech,
      providerCount,
      observationTime,
    }).length === 0
  );
}

/** The lighter check of a session that lists its targets. */
export function isSessionTargetConfigured(
  fomCode: string | null | undefined,
  durationType: OptionalNumber,
  stepCount: number,
): boolean {
  const needed = neededFields(fomCode, null);
  if (needed.includes('steps')) return stepCount >= 1;
  if (needed.includes('durationType')) return durationType === 0 || durationType === 1;
  return Boolean(fomCode);
}

/** Here zero counts as set, but for the time of a rate: nothing can be counted in it. */
export function isBehaviorObjectiveConfigured(
  fomCode: string | null | undefined,
  consecutiveWeeks: OptionalNumber,
  maximumCount: OptionalNumber,
  maximumDuration: OptionalNumber,
  durationType: OptionalNumber,
  maximumRate: OptionalNumber,
  ratePeriod: OptionalNumber,
  observationPeriod: OptionalNumber,
  isSessionDuration: boolean | null | undefined,
  providerCount: number,
): boolean {
  if (!fomCode || providerCount < 1) return false;
  const values = {
    consecutiveWeeks,
    maximumCount,
    maximumDuration,
    durationType,
    maximumRate,
    ratePeriod,
    isSessionDuration: true,
    observationPeriod: canTakeRate({ observationPeriod, isSessionDuration }) ? true : null,
  };
  const form = Object.values(FORMS).find(
    ({ storedCodes: [code] }) => code?.toLowerCase() === fomCode.toLowerCase(),
  );
  return (form?.objective?.settings ?? ['consecutiveWeeks']).every((setting) => values[setting] != null);
}

/** Which value is the mastery threshold of the form. For callers outside this program. */
export function masteryThresholdForMeasure(
  fomCode: string | null | undefined,
  values: {
    percentCorrect?: OptionalNumber;
    minimumCount?: OptionalNumber;
    minimumDuration?: OptionalNumber;
  },
): number | null {
  const needed = neededFields(fomCode, 0);
  const threshold = (['percentCorrect', 'minimumCount', 'minimumDuration'] as const).find((field) =>
    needed.includes(field),
  );
  return (threshold && values[threshold]) ?? null;
}

/** What automatic fading across sessions still needs. */
export function missingPromptFadingFields(input: {
  isAcrossSessions: boolean;
  isAutoFade: boolean;
  minimumScore: OptionalNumber;
  consecutiveSessions: OptionalNumber;
}): MissingConfigField[] {
  if (!input.isAcrossSessions || !input.isAutoFade) return [];
  const fields: TargetConfigField[] = [];
  if (!isSet(input.minimumScore)) fields.push('percentCorrect');
  if (!isSet(input.consecutiveSessions)) fields.push('consecutiveSessions');
  return fields.map(missing);
}

function neededFields(fomCode: string | null | undefined, durationType: OptionalNumber): NeededField[] {
  const kind = measureKindOfCode(fomCode);
  return kind ? MEASURES[kind].neededFields(durationType) : [];
}

function isMissing(field: NeededField, input: SkillTargetConfig): boolean {
  switch (field) {
    case 'durationType':
      return !isSet(input.durationType);
    case 'observationPeriod':
      return input.observationTime !== undefined && !canTakeRate(input.observationTime);
    case 'steps':
      return input.stepCount < 2;
    case 'interventionTechniques':
      return !input.hasInterventionTech;
    case 'minimumTrials':
      return (input.minimumTrials ?? 0) < 1;
    case 'consecutiveSessions':
      return (input.consecutiveSessions ?? 0) < 1;
    // The mastery threshold, under the name of its form.
    case 'percentCorrect':
    case 'minimumCount':
    case 'minimumDuration':
      return (input.fomDetailInt ?? 0) < 1;
  }
}

const canTakeRate = ({ observationPeriod, isSessionDuration }: ObservationTime): boolean =>
  isSessionDuration === true || (observationPeriod ?? 0) > 0;

const isSet = (value: OptionalNumber): value is number => value !== null && value !== undefined;

const missing = (key: TargetConfigField): MissingConfigField => ({
  key,
  label: TARGET_CONFIG_FIELD_LABELS[key],
});
