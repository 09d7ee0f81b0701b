// The supervising BCBA reads a submitted note and co-signs it.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { useToast } from '../../../components/toasts/toastContext';
import { formatDate } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import type { HomeParams } from '../../../routes/routes';
import { recordSupervisorCosignature } from '../../../services/signing/recordSignatures';
import { supervisorSignatureService } from '../../../services/signing/supervisorSignatureService';
import { splitDisplayName } from '../../../shared/text/personNames';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { AttestationStatements, SESSION_IS_ACCURATE } from '../AttestationStatements';
import { SessionNoteDocumentView } from '../SessionNoteDocumentView';
import { SignaturePadSection } from './SignaturePadSection';
import { SignatureReviewPage } from './SignatureReviewPage';
import { useSignatureReview } from './useSignatureReview';
import { useSignatureSave } from './useSignatureSave';

/**
 * Serves as the button's label, as `offlineLabel` and as the blocked reason. `SignFooter` compares
 * the last two and drops the reason line when they are equal, so they have to stay the same string
 * or the text shows twice.
 */
const OFFLINE_LABEL = 'Connect to co-sign';
const SIGNATURE_LABEL = 'Supervising BCBA signature';
const STATEMENTS = [SESSION_IS_ACCURATE];
const MESSAGES = {
  refused: {
    title: "Can't open this note for review",
    body: "This note can't be opened for your review. Contact your admin.",
  },
  gone: { title: 'This note is no longer waiting for your signature.' },
};

/**
 * The keys are also the type of the `step` state. `label` goes to the button and to
 * `AttestationStatements`, so both name the same action.
 */
const STEPS = {
  review: {
    title: 'Session Note',
    backLabel: 'Signatures',
    label: 'Co-sign Note',
    hint: 'Opens the signature step for this note',
  },
  sign: {
    title: 'Co-sign',
    backLabel: 'Note',
    label: 'Submit',
    hint: 'Records your co-signature on this session note',
  },
} as const;

const log = logger.child('SupervisorSignatureReviewScreen');

const fetchRequests = () => supervisorSignatureService.fetchSupervisorSignatures();
/**
 * Reads the store when called, without subscribing the screen to it.
 */
const removeRequest = (id: string) => useHomeDashboardStore.getState().removeSupervisorSignature(id);

/**
 * Reading and signing are two steps of one route, so the hooks stay mounted when `step` changes
 * and the loaded document needn't be requested by a second screen.
 */
export function SupervisorSignatureReviewScreen() {
  const { row } = useRoute<RouteProp<HomeParams, 'SupervisorSignatureReview'>>().params;
  const { encounterServiceId } = row;
  const { showToast } = useToast();
  const firstName = useAuthStore((state) => state.userFirstName);
  const [step, setStep] = useState<keyof typeof STEPS>('review');
  // Kept here because the document view unmounts in the 'sign' step; on the way back it gets the
  // height it had measured.
  const [documentHeight, setDocumentHeight] = useState<number | null>(null);
  const leave = useLeaveGuard(step === 'sign', () => setStep('review'));
  const review = useSignatureReview({
    row,
    drawingName: 'supervisor-review',
    fetchRequests,
    removeRequest,
    messages: MESSAGES,
  });
  const { isConnected, document, noteVersion, signature, isSignable } = review;
  const { drawing, signedAtIso } = signature;

  const { isSaving, run } = useSignatureSave({
    log,
    failureLine: 'Supervisor signature save failed:',
    failureTitle: 'Couldn’t save your signature',
    // Resolves to false with nothing recorded when the connection, the drawing's time or the
    // loaded document is lacking. The version comes from `review`, not from the route's `row`: a
    // row opened with version 7 while the server lists 8 is signed as 8. `savedAtIso` gets the
    // time that came with the signature; no new one is taken here.
    async save() {
      if (!isConnected || !signedAtIso || document.status !== 'ready') return false;
      await recordSupervisorCosignature({
        ...drawing,
        encounterAssignmentId: encounterServiceId,
        supervisorId: document.item.supervisorId,
        noteVersion,
        savedAtIso: signedAtIso,
      });
      // Reached only when recording didn't throw: after a failure the drawing and the queue entry
      // are still there for another try. Leaving comes last, once the entry is gone from the home
      // list.
      signature.forget();
      removeRequest(encounterServiceId);
      showToast({ message: cosignedText(row), variant: 'success' });
      leave();
      return true;
    },
  });

  const { title, backLabel, label, hint } = STEPS[step];
  // Either a sentence or false; `|| null` in the footer turns false into the null that enables the
  // button. In 'sign' with no `signedAtIso` it is 'Draw your signature above.', and once that is
  // set it is false.
  const blockedOnline =
    step === 'review'
      ? document.status !== 'ready' && 'The note has to load before you can sign it.'
      : !signedAtIso && 'Draw your signature above.';
  return (
    <SignatureReviewPage
      testID="supervisor-signature"
      row={row}
      step={step}
      title={title}
      toolbarTitle={STEPS.review.title}
      backLabel={backLabel}
      onBack={step === 'sign' ? () => setStep('review') : leave}
      subtitle={submittedText(row)}
      subtitleTestID="supervisor-signature-submitted"
      refusedLabel="Your last signature on this note"
      isDrawing={signature.isDrawing}
      footer={
        isSignable
          ? {
              label: isConnected ? label : OFFLINE_LABEL,
              offlineLabel: OFFLINE_LABEL,
              blocked: isConnected ? blockedOnline || null : OFFLINE_LABEL,
              busy: isSaving,
              accessibilityHint: hint,
              onPress: step === 'review' ? () => setStep('sign') : run,
            }
          : null
      }
    >
      {step === 'review' ? (
        <SessionNoteDocumentView
          {...review.documentView}
          measuredHeight={documentHeight}
          onMeasured={setDocumentHeight}
          documentTestID="supervisor-signature-document"
        />
      ) : (
        <>
          <AttestationStatements
            signerFirstName={firstName?.trim() ?? ''}
            buttonLabel={label}
            statements={STATEMENTS}
          />
          <SignaturePadSection title={SIGNATURE_LABEL} padLabel={SIGNATURE_LABEL} signature={signature} />
        </>
      )}
    </SignatureReviewPage>
  );
}

/**
 * A null `submittedOn` drops the separator along with the date.
 */
function submittedText({ providerName, submittedOn }: SignatureQueueRow): string {
  const by = `Submitted by ${providerName ?? 'a provider not on this device'}`;
  return submittedOn ? `${by} · ${formatDate(submittedOn, 'MMM d, h:mm a')}` : by;
}

/**
 * Without a first name the general sentence is used, so the toast never reads "Co-signed 's note".
 */
function cosignedText({ providerName }: SignatureQueueRow): string {
  const { first } = splitDisplayName(providerName);
  return first ? `Co-signed ${first}'s note` : 'Co-signed the note';
}
