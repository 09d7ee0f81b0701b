// All measures by their kind, and the way from what is stored to one of them. Codes are translated here once, where data come
// in; from then on a kind is one of a closed list.
// A new measure is a file beside this one, its lines in `MEASURES` and `FORMS`, and its card; the compiler asks for the rest,
// and `stores/observations/figuresAgree.test.ts` for a synthetic target that is measured so.
import { abcObservation } from './abcObservation';
import { count } from './count';
import { averageDuration, totalDuration } from './duration';
import { BEGINNINGS } from './entries';
import type {
  FormOfMeasure,
  Measure,
  MeasureForm,
  MeasureKind,
  MeasureSettings,
  MeasureUnit,
} from './Measure';
import { periodRate, sessionRate } from './rate';
import { taskAnalysis } from './taskAnalysis';
import { promptedTrials, trials } from './trials';

export const MEASURES: Readonly<Record<MeasureKind, Measure>> = {
  dtt: trials,
  dtt_prompting: promptedTrials,
  task_analysis: taskAnalysis,
  count,
  duration_total: totalDuration,
  duration_average: averageDuration,
  rate_session_duration: sessionRate,
  rate_observation_period: periodRate,
  abc_observation: abcObservation,
};

export const measureOf = ({
  formOfMeasureDetail: kind,
}: {
  readonly formOfMeasureDetail: MeasureKind;
}): Measure => MEASURES[kind];

const MEASURE_ENTRIES = Object.entries(MEASURES) as [MeasureKind, Measure][];

/** Of a target, by the stored code of its form of measure; null for a code that isn't known. */
export function measureKindOfCode(
  code: string | null | undefined,
  settings: MeasureSettings = {},
): MeasureKind | null {
  const [kind] =
    MEASURE_ENTRIES.find(
      ([, measure]) => measure.storedCodes.includes(code ?? '') && measure.isMeantBy(settings),
    ) ?? [];
  return kind ?? null;
}

/** Of data that are taken in a form, whichever way the target itself is measured by now. */
export function measureKindOfForm(form: MeasureForm, settings: MeasureSettings): MeasureKind {
  const kinds = MEASURE_ENTRIES.filter(([, measure]) => measure.form === form);
  const [kind] = kinds.find(([, measure]) => measure.isMeantBy(settings)) ?? kinds[0] ?? [];
  if (!kind) throw new Error(`No measure has the form ${form}`);
  return kind;
}

/** Of stored data, by the observation's code in lower case; null for an observation that holds no data of a target. */
export function measureFormOfObservation(codeId: string): MeasureForm | null {
  return (
    MEASURE_ENTRIES.find(([, measure]) => measure.observationCodes.some((id) => id === codeId))?.[1].form ??
    null
  );
}

/** Some of its kinds are taken with a stopwatch. */
export const isTimedForm = (form: MeasureForm | null): form is MeasureForm =>
  MEASURE_ENTRIES.some(([, measure]) => measure.form === form && BEGINNINGS[measure.entry] === 'stopwatch');

/** Of observations that hold a rate; `settingsOfObservation` tells its period. */
export const RATE_CODE_IDS: readonly string[] = [
  ...new Set(
    MEASURE_ENTRIES.flatMap(([, { unit, observationCodes }]) => (unit === 'rate' ? observationCodes : [])),
  ),
];

/** For whoever knows the form alone. */
export const FORMS: Readonly<Record<MeasureForm, FormOfMeasure>> = {
  dtt: trials,
  prompt: promptedTrials,
  taskAnalysis,
  count,
  duration: averageDuration,
  rate: periodRate,
  abc: abcObservation,
};

const SKILL_CODES = Object.values(FORMS).flatMap(({ targetFields, storedCodes }) =>
  targetFields ? [storedCodes] : [],
);

/** The codes of the forms in which skills are measured. */
export const FOM_CODES: readonly string[] = [...new Set(SKILL_CODES.flatMap(([code]) => code ?? []))];
export const FOM_CODES_WITH_PROMPT: readonly string[] = [...FOM_CODES, 'Prompt'];
/** Those of them that have a second code, which no behavior has. */
export const SKILL_ACQUISITION_FOM_CODES: readonly string[] = SKILL_CODES.flatMap(([, ...codes]) => codes);

/** The skill-acquisition forms behave like the plain ones. */
export const baseFormOfMeasure = (code: string): string => code.replace(/^SkillAcquisition/i, '');

/**
 * Of a target or a behavior's objective, when only the code is known: whichever its letter case, and whether it is one for
 * skills or not. Null for a code that isn't known.
 */
export function measureFormOfCode(code: string | null | undefined): MeasureForm | null {
  const base = baseFormOfMeasure(code ?? '').toLowerCase();
  const isMeant = ({ form, storedCodes }: FormOfMeasure) =>
    [form, ...storedCodes].some((known) => known.toLowerCase() === base);
  return Object.values(FORMS).find(isMeant)?.form ?? null;
}

/** As `measureFormOfCode`. */
export function unitOfCode(code: string | null | undefined): MeasureUnit | null {
  const form = measureFormOfCode(code);
  return form && FORMS[form].unit;
}

/** Whether what was recorded at several times adds up. Otherwise its average counts. */
export const addsUp = (unit: MeasureUnit | null, isTotalDuration: boolean): boolean =>
  unit === 'count' || (unit === 'duration' && isTotalDuration);
