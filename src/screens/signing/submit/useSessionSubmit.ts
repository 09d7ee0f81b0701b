// Submits a session with the signatures drawn for it. Nobody submits times, data or a note that have changed since they were
// shown, or a caregiver's signature under a name that is no longer on file: then the user looks again and presses once more.
import { useNavigation } from '@react-navigation/native';
import { useEffect, useRef, useState } from 'react';
import { Alert } from 'react-native';
import { useIsOpen } from '../../../components/hooks/useIsOpen';
import { type ToastRequest, useToast } from '../../../components/toasts/toastContext';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { isDatabaseGoneError } from '../../../database/base/openFailures';
import { formatDayAndTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import { refusedWriteMessage } from '../../../ground/platform/CommandAdmissionClosedError';
import { trackCommand } from '../../../ground/platform/commandGate';
import { SessionRefreshService } from '../../../services/sessions/pulled/SessionRefreshService';
import { ALREADY_SUBMITTED_TEXT } from '../../../services/sessions/status/sessionStatusTexts';
import { AlreadySubmittedError } from '../../../services/sessions/submit/SubmitEncounterService';
import type { DrawnSignatures } from '../../../services/signing/recordSignatures';
import type { SignatureDeliveryState } from '../../../services/signing/signatureRecords';
import {
  leaveSubmitSignatures,
  storeSubmitSignatures,
  submitWithSignatures,
} from '../../../services/signing/submitWithSignatures';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { deliverSignatures } from './deliverSignatures';
import { describeRefreshedFields, submitRefusalReason } from './submitTexts';
import type { SubmitSignatures } from './useSubmitSignatures';

export interface SessionSubmitOptions {
  readonly sessionId: string;
  readonly isConnected: boolean;
  /** The session's date as the user sees it, for the notice that may follow. */
  readonly dateLabel: string | null;
  /** As the screen shows them; null until they are read. */
  readonly timesAndData: string | null;
  /** Null where notes aren't signed. */
  readonly signatures: SubmitSignatures | null;
  /** Told what others have changed since the screen showed it, such as "Start time". */
  readonly onChanged: (changedFields: readonly string[]) => void;
  /** Whether the note is another one than the one shown. */
  readonly hasNoteChanged: () => Promise<boolean>;
  /** Whether other data were recorded than those shown. */
  readonly hasDataChanged: () => Promise<boolean>;
  readonly leave: () => void;
}

interface SubmitAttempt extends SessionSubmitOptions {
  readonly tell: (title: string, text: string) => void;
}

const TOASTS: Readonly<Record<SignatureDeliveryState, ToastRequest>> = {
  delivered: { message: 'Session Submitted', variant: 'success' },
  pending: { message: 'Session submitted. Signatures are still sending.', variant: 'warning' },
  refused: {
    message:
      'Session submitted, but your organization’s server did not accept the signatures. Please contact support.',
    variant: 'error',
    numberOfLines: 0,
  },
};

const CHANGED_TEXT =
  'This session’s times or data have changed since you opened this page. Please check them and tap Submit again.';
const SIGNATURES_NOT_SAVED_TEXT =
  'Your session was submitted, but its signatures could not be saved. Please tap Submit again to save them.';
/** The server may have it: a second submit of it finds out, and moves nothing. */
const INTERRUPTED_TEXT = 'The submit was interrupted on this device. Please tap Submit again.';
const NOTE_LABEL = 'Session note';
const DATA_LABEL = 'Recorded data';
const CAREGIVER_DROPPED_TEXT = 'This caregiver signature wasn’t saved.';

const log = logger.child('SignAndSubmitSessionScreen');

export function useSessionSubmit(options: SessionSubmitOptions) {
  const { showToast } = useToast();
  const [isSubmitting, setIsSubmitting] = useState(false);
  /** A session that is submitted by then may still lack the signatures that were drawn here. */
  const [hasTried, setHasTried] = useState(false);
  const isRunning = useRef(false);
  /** Stays so when the signatures could not be stored: the next attempt is about them alone. */
  const isSubmitted = useRef(false);
  const isOpen = useIsOpen();
  const { isFocused } = useNavigation();
  const { sessionId, timesAndData } = options;
  /** The times and data that the clinician has looked at. Null after a message that asks to look again. */
  const checked = useRef(timesAndData);
  useEffect(() => {
    checked.current ??= timesAndData;
  });
  useEffect(
    () => () => {
      if (!isRunning.current) leaveSubmitSignatures(sessionId);
    },
    [sessionId],
  );

  const submit = async () => {
    if (isRunning.current) return;
    if (timesAndData !== null && checked.current !== timesAndData && !isSubmitted.current) {
      checked.current = timesAndData;
      Alert.alert('Session Updated', CHANGED_TEXT);
      return;
    }
    isRunning.current = true;
    setIsSubmitting(true);
    setHasTried(true);
    const named = (text: string) => (isFocused() ? text : withSessionTime(sessionId, text));
    const tell: SubmitAttempt['tell'] = (title, text) => Alert.alert(title, named(text));
    try {
      const outcome = await submitOnce({ ...options, tell }, isSubmitted);
      if (!outcome) {
        checked.current = null;
        return;
      }
      if (outcome === 'refused') showToast({ ...TOASTS.refused, message: named(TOASTS.refused.message) });
      else if (outcome !== 'elsewhere') showToast(TOASTS[outcome]);
      if (isOpen()) options.leave();
    } catch (error) {
      reportFailure(error, isSubmitted.current, tell);
    } finally {
      isRunning.current = false;
      if (!isOpen()) leaveSubmitSignatures(sessionId);
      setIsSubmitting(false);
    }
  };
  return { isSubmitting, hasTried, submit };
}

/**
 * By then the user may be with another session: the text begins with the day and time of the one it means. It names no learner,
 * as it may come up over the sign-in page, which is open to all.
 */
function withSessionTime(sessionId: string, text: string): string {
  const session = useSessionsStore.getState().getSessionById(sessionId);
  return session ? `${formatDayAndTime(session.startDate)}\n${text}` : text;
}

/** Null when the user has to look at something first. */
async function submitOnce(
  options: SubmitAttempt,
  isSubmitted: { current: boolean },
): Promise<SignatureDeliveryState | 'elsewhere' | null> {
  try {
    return await submitAndSign(options, isSubmitted);
  } catch (error) {
    if (!(error instanceof AlreadySubmittedError)) throw error;
    await refuseSecondSubmit(options);
    return 'elsewhere';
  }
}

async function submitAndSign(
  options: SubmitAttempt,
  isSubmitted: { current: boolean },
): Promise<SignatureDeliveryState | null> {
  const { sessionId, isConnected, signatures, tell } = options;
  if (signatures?.isCaregiverSigned && !(await signatures.signers.confirmPick())) {
    tell(
      'Caregivers Changed',
      'The client’s caregivers changed while this was open. Check who signed the caregiver signature, then tap Submit again.',
    );
    return null;
  }
  if (isConnected && !isSubmitted.current && (await hasChangedElsewhere(options))) return null;
  const submitting = submitAndStore(options, isSubmitted);
  // A closing account or window waits for submit and signatures: the session would stay behind without them.
  trackCommand(submitting);
  const stored = await submitting;
  if (!signatures || !stored) return 'delivered';
  const outcome = await deliverSignatures(sessionId, stored.ids, options.dateLabel);
  signatures.forget();
  signatures.audit.recorded(stored.drawn.caregiver?.capture ?? null);
  return outcome;
}

/** Null where notes aren't signed. */
async function submitAndStore(
  { sessionId, isConnected, signatures }: SessionSubmitOptions,
  isSubmitted: { current: boolean },
): Promise<{ ids: string[]; drawn: DrawnSignatures } | null> {
  const checkAccount = guardCurrentConnectionGeneration();
  if (!isSubmitted.current) {
    const submit = () => useSessionsStore.getState().submitSession(sessionId, isConnected);
    await (signatures ? submitWithSignatures(sessionId, drawnSignatures(signatures), submit) : submit());
  }
  isSubmitted.current = true;
  if (!signatures) return null;
  // Another account may be open by now: the signatures belong to none but the session's.
  checkAccount();
  const drawn = drawnSignatures(signatures);
  return { ids: await storeSubmitSignatures(sessionId, drawn), drawn };
}

async function refuseSecondSubmit({ sessionId, signatures, tell }: SubmitAttempt): Promise<void> {
  log.note('Sign & Submit: the session was submitted elsewhere');
  const texts = [ALREADY_SUBMITTED_TEXT];
  if (signatures) {
    if (signatures.isCaregiverSigned) texts.push(CAREGIVER_DROPPED_TEXT);
    // The signatures that were kept for this submit would go under the other one.
    await storeSubmitSignatures(sessionId, {});
    signatures.forget();
  }
  void useSessionsStore.getState().loadSessions();
  tell('Session Already Submitted', texts.join(' '));
}

/** Shows what others have changed, and asks the clinician to look at it. */
async function hasChangedElsewhere({
  sessionId,
  signatures,
  hasNoteChanged,
  hasDataChanged,
  onChanged,
  tell,
}: SubmitAttempt): Promise<boolean> {
  const change = await SessionRefreshService.fetchAndApplyRemoteSession(sessionId);
  if (change?.isSubmittedElsewhere) throw new AlreadySubmittedError();
  const isOtherNote = await hasNoteChanged();
  // The clinician looks again; the caregiver has signed what was shown then.
  if (isOtherNote) signatures?.clearCaregiver();
  const changedFields = [...(change?.changedFields ?? []), ...(isOtherNote ? [NOTE_LABEL] : [])];
  if (changedFields.length === 0 && (await hasDataChanged())) changedFields.push(DATA_LABEL);
  if (changedFields.length === 0) return false;
  await useSessionsStore.getState().showStoredTimes(sessionId);
  onChanged(changedFields);
  void useSessionsStore.getState().loadSessions();
  tell(
    'Session Updated',
    `This session was just changed on another device. ${describeRefreshedFields(changedFields)} ` +
      'Please review the updated details and tap Submit again to confirm.',
  );
  return true;
}

function drawnSignatures({
  provider,
  caregiver,
  isProviderSigned,
  isCaregiverSigned,
  signers,
  audit,
}: SubmitSignatures): DrawnSignatures {
  return {
    provider: isProviderSigned ? { ...provider.drawing, savedAtIso: provider.signedAtIso } : null,
    caregiver: isCaregiverSigned
      ? {
          ...caregiver.drawing,
          savedAtIso: caregiver.signedAtIso,
          contactId: signers.selected?.id ?? null,
          signerName: signers.selected?.name ?? null,
          capture: audit.settle(),
        }
      : null,
  };
}

/** `isSubmitted`: the session is, and only its signatures could not be stored. */
function reportFailure(error: unknown, isSubmitted: boolean, tell: SubmitAttempt['tell']): void {
  const refusal = submitRefusalReason(error);
  if (refusal) log.note('Sign & Submit: the submit was refused, and the provider was told why');
  else if (error instanceof SyncCancelledError) {
    log.note('Sign & Submit: the submit was cancelled by a sign-out or an environment switch');
  } else log.warn('Sign & Submit failed:', error);
  tell(
    'Issue Submitting Session',
    (isSubmitted && SIGNATURES_NOT_SAVED_TEXT) ||
      refusal ||
      refusedWriteMessage(error) ||
      (isDatabaseGoneError(error) && INTERRUPTED_TEXT) ||
      'There was an issue submitting your session. Please reach out to support.',
  );
}
