// The signatures that are drawn before a session is submitted: the provider's and a caregiver's.
import { formatDate } from '../../../ground/dates/formatDates';
import type { Session } from '../../../services/sessions/list/Session';
import type { SignatureRequirement } from '../../../services/signing/signatureRequirements';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import { useSignatureCaptureAudit } from '../capture/useSignatureCaptureAudit';
import { type SignatureDrawingControls, useSignatureDrawing } from '../capture/useSignatureDrawing';
import { caregiverSignerState, useCaregiverSigners } from '../review/useCaregiverSigners';
import { signaturePads } from './signatureRules';

export interface SubmitSignaturesOptions {
  readonly sessionId: string;
  readonly session: Session | null;
  /** The mark of what was recorded; null until it is known. */
  readonly data: string | null;
  readonly isEnabled: boolean;
  readonly requirements: readonly SignatureRequirement[];
  /** Known to be asked for. */
  readonly asksForCaregiver: boolean;
}

export function useSubmitSignatures(options: SubmitSignaturesOptions) {
  const { sessionId, session, data, isEnabled, requirements, asksForCaregiver } = options;
  // What was drawn for a note signs no other text.
  const noteText = collapseWhitespace(session?.narrativeText ?? '');
  const keyOf = (signer: string) => `sign-and-submit:${sessionId}:${signer}:${noteText}`;
  // The provider is asked to look at other times and data. Whoever has signed as a caregiver may be gone.
  const times = timesOfNote(session);
  const caregiverKey = `${keyOf('caregiver')}:${times}:${data}`;
  const provider = useSignatureDrawing(keyOf('service_provider_live'));
  const caregiver = useSignatureDrawing(caregiverKey);
  // A drawing may be left from when the template still asked for it: nobody could name its signer any more.
  const isSigned = (type: SignatureRequirement['type'], { paths }: SignatureDrawingControls) =>
    paths.length > 0 && requirements.some((requirement) => requirement.type === type);
  const isProviderSigned = isSigned('service_provider_live', provider);
  const isCaregiverSigned = isSigned('caregiver', caregiver);
  const signers = useCaregiverSigners(sessionId, caregiverKey, isEnabled && asksForCaregiver);
  return {
    provider,
    caregiver,
    isProviderSigned,
    isCaregiverSigned,
    isDrawing: provider.isDrawing || caregiver.isDrawing,
    pads: signaturePads(requirements, { isProviderSigned, isCaregiverSigned }),
    signers,
    signerState: caregiverSignerState(signers, isCaregiverSigned, asksForCaregiver),
    audit: useSignatureCaptureAudit(caregiverKey, isCaregiverSigned, isEnabled),
    clearCaregiver() {
      signers.releasePick();
      caregiver.onClear();
    },
    /** To be called once the session was submitted. */
    forget() {
      provider.forget();
      caregiver.forget();
      signers.releasePick();
    },
  };
}

/** When the session began and ended, to the minute, as its note tells it. */
const timesOfNote = (session: Session | null): string =>
  [session?.startDate, session?.endDate]
    .map((time) => (time ? formatDate(time, 'yyyy-MM-dd HH:mm') : ''))
    .join(' ');

export type SubmitSignatures = ReturnType<typeof useSubmitSignatures>;
