// Words a failed server request for the user. The fallback is the caller's own sentence about what failed.
import { errorMessage } from './errorMessage';

/**
 * Anchored at both ends, so a longer text that merely quotes this sentence is not read as a failed
 * request.
 */
const STATUS_MESSAGE_PATTERN = /^Request failed with status code (\d{3})$/;
const NETWORK_ERROR_MESSAGE = 'Network Error';
export const UNREACHABLE_MESSAGE = "Couldn't reach the Brevan server. Check your connection and try again.";
const NO_ANSWER_CODES: readonly unknown[] = ['ECONNABORTED', 'ERR_NETWORK'];

interface RequestErrorFields {
  name?: unknown;
  code?: unknown;
  isAxiosError?: unknown;
  response?: { status?: unknown } | null;
}

export function requestErrorMessage(error: unknown, fallback: string): string {
  // Primitives get an empty object, so the field reads below cannot throw; a thrown string still
  // counts through its message.
  const fields: RequestErrorFields = typeof error === 'object' && error !== null ? error : {};
  if (fields.name === 'CanceledError' || fields.name === 'AbortError' || fields.code === 'ERR_CANCELED') {
    return fallback;
  }

  const message = errorMessage(error, '');
  const statusInMessage = STATUS_MESSAGE_PATTERN.exec(message)?.[1];
  const isRequestFailure =
    statusInMessage !== undefined || message === NETWORK_ERROR_MESSAGE || fields.isAxiosError === true;
  // Other errors speak for themselves; one with an empty message gets the fallback.
  if (!isRequestFailure) return message || fallback;

  const answered = fields.response?.status;
  // The response's own status wins over the one in the message. With neither, status is 0 and
  // falls through to the checks for a missing answer.
  const status = typeof answered === 'number' ? answered : Number(statusInMessage ?? 0);
  if (status === 401) return 'Your sign-in has expired. Sign in again, then try again.';
  // Has to stand before the check for 400 and above, which would otherwise claim these two.
  if (status === 408 || status === 429) return `${fallback} The server is busy. Try again in a moment.`;
  if (status >= 500) {
    return 'The Brevan server had a problem. Try again in a few minutes; if it keeps happening, contact support.';
  }
  if (status >= 400) {
    return `${fallback} The server didn't accept the request. If this keeps happening, contact support.`;
  }
  // Reached only without an error status: a timeout with ECONNABORTED ends here, while an unlisted
  // code keeps its own message.
  if (message === NETWORK_ERROR_MESSAGE || NO_ANSWER_CODES.includes(fields.code)) {
    return UNREACHABLE_MESSAGE;
  }
  return message || fallback;
}
