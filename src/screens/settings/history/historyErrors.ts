// What the user reads when the record count or the download of history fails.

import { SlotIdentityMismatchError } from '../../../services/auth/identity/identityErrors';
import { httpStatusOf } from '../../../services/http/requestErrors';
import { looksLikeHtml } from '../../../shared/calls/gatewayError';
import { pullRefusalMessage } from '../../../stores/syncMessages';

/**
 * A 404 is answered before the body is looked at, so its own message is not shown. The last text
 * also covers errors without a response, such as a timeout, and the error `fetchSyncCount` throws
 * when the total is missing.
 */
export function countFailureText(error: unknown): string {
  if (httpStatusOf(error) === 404) {
    return 'Historical sync is not available on the server yet. Please try again after the next server update.';
  }
  return (
    serverMessageOf(error) ?? 'Could not get the record count. Please check your connection and try again.'
  );
}

/**
 * Other errors show their own message unchanged. Cancelled downloads do not get here, since
 * `start` handles them first.
 */
export function historyFailureText(error: unknown): string {
  if (error instanceof SlotIdentityMismatchError) {
    return pullRefusalMessage('wrongIdentity', error.slotIdentity);
  }
  return error instanceof Error ? error.message : 'Sync failed.';
}

function serverMessageOf(error: unknown): string | null {
  const body = (error as { response?: { data?: unknown } } | null)?.response?.data;
  const { message, Message } = (typeof body === 'object' && body !== null ? body : {}) as Record<
    string,
    unknown
  >;
  // The first text that is not blank wins. If it looks like HTML, the result is null and the
  // caller's general text is used.
  const text = [body, message, Message].find((part) => typeof part === 'string' && part.trim() !== '');
  return typeof text === 'string' && !looksLikeHtml(text) ? text.trim() : null;
}
