// The signatures that are drawn before a session is submitted: the provider's and a caregiver's.
import type { SignatureRequirement } from '../../../services/session/signatures/signatureRequirements';
import { useSignatureCaptureAudit } from '../capture/useSignatureCaptureAudit';
import { useSignatureDrawing } from '../capture/useSignatureDrawing';
import { caregiverSignerState, useCaregiverSigners } from '../review/useCaregiverSigners';
import { signaturePads } from './signatureRules';

export interface SubmitSignaturesOptions {
  readonly sessionId: string;
  readonly isEnabled: boolean;
  readonly requirements: readonly SignatureRequirement[];
  /** Known to be asked for. */
  readonly asksForCaregiver: boolean;
}

export function useSubmitSignatures(options: SubmitSignaturesOptions) {
  const { sessionId, isEnabled, requirements, asksForCaregiver } = options;
  const caregiverKey = `sign-and-submit:${sessionId}:caregiver`;
  const provider = useSignatureDrawing(`sign-and-submit:${sessionId}:service_provider_live`);
  const caregiver = useSignatureDrawing(caregiverKey);
  const isProviderSigned = provider.paths.length > 0;
  const isCaregiverSigned = caregiver.paths.length > 0;
  const signers = useCaregiverSigners(sessionId, isEnabled && asksForCaregiver);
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
    },
  };
}

export type SubmitSignatures = ReturnType<typeof useSubmitSignatures>;
