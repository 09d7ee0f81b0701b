// Tells failed requests and sign-ins apart and words them for the user.
import axios from 'axios';
import { errorMessage, errorText } from '../../../ground/logger/errorMessage';
import { isNoResponseError } from '../../http/requestErrors';

export { isNoResponseError };

interface HttpError extends Error {
  code?: string;
  config?: { url?: string };
  response?: { status?: number };
}

const AUTH_FAILURE_WORDS = /\b401\b|unauthori[sz]ed|invalid_grant|token expired|session expired/i;
const CANCELLED_CODE = /user_cancell?ed/i;
const CANCELLED_MESSAGE = /user cancell?ed/i;
/** How providers describe a press of "Cancel" on their page; other denials are refusals. */
const CANCELLED_DENIAL = /cancell?ed|aborted/i;
const WORD_JOINER = '\u2060';

export function isHttpError(error: unknown): error is HttpError {
  if (!(error instanceof Error)) return false;
  return axios.isAxiosError(error) || typeof (error as HttpError).response?.status === 'number';
}

/** For logs: an HTTP error without its bodies and headers, anything else as it is. */
export function httpErrorSummary(error: unknown): unknown {
  if (!isHttpError(error)) return error;
  const { name, message, code, response, config } = error;
  return { name, message, code, status: response?.status, url: config?.url };
}

export function isAuthStatusError(error: unknown): boolean {
  if (!isHttpError(error) || isNoResponseError(error)) return false;
  return error.response?.status === 401 || error.response?.status === 403;
}

/** By its status or its words. A text that may hold an address goes through `maskAuthWords` first. */
export function isAuthFailure(error: unknown): boolean {
  return isAuthStatusError(error) || AUTH_FAILURE_WORDS.test(errorText(error));
}

/** Whether the person closed the identity provider's sign-in. */
export function isUserCancelled(error: unknown): boolean {
  const { code, message, error: reason, error_description } = (error ?? {}) as Record<string, unknown>;
  return (
    CANCELLED_CODE.test(String(code)) ||
    CANCELLED_MESSAGE.test(String(message)) ||
    code === 'a0.session.browser_terminated' ||
    reason === 'cancelled' ||
    (reason === 'access_denied' && CANCELLED_DENIAL.test(String(error_description)))
  );
}

export function signInFailureMessage(error: unknown): string {
  if (!isHttpError(error)) {
    return error instanceof Error ? errorMessage(error, '') : 'Login failed. Please check your credentials.';
  }
  const status = error.response?.status;
  if (status === undefined) {
    return 'Unable to reach the server. Please check your internet connection and try again.';
  }
  return status === 400 || status === 401
    ? 'Email or password is incorrect. Please try again.'
    : 'Sign in failed. Please try again in a few minutes.';
}

/** Breaks up words that read like an expired session, invisibly: a name or an address must not look like a failure. */
export function maskAuthWords(text: string): string {
  return text.replace(new RegExp(AUTH_FAILURE_WORDS, 'gi'), (word) => [...word].join(WORD_JOINER));
}
