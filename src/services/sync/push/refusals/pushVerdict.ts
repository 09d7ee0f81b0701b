// What the failure of a push says of the change that was sent. Every way to send asks here, and decides for itself what
// follows.

import { isBrevanPushAccessDenied } from '../../../http/brevanPushErrors';
import {
  httpStatusOf,
  isRetryableRequestError,
  isSignInNeededError,
  isTokenLapsedError,
  isTransientServerError,
  PASSING_REFUSALS,
} from '../../../http/requestErrors';

export type PushVerdict =
  /** No server judged the request: it may still land. */
  | 'unanswered'
  /** Something else is in the way that passes by itself: a lapsed sign-in, too many requests, a busy server. */
  | 'passing'
  /** The organisation takes no changes from this person at present. */
  | 'gated'
  /** The server broke over it. */
  | 'fault'
  /** The server judged the change itself. */
  | 'refused';

export function pushVerdictOf(error: unknown): PushVerdict {
  if (isSignInNeededError(error) || isTokenLapsedError(error)) return 'passing';
  if (isRetryableRequestError(error)) return 'unanswered';
  if (isBrevanPushAccessDenied(error)) return 'gated';
  const { status = 0 } = (error as { response: { status?: number } }).response;
  if (PASSING_REFUSALS.includes(status) || isTransientServerError(error)) return 'passing';
  return status >= 500 ? 'fault' : 'refused';
}

/** Sending the change again may do, without anybody changing it. */
export const mayPass = (verdict: PushVerdict): boolean =>
  verdict === 'unanswered' || verdict === 'passing' || verdict === 'gated';

/** Of a question for a row: the server won't tell, however often it is asked. */
export const isQuestionRefused = (error: unknown): boolean =>
  httpStatusOf(error) === 401 || !mayPass(pushVerdictOf(error));
