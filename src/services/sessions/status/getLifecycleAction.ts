// The one thing to do next with a session, which its screen offers as the primary button.
import { isSameDay, startOfDay } from 'date-fns';
import { presentTime } from '../../../ground/platform/serverClock';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { isValidationPassed, type StoredOption } from '../../../shared/text/optionLabels';
import { parseDateMs } from '../../../shared/time/dates';
import { CLOSED_STATUSES, isDirectTreatmentClass, isSessionRunning } from './sessionStatusRules';

/**
 * The keys double as the list of possible actions and the values are the button texts, so a new
 * action starts with an entry here.
 */
const LIFECYCLE_ACTION_LABELS = {
  'start-session': 'Start Session',
  'end-session': 'End Session',
  'complete-session-note': 'Complete Session Note',
  'sign-and-submit': 'Sign & Submit',
  'review-session-note': 'Review Session Note',
} as const;

export type LifecycleAction = keyof typeof LIFECYCLE_ACTION_LABELS;

/**
 * Flags left out don't all mean the same: ownership, submitting and the three note switches count
 * as on, while `lifecycleActionOnAllTabs`, `encounterServiceHasData`, `isEvvSession` and
 * `sessionTimingEnabled` count as off.
 */
export interface LifecycleInput {
  /** As shown. */
  readonly status: SessionStatus;
  /** The server's word for the session's status, where the device has one. */
  readonly rawStatus?: string | null;
  readonly validationStatus?: StoredOption;
  readonly hasTargetsWithObservations: boolean;
  readonly hasSessionNotes: boolean;
  readonly encounterClass?: string | null;
  readonly activeTab: 'general' | 'session-note' | (string & {});
  readonly lifecycleActionOnAllTabs?: boolean;
  readonly isAfterEndTime: boolean;
  readonly encounterServiceHasData?: boolean;
  readonly isEvvSession?: boolean;
  readonly startDate?: string | null;
  readonly submittedOn?: string | null;
  readonly isOwner?: boolean;
  readonly isSubmitSessionEnabled?: boolean;
  readonly enableSupervisionNote?: boolean;
  readonly enableFamilyTrainingNote?: boolean;
  readonly enableAssessmentNote?: boolean;
  readonly sessionTimingEnabled?: boolean;
}

/**
 * Used only where the device has neither a raw status nor a submission date. A status without an
 * entry, such as `pending-validation`, is taken as 'Scheduled'.
 */
const DISPLAY_TO_RAW_STATUS: Readonly<Partial<Record<SessionStatus, string>>> = {
  submitted: 'Submitted',
  validating: 'Submitted',
  error: 'Submitted',
  declined: 'Declined',
  canceled: 'Canceled',
  inactive: 'Inactive',
  draft: 'Draft',
  'ready-to-submit': 'ReadytoSubmit',
  'in-progress': 'InProgress',
  incomplete: 'Incomplete',
};

export const lifecycleActionLabel = (action: LifecycleAction | null | undefined): string =>
  action ? LIFECYCLE_ACTION_LABELS[action] : '';

/**
 * The order decides where several actions fit: a closed session gets none, starting or ending
 * comes before the note, and a missing note before the submit. A session that is ready and
 * validated but has observations and no note therefore gives 'complete-session-note'.
 */
export function getLifecycleAction(input: LifecycleInput): LifecycleAction | null {
  const { status, activeTab, lifecycleActionOnAllTabs = false, isOwner = true } = input;
  const rawStatus = rawStatusOf(input);
  if (isOver(status, rawStatus)) return null;
  const isGeneralTab = activeTab === 'general';
  if (isGeneralTab || lifecycleActionOnAllTabs) {
    // Either status is enough: shown as 'incomplete' but stored as 'InProgress', a session still
    // has to be ended first.
    if (isSessionRunning({ status, assignmentStatus: rawStatus })) {
      if (isOwner) return 'end-session';
      if (isGeneralTab) return null;
    } else if (canStart(input, rawStatus)) {
      return 'start-session';
    }
  }
  if (isGeneralTab) {
    if (needsNote(input, rawStatus)) return 'complete-session-note';
    return input.isAfterEndTime && canSignAndSubmit(input, rawStatus) ? 'sign-and-submit' : null;
  }
  return activeTab === 'session-note' && needsNote(input, rawStatus) ? 'review-session-note' : null;
}

function rawStatusOf({ rawStatus, submittedOn, status }: LifecycleInput): string {
  // An empty raw status counts as none. Then a submission date outweighs the shown status:
  // 'scheduled' with a date becomes 'Submitted', which `isOver` closes.
  if (rawStatus) return rawStatus;
  return submittedOn ? 'Submitted' : (DISPLAY_TO_RAW_STATUS[status] ?? 'Scheduled');
}

function isOver(status: SessionStatus, rawStatus: string): boolean {
  if (CLOSED_STATUSES.includes(status) || rawStatus === 'Canceled' || rawStatus === 'Draft') return true;
  // A submitted session that waits for its verdict or was declined stays open, so that a missing
  // note can still be asked for.
  return rawStatus === 'Submitted' && status !== 'pending-validation' && status !== 'declined';
}

function canStart(input: LifecycleInput, rawStatus: string): boolean {
  const { isOwner = true, encounterServiceHasData = false, startDate, encounterClass } = input;
  if (!isOwner || encounterServiceHasData || rawStatus !== 'Scheduled') return false;
  // Without a start date the day forbids nothing.
  if (startDate && !isSameDay(parseDateMs(startDate), presentTime())) return false;
  // With timing enabled, any class but 'nonBillable' can be started. Without it, only direct
  // treatment and EVV sessions can.
  const isTimed = input.sessionTimingEnabled && encounterClass && encounterClass !== 'nonBillable';
  return Boolean(isTimed || isDirectTreatmentClass(encounterClass) || input.isEvvSession);
}

/** The session's screen also offers it for whatever is ready and validated: what forbids a submit stands in `submitNotice`. */
function canSignAndSubmit(input: LifecycleInput, rawStatus: string): boolean {
  // A non-billable session need not be stored as ready, but it too needs a passed verdict and must
  // not be shown as incomplete.
  const { isOwner = true, isSubmitSessionEnabled = true, status, encounterClass } = input;
  return (
    isSubmitSessionEnabled &&
    isOwner &&
    (rawStatus === 'ReadytoSubmit' || encounterClass === 'nonBillable') &&
    status !== 'incomplete' &&
    isValidationPassed(input.validationStatus)
  );
}

function needsNote(input: LifecycleInput, rawStatus: string): boolean {
  const { isOwner = true, startDate, encounterClass, hasTargetsWithObservations } = input;
  if (!isOwner || input.hasSessionNotes) return false;
  // Whole days are compared, so a session due later today can already ask for its note.
  if (startDate && startOfDay(parseDateMs(startDate)) > startOfDay(presentTime())) return false;
  // The three named classes ask for a note even without observations and while the session runs.
  // The others need observations and must have ended.
  switch (encounterClass) {
    case 'supervision':
      return input.enableSupervisionNote ?? true;
    case 'familyTraining':
      return input.enableFamilyTrainingNote ?? true;
    case 'assessment':
      return input.enableAssessmentNote ?? true;
    default:
      return (
        hasTargetsWithObservations && rawStatus !== 'InProgress' && isDirectTreatmentClass(encounterClass)
      );
  }
}
