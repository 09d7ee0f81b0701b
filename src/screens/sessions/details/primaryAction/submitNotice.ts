// Why a session can't be signed or started now, as the banner of its screen says it; for as long as there is a reason, "Sign &
// Submit" is locked. What a session has to hold stands in `noteCompleteness`, what is asked once the button is pressed in
// `SubmitFlow`, and what is checked right before the session is sent in `SubmitEncounterService`.
import { signInAsToContinueMessage } from '../../../../services/auth/identity/SignInNeededError';
import { isBeforeToday } from '../../../../services/observations/collectionGating';
import {
  isDirectTreatmentClass,
  isSubmittedAssignment,
} from '../../../../services/sessions/status/sessionStatusRules';
import {
  ALREADY_SUBMITTED_TEXT,
  AWAITING_VALIDATION_OFFLINE_TEXT,
  AWAITING_VALIDATION_TEXT,
  BEFORE_END_TIME_TEXT,
  DATA_SAVED_OFFLINE_TEXT,
  DATA_UPLOADING_TEXT,
  DECLINED_SESSION_TEXT,
  PROVIDER_ONLY_TEXT,
  SERVICE_DETAILS_MISSING_TEXT,
  START_ONLY_ON_DAY_TEXT,
  VALIDATION_ERROR_TEXT,
  VALIDATION_REARMING_TEXT,
  validationBlockMessage,
} from '../../../../services/sessions/status/sessionStatusTexts';
import { isValidationPassed, parseValidationStatus } from '../../../../shared/text/optionLabels';
import {
  isAwaitedByOwner,
  isReadyAndPassed,
  type PrimaryAction,
  type PrimaryActionInput,
} from './choosePrimaryAction';

export const NOTE_MISSING_TEXT = 'Please complete the session note before submitting.';
export const OFFLINE_SUBMIT_TEXT =
  'Your device is offline. Submitting a session requires your device to be online. ' +
  'Check your internet connection and try again.';

export interface NoticeInput extends PrimaryActionInput, PrimaryAction {
  readonly submittedOn?: string | null;
  readonly hasProvider: boolean;
  readonly hasServiceChainGap: boolean;
  readonly hasTargets: boolean;
  readonly hasNotesOrDraft: boolean;
  /** Data of the session wait to be sent. */
  readonly isUploading: boolean;
  readonly isOnline: boolean;
  /** E-mail of the one who has to sign in. */
  readonly signInOwner: string | null;
  /** The server may be asked to validate the session again. */
  readonly mayRearm: boolean;
  readonly isSubmitSettingRead: boolean;
  readonly submitsOnline: boolean;
  readonly hintsNonOwner: boolean;
}

export interface SubmitNotice {
  readonly text: string;
  /** Says that somebody else has to sign. */
  readonly isForOthers?: true;
}

export function submitNotice(input: NoticeInput): SubmitNotice | null {
  const text = input.computed === 'sign-and-submit' ? signingObstacle(input) : missingActionReason(input);
  if (text) return { text };
  return isForOthers(input) ? { text: PROVIDER_ONLY_TEXT, isForOthers: true } : null;
}

/** What keeps the offered signature from being given. */
function signingObstacle(input: NoticeInput): string | null {
  const { encounterClass, validationStatus, isOnline, signInOwner } = input;
  if (!input.isAfterEndTime) return BEFORE_END_TIME_TEXT;
  if (input.hasServiceChainGap) return SERVICE_DETAILS_MISSING_TEXT;
  if (signInOwner !== null) return signInAsToContinueMessage(signInOwner);
  if (input.submitsOnline && !isOnline) return OFFLINE_SUBMIT_TEXT;
  const isDeclined = parseValidationStatus(validationStatus) === 'Failed';
  if (isDeclined && encounterClass !== 'nonBillable') return DECLINED_SESSION_TEXT;
  if (!input.hasNotesOrDraft) return NOTE_MISSING_TEXT;
  return isAwaitedByOwner(input) ? waitingText(input) : null;
}

/** Why the owner is offered nothing. */
function missingActionReason(input: NoticeInput): string | null {
  if (isPastWithoutData(input)) return START_ONLY_ON_DAY_TEXT;
  if (isAwaitedByOwner(input) && input.computed === null) return waitingText(input);
  if (input.action !== null || !input.isOwner || !isEndedAndNotPassed(input)) return null;
  return input.isUploading ? uploadText(input) : validationBlockMessage(input.validationStatus);
}

function waitingText(input: NoticeInput): string {
  if (input.isUploading) return uploadText(input);
  if (parseValidationStatus(input.validationStatus) === 'Error') {
    return input.mayRearm ? VALIDATION_REARMING_TEXT : VALIDATION_ERROR_TEXT;
  }
  if (isSubmittedAssignment(input.rawStatus, input.submittedOn)) return ALREADY_SUBMITTED_TEXT;
  return input.isOnline ? AWAITING_VALIDATION_TEXT : AWAITING_VALIDATION_OFFLINE_TEXT;
}

const uploadText = ({ isOnline }: NoticeInput): string =>
  isOnline ? DATA_UPLOADING_TEXT : DATA_SAVED_OFFLINE_TEXT;

function isPastWithoutData(input: NoticeInput): boolean {
  return (
    input.status === 'scheduled' &&
    parseValidationStatus(input.validationStatus) !== 'Failed' &&
    input.isOwner &&
    isDirectTreatmentClass(input.encounterClass) &&
    isBeforeToday(input.startDate) &&
    input.hasTargets &&
    !input.encounterServiceHasData &&
    !input.hasTargetsWithObservations
  );
}

function isForOthers(input: NoticeInput): boolean {
  return (
    input.hintsNonOwner &&
    input.computed !== 'sign-and-submit' &&
    input.action === null &&
    !input.isOwner &&
    input.hasProvider &&
    input.isSubmitSettingRead &&
    input.isSubmitSessionEnabled &&
    (isReadyAndPassed(input) || isEndedAndNotPassed(input))
  );
}

const isEndedAndNotPassed = ({ status, isAfterEndTime, validationStatus }: NoticeInput): boolean =>
  status === 'ready-to-submit' && isAfterEndTime && !isValidationPassed(validationStatus);
