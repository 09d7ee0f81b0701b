/** How long a signature drawing that couldn't be uploaded waits: after its first failure, its second, …; the last repeats. */
export const SIGNATURE_UPLOAD_RETRY_DELAYS_MS: readonly number[] = [
  30_000,
  2 * 60_000,
  10 * 60_000,
  30 * 60_000,
  60 * 60_000,
];

let isNextDrainAtOnce = false;

/** The next upload of drawings waits for the time of none: the person asks for it, or is about to leave. */
export function retrySignatureUploadsNow(): void {
  isNextDrainAtOnce = true;
}

/** True once for each time that it was asked for. */
export function takeSignatureRetry(): boolean {
  const isAsked = isNextDrainAtOnce;
  isNextDrainAtOnce = false;
  return isAsked;
}
