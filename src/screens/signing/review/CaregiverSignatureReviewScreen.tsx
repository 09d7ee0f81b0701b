// A caregiver reads a submitted note and signs it on the clinician's device.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { Alert, Text } from 'react-native';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useIsOpen } from '../../../components/hooks/useIsOpen';
import { usePalette } from '../../../components/hooks/usePalette';
import { useToast } from '../../../components/toasts/toastContext';
import { formatDate } from '../../../ground/dates/formatDates';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { typography } from '../../../ground/theme/themeTokens';
import type { HomeParams } from '../../../routes/routes';
import { recordCaregiverSignature } from '../../../services/signing/recordSignatures';
import { CHOOSE_CAREGIVER_TEXT } from '../../../services/signing/signatureRefusals';
import { supervisorSignatureService } from '../../../services/signing/supervisorSignatureService';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { useSignatureCaptureAudit } from '../capture/useSignatureCaptureAudit';
import { SessionNoteDocumentView } from '../SessionNoteDocumentView';
import { CaregiverSignerPicker } from './CaregiverSignerPicker';
import { CAREGIVER_PAD_LABEL, LOADING_CAREGIVERS_TEXT, LOCATION_RECORDED_TEXT } from './caregiverTexts';
import { SignaturePadSection } from './SignaturePadSection';
import { SignatureReviewPage } from './SignatureReviewPage';
import { caregiverSignerState, useCaregiverSigners } from './useCaregiverSigners';
import { useSignatureReview } from './useSignatureReview';
import { useSignatureSave } from './useSignatureSave';

const TITLE = 'Caregiver signature';
const OFFLINE_LABEL = 'Connect to save';
const MESSAGES = {
  refused: {
    title: "Can't open this note",
    body: "This note can't be opened for a caregiver signature. Contact your admin.",
  },
  gone: { title: 'This note is no longer waiting for a caregiver signature.' },
};
const SIGNER_TEXTS = {
  failed: 'The client’s caregivers didn’t load, so nobody can be named as the signer. Tap Try again above.',
  loading: LOADING_CAREGIVERS_TEXT,
  unnamed: CHOOSE_CAREGIVER_TEXT,
} as const;

const log = logger.child('CaregiverSignatureReviewScreen');

const fetchRequests = () => supervisorSignatureService.fetchCaregiverSignatures();
const removeRequest = (id: string) => useHomeDashboardStore.getState().removeCaregiverSignature(id);

export function CaregiverSignatureReviewScreen() {
  const navigation = useNavigation();
  const { row } = useRoute<RouteProp<HomeParams, 'CaregiverSignatureReview'>>().params;
  const { encounterServiceId } = row;
  const { textSecondary } = usePalette();
  const { showToast } = useToast();
  const isOpen = useIsOpen();
  const review = useSignatureReview({
    row,
    drawingName: 'caregiver-review',
    fetchRequests,
    removeRequest,
    messages: MESSAGES,
  });
  const { isConnected, document, noteVersion, signatureKey, signature, isSignable } = review;
  const { drawing, signedAtIso } = signature;
  const isSigned = signedAtIso !== null;
  const signers = useCaregiverSigners(encounterServiceId, signatureKey, true);
  const audit = useSignatureCaptureAudit(
    signatureKey,
    isSigned,
    featureFlagService.isEnabled('enableSessionNoteSignatures'),
  );
  const isReady = document.status === 'ready';
  useBusyHold(isSigned);

  const { isSaving, run } = useSignatureSave({
    log,
    failureLine: 'Caregiver signature save failed:',
    failureTitle: 'Couldn’t save the signature',
    async save() {
      if (!isConnected || !signedAtIso || document.status !== 'ready') return false;
      if (!(await signers.confirmPick())) {
        Alert.alert(
          'Caregivers Changed',
          'The client’s caregivers changed while this was open. Check who signed, then tap Save signature again.',
        );
        return false;
      }
      const capture = audit.settle();
      await recordCaregiverSignature({
        ...drawing,
        encounterAssignmentId: encounterServiceId,
        contactId: signers.selected?.id ?? null,
        signerName: signers.selected?.name ?? null,
        noteVersion,
        savedAtIso: signedAtIso,
        capture,
      });
      signature.forget();
      signers.releasePick();
      audit.recorded(capture);
      removeRequest(encounterServiceId);
      showToast({ message: `${TITLE} saved`, variant: 'success' });
      if (isOpen()) navigation.goBack();
      return true;
    },
  });

  const blockedReason = (): string | null => {
    if (!isConnected) return OFFLINE_LABEL;
    if (!isReady) return 'The note has to load before the caregiver can sign it.';
    if (!isSigned) return 'Have the caregiver sign above.';
    const state = caregiverSignerState(signers, isSigned, true);
    return state && SIGNER_TEXTS[state];
  };
  const clear = () => {
    signers.releasePick();
    signature.onClear();
  };
  return (
    <SignatureReviewPage
      testID="caregiver-signature"
      row={row}
      title={TITLE}
      backLabel="Signatures"
      onBack={navigation.goBack}
      subtitle={sessionText(row)}
      subtitleTestID="caregiver-signature-session"
      refusedLabel="The last caregiver signature on this note"
      isDrawing={signature.isDrawing}
      footer={
        isSignable
          ? {
              label: isConnected ? 'Save signature' : OFFLINE_LABEL,
              offlineLabel: OFFLINE_LABEL,
              blocked: blockedReason(),
              busy: isSaving,
              accessibilityHint: 'Records the caregiver signature on this session note',
              onPress: run,
            }
          : null
      }
    >
      <SessionNoteDocumentView {...review.documentView} documentTestID="caregiver-signature-document" />
      {isReady ? (
        <SignaturePadSection
          testID="caregiver-signature-pad-section"
          title={TITLE}
          padLabel={CAREGIVER_PAD_LABEL}
          signature={signature}
          onClear={clear}
          note={audit.enabled ? LOCATION_RECORDED_TEXT : null}
        >
          <Text style={[typography.subhead, { color: textSecondary }]}>
            Hand the device to the caregiver to sign.
          </Text>
          <CaregiverSignerPicker signers={signers} locked={isSigned} />
        </SignaturePadSection>
      ) : null}
    </SignatureReviewPage>
  );
}

const sessionText = ({ serviceName, sessionStart }: SignatureQueueRow): string =>
  [serviceName, sessionStart && formatDate(sessionStart, 'MMM d, yyyy')].filter(Boolean).join(' · ');
