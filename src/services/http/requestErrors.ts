// Answers what callers ask about a failed request: did an answer arrive, is it worth another try, why was it refused,
// was it a cancellation. It knows the errors of the request client, of streams and of pushes.
import axios from 'axios';
import { BREADCRUMB_ONLY, type LogContext } from '../../ground/logger/logRecord';
import { isFilterPage, isGatewayError } from '../../shared/calls/gatewayError';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import { BrevanPushRequestError, BrevanPushRowError } from './brevanPushErrors';
import type { StreamRequestError } from './ndjsonStream';
import { odataDetailsOf, odataErrorOf, odataInnerErrorOf } from './odataErrors';

// For callers outside this program.
export { classifyServerCode } from './serverCodes';
export { odataDetailsOf, odataErrorOf };

/** Why the server gives this person no data. */
export type ServerPullRefusal = 'emailUnverified' | 'accessRevoked' | 'noAccess';

export interface MissingRecord {
  /** Lower case, as the id. */
  table: string;
  id: string;
}

/** Client errors that say nothing against what was sent: a lapsed sign-in, a time-out, too many requests. */
export const PASSING_REFUSALS: readonly number[] = [401, 408, 429];

const PASSING_SERVER_FAULTS = [
  /Status Code: (?:ServiceUnavailable|TooManyRequests)\b/,
  /0x80048564|0x80048551/,
  /Sql Number: 1205\b/,
  /0x80040255[\s\S]*swallowed SQL deadlock/,
];
const RECORD_MISSING_CODE = '0x80040217';
const RECORD_MISSING = /Entity '([^']*)' With Id = ([0-9a-f-]{36}) Does Not Exist/i;

// --- Answers ------------------------------------------------------------------------------------

/** What the server itself said: a filter on the way that puts its page there knows nothing of what was asked. */
export function httpStatusOf(error: unknown): number | undefined {
  const response = axios.isAxiosError(error) ? error.response : undefined;
  return response && !isFilterPage(response.status, response.data) ? response.status : undefined;
}

/** Network failure, time-out or cancellation. */
export function isNoResponseError(error: unknown): boolean {
  return axios.isAxiosError(error) && httpStatusOf(error) === undefined;
}

export function isSignInNeededError(error: unknown): boolean {
  return nameOf(error) === 'SignInNeededError';
}

/** The server wanted a fresh token, and did nothing with the request. It was sent once. */
export function isTokenLapsedError(error: unknown): boolean {
  return nameOf(error) === 'NotReplayedError';
}

/** Log context that keeps an expected authentication failure a breadcrumb. */
export function authFailureLogTags(error: unknown): LogContext[] {
  const isExpected =
    isSignInNeededError(error) ||
    responseOf(error)?.status === 401 ||
    nameOf(error) === 'Auth0ReauthRequiredError';
  return isExpected ? [BREADCRUMB_ONLY] : [];
}

// --- Streams ------------------------------------------------------------------------------------

export function isForbiddenStatus(error: unknown): boolean {
  return streamErrorOf(error)?.httpStatus === 403;
}

export function isUnauthorizedStatus(error: unknown): boolean {
  return streamErrorOf(error)?.httpStatus === 401;
}

export function isUnknownPullEntitiesError(error: unknown): boolean {
  const failure = streamErrorOf(error);
  return failure?.httpStatus === 404 && failure.serverCode === 'unknown_pull_entities';
}

export function pullRefusalOf(error: unknown): ServerPullRefusal | null {
  const failure = streamErrorOf(error);
  if (failure?.httpStatus !== 403) return null;
  if (failure.serverCode === 'no_verified_email') return 'emailUnverified';
  return failure.serverCode === 'vima_access_revoked' ? 'accessRevoked' : 'noAccess';
}

// --- Another try --------------------------------------------------------------------------------

/** Whether no server judged the request. An ordinary program error counts as well. */
export function isRetryableRequestError(error: unknown): boolean {
  if (isSignInNeededError(error)) return false;
  const response = responseOf(error);
  return !response || isGatewayError(response.status, response.data);
}

/** A fault inside the server that is known to pass. */
export function isTransientServerError(error: unknown): boolean {
  if (responseOf(error)?.status !== 500) return false;
  const { type, message } = odataInnerErrorOf(error);
  switch (type) {
    case 'System.Net.Http.HttpRequestException':
      return !message.includes('Status Code:') || PASSING_SERVER_FAULTS.some((fault) => fault.test(message));
    case 'System.ObjectDisposedException':
      return true;
    case 'System.TypeInitializationException':
      return message.includes("type initializer for 'Container`1'");
    default:
      return false;
  }
}

/** Whether a later sync may succeed; an ordinary program error may not. */
export function isTransientSyncError(error: unknown): boolean {
  if (isSignInNeededError(error)) return false;
  if (responseOf(error)) return isRetryableRequestError(error) || isTransientServerError(error);
  return isNoResponseError(error) || isUnansweredPushError(error);
}

export function isUnansweredPushError(error: unknown): boolean {
  if (error instanceof BrevanPushRowError) return !error.response;
  if (!(error instanceof BrevanPushRequestError)) return false;
  return error.requestStatus === undefined || error.requestStatus >= 500;
}

// --- Missing records ----------------------------------------------------------------------------

/** The record that the server says it doesn't have. */
export function missingRecordOf(error: unknown): MissingRecord | null {
  const missing = (error as { brevanMissing?: { t?: unknown; id?: unknown } } | null)?.brevanMissing;
  if (typeof missing?.t === 'string' && typeof missing.id === 'string') {
    return { table: missing.t.toLowerCase(), id: missing.id.toLowerCase() };
  }
  const details = odataDetailsOf(odataInnerErrorOf(error).message);
  if (details?.code !== RECORD_MISSING_CODE || typeof details.message !== 'string') return null;
  const [, table, id] = RECORD_MISSING.exec(details.message) ?? [];
  return table !== undefined && id ? { table: table.toLowerCase(), id: id.toLowerCase() } : null;
}

export function isMissingRecordError(error: unknown, table: string, id: string): boolean {
  const missing = missingRecordOf(error);
  return missing?.table === table.toLowerCase() && missing.id === id.toLowerCase();
}

// --- Cancellation -------------------------------------------------------------------------------

/** Returns when the error is a failure to be handled. */
export function rethrowIfCancelled(error: unknown, signal?: AbortSignal | null): void {
  // A push batch that was abandoned says so with a class of its own.
  const isAbandonedBatch = error instanceof SyncCancelledError && error.constructor !== SyncCancelledError;
  if (isAbandonedBatch) throw error;
  if (nameOf(error) === 'CanceledError' || signal?.aborted) throw new SyncCancelledError();
}

function responseOf(error: unknown): { status?: number; data?: unknown } | undefined {
  return (error as { response?: { status?: number; data?: unknown } } | null | undefined)?.response;
}

function streamErrorOf(error: unknown): Partial<StreamRequestError> | null {
  return error instanceof Error ? error : null;
}

function nameOf(error: unknown): unknown {
  return (error as { name?: unknown } | null | undefined)?.name;
}
