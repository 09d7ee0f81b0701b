// The one thing to do next with a session, as its details screen offers it: the rule that all screens share, corrected by
// what this screen knows of the server's verdict and of answers that are still being read.
import {
  getLifecycleAction,
  type LifecycleAction,
  type LifecycleInput,
} from '../../../../services/sessions/status/getLifecycleAction';
import { isDirectTreatmentClass } from '../../../../services/sessions/status/sessionStatusRules';
import { isValidationPassed, parseValidationStatus } from '../../../../shared/text/optionLabels';

export interface PrimaryActionInput
  extends Omit<LifecycleInput, 'sessionTimingEnabled' | 'enableAssessmentNote'> {
  /** Null until it is read. */
  readonly sessionTimingEnabled: boolean | null;
  readonly enableAssessmentNote: boolean;
  /** The learner is assessed with a plain note. Null until it is known. */
  readonly usesDirAssessmentNote: boolean | null;
  readonly isOwner: boolean;
  readonly isSubmitSessionEnabled: boolean;
}

export interface PrimaryAction {
  /** By the shared rule; decides which notice explains the screen. */
  readonly computed: LifecycleAction | null;
  /** What the button does. */
  readonly action: LifecycleAction | null;
  /** An answer that is still being read could change it: nothing is offered yet. */
  readonly isUnsettled: boolean;
}

const KEPT_WHILE_VALIDATED: readonly (LifecycleAction | null)[] = [
  'complete-session-note',
  'start-session',
  'end-session',
];

export function choosePrimaryAction(input: PrimaryActionInput): PrimaryAction {
  const isTimingOn = input.sessionTimingEnabled ?? false;
  const isDirNote = input.usesDirAssessmentNote ?? false;
  const computed = computeAction(input, isTimingOn, isDirNote);
  const isUnsettled =
    (input.sessionTimingEnabled === null &&
      computeAction(input, true, isDirNote) !== computeAction(input, false, isDirNote)) ||
    (input.usesDirAssessmentNote === null &&
      computeAction(input, isTimingOn, true) !== computeAction(input, isTimingOn, false));
  return { computed, action: correctAction(computed, input), isUnsettled };
}

/** The server validates the session of its owner. */
export const isAwaitedByOwner = (
  input: Pick<PrimaryActionInput, 'status' | 'isOwner' | 'isSubmitSessionEnabled'>,
): boolean =>
  (input.status === 'pending-validation' || input.status === 'validating') &&
  input.isOwner &&
  input.isSubmitSessionEnabled;

export const isReadyAndPassed = (
  input: Pick<PrimaryActionInput, 'status' | 'validationStatus' | 'isSubmitSessionEnabled'>,
): boolean =>
  input.status === 'ready-to-submit' &&
  input.isSubmitSessionEnabled &&
  isValidationPassed(input.validationStatus);

function computeAction(
  input: PrimaryActionInput,
  sessionTimingEnabled: boolean,
  isDirNote: boolean,
): LifecycleAction | null {
  const enableAssessmentNote = input.enableAssessmentNote && !isDirNote;
  const action = getLifecycleAction({ ...input, sessionTimingEnabled, enableAssessmentNote });
  // Once its note is written, a session without trials isn't started any more.
  const isStartUnneeded =
    action === 'start-session' && input.hasSessionNotes && !isDirectTreatmentClass(input.encounterClass);
  if (action && !isStartUnneeded) return action;
  return input.isOwner && isReadyAndPassed(input) ? 'sign-and-submit' : null;
}

function correctAction(computed: LifecycleAction | null, input: PrimaryActionInput): LifecycleAction | null {
  if (isAwaitedByOwner(input) && !KEPT_WHILE_VALIDATED.includes(computed)) return 'sign-and-submit';
  const { encounterClass, hasSessionNotes, startDate } = input;
  switch (computed) {
    case 'complete-session-note':
      return hasSessionNotes ? null : computed;
    case 'sign-and-submit': {
      const verdict = parseValidationStatus(input.validationStatus);
      const isRefused = verdict === 'Failed' && encounterClass !== 'nonBillable';
      return verdict === 'Pending' || isRefused ? null : computed;
    }
    case 'start-session':
      return startDate ? computed : null;
    default:
      return computed;
  }
}
