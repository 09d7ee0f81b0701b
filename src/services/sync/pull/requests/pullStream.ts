// The stream of a pull. A stream that breaks because the machine slept says so, and is not taken for a fault.

import { appSuspensionTracker } from '../../../../ground/platform/appSuspensionTracker';
import { type NdjsonStreamOptions, ndjsonStream, type StreamRequestError } from '../../../http/ndjsonStream';
import { markCutBySuspension } from '../../status/pullCuts';

/** A broken connection shows at the latest this long after the app came back. */
const BREAK_SHOWS_WITHIN_MS = 5_000;

export async function pullStream(options: NdjsonStreamOptions): Promise<void> {
  const startedAt = Date.now();
  try {
    await ndjsonStream(options);
  } catch (error) {
    const isBroken =
      error instanceof Error &&
      error.name !== 'AbortError' &&
      (error as Partial<StreamRequestError>).httpStatus === undefined;
    if (isBroken && appSuspensionTracker.absenceExplainsFailureSince(startedAt, BREAK_SHOWS_WITHIN_MS)) {
      markCutBySuspension(error);
    }
    throw error;
  }
}
