// What a signature's record says of its signer, and the names that tell the kinds of signatures apart.

export const SERVICE_PROVIDER_LIVE_SIGNATURE = 'Service Provider Live Signature';
export const CAREGIVER_LIVE_SIGNATURE = 'Caregiver Live Signature';
export const SUPERVISING_BCBA_LIVE_SIGNATURE = 'Supervising BCBA Live Signature';

export type SignerKind = 'ServiceProvider' | 'ParentGuardian' | 'SupervisingBcba';

export function buildSignaturePayload(
  signatureType: SignerKind,
  signerName: string | null | undefined,
  credentials?: string | null,
): string {
  return JSON.stringify({
    signatureType,
    signerName: signerName?.trim() || null,
    credentials: credentials?.trim() || null,
    role: signatureType,
  });
}

/** Names one version of a session's note. */
export const signatureKey = (sessionId: string, noteVersion: string): string =>
  `${sessionId.toLowerCase()}|${noteVersion}`;
