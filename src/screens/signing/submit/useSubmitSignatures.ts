// The signatures that are drawn before a session is submitted: the provider's and a caregiver's.
import type { SignatureRequirement } from '../../../services/signing/signatureRequirements';
import { useSignatureCaptureAudit } from '../capture/useSignatureCaptureAudit';
import { type SignatureDrawingControls, useSignatureDrawing } from '../capture/useSignatureDrawing';
import { caregiverSignerState, useCaregiverSigners } from '../review/useCaregiverSigners';
import { signaturePads } from './signatureRules';

export interface SubmitSignaturesOptions {
  readonly sessionId: string;
  readonly noteText: string;
  readonly timesAndData: string;
  readonly isEnabled: boolean;
  readonly requirements: readonly SignatureRequirement[];
  readonly asksForCaregiver: boolean;
}

export function useSubmitSignatures(options: SubmitSignaturesOptions) {
  const { sessionId, noteText, timesAndData, isEnabled, requirements, asksForCaregiver } = options;
  // What was drawn for a note signs no other text.
  const keyOf = (signer: string) => `sign-and-submit:${sessionId}:${signer}:${noteText}`;
  // Nor does a caregiver's drawing sign other times or data. The provider is there, and asked to look at them.
  const caregiverKey = `${keyOf('caregiver')}:${timesAndData}`;
  const provider = useSignatureDrawing(keyOf('service_provider_live'));
  const caregiver = useSignatureDrawing(caregiverKey);
  // A drawing may be left from when the template still asked for it: nobody could name its signer any more.
  const isSigned = (type: SignatureRequirement['type'], { paths }: SignatureDrawingControls) =>
    paths.length > 0 && requirements.some((requirement) => requirement.type === type);
  const isProviderSigned = isSigned('service_provider_live', provider);
  const isCaregiverSigned = isSigned('caregiver', caregiver);
  const signers = useCaregiverSigners(sessionId, caregiverKey, asksForCaregiver);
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

export type SubmitSignatures = ReturnType<typeof useSubmitSignatures>;
