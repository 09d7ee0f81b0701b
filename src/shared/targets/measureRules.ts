// Names of forms of measure, and small rules of the screens that configure and record them.
import { idsEqual } from '../ids/idsEqual';
import { FORMS, MEASURES, measureFormOfCode } from '../measures/MEASURES';

// For callers outside this program.
export { idsEqual } from '../ids/idsEqual';
export { baseFormOfMeasure } from '../measures/MEASURES';

/** Observation kinds whose number of trials is held against the target's minimum. */
export const MINIMUM_TRIAL_KINDS: readonly string[] = Object.entries(MEASURES).flatMap(
  ([kind, { hasMinimumTrials }]) => (hasMinimumTrials ? [kind] : []),
);

/** A code that isn't known is its own name. */
export function formOfMeasureLabel(code: string): string {
  const form = measureFormOfCode(code);
  if (form === null) return code;
  // As a code of its own; a target whose trials are prompted is stored as one with trials.
  return form === 'prompt' ? 'Prompt' : FORMS[form].label;
}

/** A list typed as free text, one item per line. Commas separate only where there is no line break. */
export function normalizeStepList(text: string | null | undefined): string | undefined {
  if (!text) return undefined;
  const items = text
    .split(/[\r\n]/.test(text) ? /\r\n|\r|\n/ : ',')
    .map((item) => item.trim())
    .filter(Boolean);
  return items.length > 0 ? items.join('\n') : undefined;
}

/** True also when either number is missing. */
export function notGreaterThan(first: number | null | undefined, second: number | null | undefined): boolean {
  return first == null || second == null || first <= second;
}

export function isMinimumTrialKind(kind: string | null | undefined): boolean {
  return MINIMUM_TRIAL_KINDS.some((known) => known === kind);
}

/** Behaviours have no minimum of trials. */
export function minimumTrialsApply(
  kind: string | null | undefined,
  type: string | null | undefined,
): boolean {
  return isMinimumTrialKind(kind) && type !== 'behavior';
}

/** Whether to offer editing a data point in place: only the user's own, entered outside a session. */
export function canEditOwnObservation(input: {
  isCreateMode: boolean;
  isEditMode: boolean;
  canEditCarePlan: boolean;
  currentUserId: string | null | undefined;
  observation: { performerId?: string | null; isManualEntry: boolean } | null | undefined;
}): boolean {
  const { observation } = input;
  if (input.isCreateMode || input.isEditMode || !input.canEditCarePlan || !observation) return false;
  return observation.isManualEntry && idsEqual(observation.performerId, input.currentUserId);
}
