// The supervising BCBA reads a submitted note and co-signs it.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { useLeaveGuard } from '../../../components/hooks/useLeaveGuard';
import { useToast } from '../../../components/toasts/toastContext';
import type { HomeParams } from '../../../navigation/routes';
import { logger } from '../../../services/logger/logger';
import { recordSupervisorCosignature } from '../../../services/session/signatures/recordSignatures';
import { supervisorSignatureService } from '../../../services/session/signatures/supervisorSignatureService';
import { syncService } from '../../../services/sync/syncService';
import { formatDate } from '../../../shared/formatDates';
import { splitDisplayName } from '../../../shared/personNames';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { AttestationStatements } from '../AttestationStatements';
import { useSignatureDrawing } from '../capture/useSignatureDrawing';
import { DOCUMENT_LOADING_TITLE } from '../documentMessages';
import { SessionNoteDocumentView } from '../SessionNoteDocumentView';
import { SignaturePadSection } from './SignaturePadSection';
import { SignatureReviewPage } from './SignatureReviewPage';
import { useSignatureQueueDocument } from './useSignatureQueueDocument';
import { useSignatureSave } from './useSignatureSave';

const OFFLINE_LABEL = 'Connect to co-sign';
const SIGNATURE_LABEL = 'Supervising BCBA signature';
const STATEMENTS = ['I confirmed the session details and data are accurate.'];
const MESSAGES = {
  refused: {
    title: "Can't open this note for review",
    body: "This note can't be opened for your review. Contact your admin.",
  },
  gone: { title: 'This note is no longer waiting for your signature.' },
};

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
const removeRequest = (id: string) => useHomeDashboardStore.getState().removeSupervisorSignature(id);

export function SupervisorSignatureReviewScreen() {
  const { row } = useRoute<RouteProp<HomeParams, 'SupervisorSignatureReview'>>().params;
  const { encounterServiceId } = row;
  const { showToast } = useToast();
  const isConnected = useConnectivity();
  const firstName = useAuthStore((state) => state.userFirstName);
  const [step, setStep] = useState<keyof typeof STEPS>('review');
  const [documentHeight, setDocumentHeight] = useState<number | null>(null);
  const leave = useLeaveGuard(step === 'sign', () => setStep('review'));
  const { document, message, retry } = useSignatureQueueDocument({
    encounterServiceId,
    isConnected,
    fetchRequests,
    removeRequest,
    messages: MESSAGES,
  });
  // The list may be older than the note: what was drawn for its last version signs no other.
  const { noteVersion } = document.status === 'ready' ? document.item : row;
  const signature = useSignatureDrawing(`supervisor-review:${encounterServiceId}:${noteVersion}`);
  const { drawing, signedAtIso } = signature;

  const { isSaving, run } = useSignatureSave({
    log,
    failureLine: 'Supervisor signature save failed:',
    failureTitle: 'Couldn’t save your signature',
    async save() {
      if (!isConnected || !signedAtIso || document.status !== 'ready') return false;
      await recordSupervisorCosignature({
        ...drawing,
        encounterAssignmentId: encounterServiceId,
        supervisorId: document.item.supervisorId,
        noteVersion,
        savedAtIso: signedAtIso,
      });
      signature.forget();
      syncService.pushAfterMutation();
      removeRequest(encounterServiceId);
      showToast({ message: cosignedText(row), variant: 'success' });
      leave();
      return true;
    },
  });

  const { title, backLabel, label, hint } = STEPS[step];
  const blockedOnline =
    step === 'review'
      ? document.status !== 'ready' && 'The note has to load before you can sign it.'
      : !signedAtIso && 'Draw your signature above.';
  const hasFooter = document.status !== 'gone' && document.status !== 'refused';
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
        hasFooter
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
          html={document.status === 'ready' && !message ? document.html : null}
          message={message}
          loadingTitle={DOCUMENT_LOADING_TITLE}
          onRetry={retry}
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

function submittedText({ providerName, submittedOn }: SignatureQueueRow): string {
  const by = `Submitted by ${providerName ?? 'a provider not on this device'}`;
  return submittedOn ? `${by} · ${formatDate(submittedOn, 'MMM d, h:mm a')}` : by;
}

function cosignedText({ providerName }: SignatureQueueRow): string {
  const { first } = splitDisplayName(providerName);
  return first ? `Co-signed ${first}'s note` : 'Co-signed the note';
}
