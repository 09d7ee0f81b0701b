// What a failed sync means for what comes next: a new sign-in, credentials to wait for, or no further try.

import { errorMessage } from '../../../ground/logger/errorMessage';
import { KeychainUnavailableError } from '../../../ground/storage/keystoreErrors';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import {
  AccessTokenUnavailableError,
  Auth0ReauthRequiredError,
  Auth0TransientError,
} from '../../auth/identity/identityErrors';
import { isForbiddenStatus, isSignInNeededError, isUnauthorizedStatus } from '../../http/requestErrors';

/** Token sources of every kind say in one of these ways that the session is over. */
const SESSION_OVER = /refresh token|could not be refreshed|session has expired/i;

export function isNotAuthenticated(error: unknown): boolean {
  return (
    error instanceof Auth0ReauthRequiredError ||
    error instanceof AccessTokenUnavailableError ||
    isSignInNeededError(error) ||
    responseStatusOf(error) === 401 ||
    isUnauthorizedStatus(error) ||
    SESSION_OVER.test(errorMessage(error, ''))
  );
}

export const isAuthUnavailable = (error: unknown): boolean =>
  error instanceof Auth0TransientError || error instanceof KeychainUnavailableError;

/** An HTTP status, "auth" or "network": for logs. */
export function failureKindOf(error: unknown): string {
  const status = responseStatusOf(error);
  if (status !== undefined) return String(status);
  return isAuthUnavailable(error) || isNotAuthenticated(error) ? 'auth' : 'network';
}

/** Another try of the pull would end the same way, or isn't wanted. */
export const isAbortiveFailure = (error: unknown, signal: AbortSignal): boolean =>
  error instanceof SyncCancelledError ||
  signal.aborted ||
  isForbiddenStatus(error) ||
  isNotAuthenticated(error);

const responseStatusOf = (error: unknown): number | undefined =>
  (error as { response?: { status?: number } } | null | undefined)?.response?.status;
