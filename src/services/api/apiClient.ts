// The client for JSON requests in the name of the open account, to the record API and the platform API. Every request carries
// the stored bearer; a 401 refreshes the token once for everybody who waits; what a passing trouble broke is sent again.
// What brings a token of its own, or none, and judges each failure itself goes out through `axios`: sign-in, rights, support,
// signatures, series. `bearerHeaders.ts` has the headers.
import axios, { type AxiosError, type AxiosResponse, type InternalAxiosRequestConfig } from 'axios';
import { API_REQUEST_TIMEOUT_MS, OSTREL_DB_SCHEMA_VERSION } from '../../config/constants';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { getBrevanApiBaseUrl } from '../../ground/environment/brevanApi';
import { getAccountKey, getConfig, getEnvironmentName } from '../../ground/environment/environments';
import { noteFirstServerDate } from '../../ground/platform/serverClock';
import { secureStorage } from '../../ground/storage/secureStorage';
import { looksLikeHtml } from '../../shared/calls/gatewayError';
import { assertNoSupportSession, supportSessionHeaders } from '../accounts/records/supportSession';
import { ZUMO_API_VERSION } from '../auth/credentials/bearerHeaders';
import { getDeadSessionMode } from '../auth/identity/deadSessionMode';
import { SlotIdentityMismatchError } from '../auth/identity/identityErrors';
import { SignInNeededError } from '../auth/identity/SignInNeededError';
import { subClaimOf } from '../auth/identity/tokenClaims';
import { auth0Service } from '../auth/provider/auth0Service';
import { refuseForeignAnswers } from '../http/refuseForeignAnswers';
import { retryDelayMs, waitUnlessAborted } from '../http/requestRetries';
import { getHeaderValue } from '../http/retryAfter';
import { routeTag } from '../http/routeTag';
import { flagReauthRequired, isFreshlyRefreshed, refreshAccessTokenOnce } from './refreshAccessTokenOnce';

declare module 'axios' {
  interface AxiosRequestConfig {
    /** Sends the request to the platform API in the name of this organisation. */
    brevanOrgId?: string;
    /** The token subject that the caller verified for this unit of work; another person's bearer is refused. */
    expectSubject?: string;
    /** The caller repeats the request itself, if at all. */
    noRetry?: boolean;
    /** The request changes nothing although its method may: a question that is too long for an address. */
    readsOnly?: boolean;
    /** Set by the client: the request was sent again with a fresh token. */
    _retry?: boolean;
    /** Set by the client: how often the request was sent again after a passing trouble. */
    _retryCount?: number;
    /** Set by the client: the account that was open when the request was first sent. */
    _accountKey?: string;
  }
}

/** A fresh token that is refused within this time isn't refreshed again. */
const FRESH_TOKEN_MS = 120_000;
const READING_METHODS: ReadonlySet<string> = new Set(['get', 'head', 'options']);

/** The token is stored now; the caller decides whether to send again. */
class NotReplayedError extends Error {
  override readonly name = 'NotReplayedError';

  constructor() {
    super('request not replayed after token refresh');
  }
}

export const apiClient = axios.create({
  timeout: API_REQUEST_TIMEOUT_MS,
  headers: { 'Content-Type': 'application/json', 'ZUMO-API-VERSION': ZUMO_API_VERSION },
});

apiClient.interceptors.request.use(async (request) => {
  if (!request.readsOnly && !READING_METHODS.has((request.method ?? 'get').toLowerCase())) {
    assertNoSupportSession();
  }
  request._accountKey ??= getAccountKey();
  await attachBearer(request);
  addressRequest(request);
  return request;
});

apiClient.interceptors.response.use(undefined, async (error: unknown) => {
  if (!axios.isAxiosError(error) || !error.config) throw error;
  if (error.response?.status === 401) {
    learnTime(error.response);
    const replayed = await replayWithFreshToken(error.config);
    if (replayed) return replayed;
  }
  return retryOrReject(error, error.config);
});

// Behind the retries: a network that puts its page there does so a second later, too.
refuseForeignAnswers(apiClient);

apiClient.interceptors.response.use((answer) => {
  learnTime(answer);
  return answer;
});

/** A session may begin, and a token need to be renewed, before the first pull tells the server's time. */
function learnTime({ headers, data }: AxiosResponse): void {
  if (!looksLikeHtml(data)) noteFirstServerDate(getHeaderValue(headers, 'Date'));
}

// --- Preparing ----------------------------------------------------------------------------------

async function attachBearer(request: InternalAxiosRequestConfig): Promise<void> {
  if (getDeadSessionMode()) throw new SignInNeededError();
  const token = await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN);
  if (!token) return;
  const subject = subClaimOf(token);
  if (request.expectSubject && subject && subject !== request.expectSubject) {
    throw new SlotIdentityMismatchError(getAccountKey(), null, auth0Service.canRepointCredentialSlot());
  }
  request.headers.set('Authorization', `Bearer ${token}`);
}

function addressRequest(request: InternalAxiosRequestConfig): void {
  request.baseURL = getConfig().apiBaseUrl;
  request.headers.set('DbSchemaVersion', OSTREL_DB_SCHEMA_VERSION);
  if (request.brevanOrgId) {
    request.baseURL = getBrevanApiBaseUrl();
    request.headers.set('X-Brevan-Org-Id', request.brevanOrgId);
    request.headers.delete('ZUMO-API-VERSION');
  }
  request.headers.set(supportSessionHeaders());
}

// --- 401 ----------------------------------------------------------------------------------------

/** Nothing when the 401 stands. */
async function replayWithFreshToken(request: InternalAxiosRequestConfig): Promise<AxiosResponse | null> {
  const sentToken = String(request.headers.get('Authorization') ?? '').replace(/^Bearer /, '');
  const isFreshTokenRefused = request.noRetry && isFreshlyRefreshed(sentToken, FRESH_TOKEN_MS);
  if (isFreshTokenRefused || request._retry) {
    flagReauthRequired();
    return null;
  }
  request._retry = true;
  const token = await refreshAccessTokenOnce();
  if (!token || !isAccountStillOpen(request)) return null;
  if (request.noRetry) throw new NotReplayedError();
  request.headers.set('Authorization', `Bearer ${token}`);
  return apiClient.request(request);
}

// --- Retries ------------------------------------------------------------------------------------

async function retryOrReject(error: AxiosError, request: InternalAxiosRequestConfig): Promise<AxiosResponse> {
  const retriesMade = request._retryCount ?? 0;
  const delayMs = retryDelayMs(error, request, retriesMade);
  if (delayMs !== null) {
    await waitUnlessAborted(delayMs, request.signal);
    if (isAccountStillOpen(request)) {
      request._retryCount = retriesMade + 1;
      return apiClient.request(request);
    }
  }
  const brevanRoute = `${(request.method ?? 'get').toUpperCase()} ${routeTag(request.url)}`;
  throw Object.assign(error, { brevanRoute });
}

/**
 * Sending again means address and bearer of the account that is open by then. What belongs to one account never goes
 * out for another one. An account that was only being resolved at first counts by its environment.
 */
function isAccountStillOpen({ _accountKey }: InternalAxiosRequestConfig): boolean {
  return _accountKey === getAccountKey() || _accountKey === getEnvironmentName();
}
