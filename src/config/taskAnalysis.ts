// Task analysis: how the steps of a task are chained, and the concepts that answer a step.

/** Not chained: every step is taught, in order. */
export const TA_CHAINING_TOTAL_TASK = 0;
export const TA_CHAINING_ANY_ORDER = 1;
export const TA_CHAINING_FORWARD = 2;
export const TA_CHAINING_BACKWARD = 3;

export const TA_CHAINING_LABELS: Readonly<Record<number, string>> = {
  [TA_CHAINING_TOTAL_TASK]: 'Total task',
  [TA_CHAINING_ANY_ORDER]: 'Any order (checklist)',
  [TA_CHAINING_FORWARD]: 'Forward chaining',
  [TA_CHAINING_BACKWARD]: 'Backward chaining',
};

export const TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT = 1;

/** Rules that add a chained step or take one back. */
export const TA_STEP_ADD_CONCEPT_ID = 'bf7691cd-8e63-45f5-b91c-45cde2004168';
export const TA_STEP_MOVE_BACK_CONCEPT_ID = 'f735c0a1-5a56-4e68-8d40-ea79f06efc22';

export const TA_YES_ID = '64cfb76d-1fc6-ea11-a812-000d3a58ba85';
export const TA_NO_ID = 'aeaff848-d74e-eb11-a813-000d3a58ba85';
export const TA_NA_ID = '92b84680-4f3b-4c93-9418-e0d9e033e6aa';
export const TA_PROBE_STOPPED_ID = 'a11b3398-6aec-48e5-8f78-2ba44651d426';

export type TaStepAnswer = 'independent' | 'notCompleted' | 'na' | 'probeStopped';

export function isTaChained(chaining: number | null | undefined): boolean {
  return chaining === TA_CHAINING_FORWARD || chaining === TA_CHAINING_BACKWARD;
}

/** The steps taught in a session: of a chained task the first or the last `count`, at least one. */
export function taTaughtSteps<Step>(
  steps: readonly Step[],
  chaining: number | null | undefined,
  count: number | null | undefined,
): Step[] {
  if (!isTaChained(chaining) || count == null || !(count < steps.length)) return [...steps];
  const taught = Math.max(1, Math.floor(count));
  return chaining === TA_CHAINING_FORWARD ? steps.slice(0, taught) : steps.slice(-taught);
}

export function taStepConceptId(answer: TaStepAnswer | null | undefined): string {
  if (answer === 'independent') return TA_YES_ID;
  if (answer === 'na') return TA_NA_ID;
  return answer === 'probeStopped' ? TA_PROBE_STOPPED_ID : TA_NO_ID;
}

export function taStepAnswerFromConceptId(id: string | null | undefined): TaStepAnswer {
  if (id === TA_YES_ID) return 'independent';
  if (id === TA_NA_ID) return 'na';
  return id === TA_PROBE_STOPPED_ID ? 'probeStopped' : 'notCompleted';
}
