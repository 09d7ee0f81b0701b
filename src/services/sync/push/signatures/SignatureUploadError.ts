// A signature's drawing did not reach the storage. It says whether another try can help, and how long to wait for it.

/** The request for the address, or the upload to it. */
type SignatureUploadStep = 'link' | 'storage';

interface UploadFailure {
  readonly step: SignatureUploadStep;
  /** The HTTP status, or null without an answer. */
  readonly status?: number | null;
  readonly code?: string | null;
  readonly permanent?: boolean;
  /** How long the server asks to wait; 0 when it doesn't say. */
  readonly retryAfterMs?: number;
}

export class SignatureUploadError extends Error implements Required<UploadFailure> {
  override readonly name = 'SignatureUploadError';
  readonly step: SignatureUploadStep;
  readonly status: number | null;
  readonly code: string | null;
  readonly permanent: boolean;
  readonly retryAfterMs: number;

  constructor({ step, status = null, code = null, permanent = false, retryAfterMs = 0 }: UploadFailure) {
    const outcome = status === null ? 'failed without a response' : `returned HTTP ${status}`;
    super(`signature upload: ${step} ${outcome}`);
    this.step = step;
    this.status = status;
    this.code = code;
    this.permanent = permanent;
    this.retryAfterMs = retryAfterMs;
  }
}

/** The drawing will never be taken. */
export const isPermanentSignatureUploadError = (error: unknown): boolean =>
  error instanceof SignatureUploadError && error.permanent;

/** A server answered. */
export const hasSignatureUploadStatus = (error: unknown): boolean =>
  error instanceof SignatureUploadError && error.status !== null;

export const signatureUploadRetryAfterMs = (error: unknown): number =>
  error instanceof SignatureUploadError ? error.retryAfterMs : 0;
