// Posts to the platform without the request client's retries: the caller decides what a failure means. A refused token
// is refreshed once.

import axios, { type AxiosResponse } from 'axios';
import { getBrevanApiBaseUrl } from '../../../config/brevanApi';
import { API_REQUEST_TIMEOUT_MS } from '../../../config/constants';
import { bearerHeaders } from '../../api/bearerHeaders';
import { flagReauthRequired, refreshAccessTokenOnce } from '../../api/refreshAccessTokenOnce';
import { httpStatusOf } from '../../api/requestErrors';
import { assertBearerMatchesCycle } from '../../auth/cycleSubject';
import { AccessTokenUnavailableError } from '../../auth/identityErrors';

export interface PlatformPost {
  orgId: string;
  token: string;
  signal: AbortSignal;
  headers?: Record<string, string>;
  /** Names the request when no token can be had. */
  context: string;
}

/** Rejects with the failed request; a second 401 asks the user to sign in again. */
export async function postToPlatform(
  path: string,
  body: unknown,
  { orgId, token, signal, headers, context }: PlatformPost,
): Promise<AxiosResponse<unknown>> {
  const send = (bearer: string) =>
    axios.post<unknown>(`${getBrevanApiBaseUrl()}${path}`, body, {
      headers: bearerHeaders(bearer, {
        contentTypeJson: true,
        extra: { 'X-Brevan-Org-Id': orgId, ...headers },
      }),
      timeout: API_REQUEST_TIMEOUT_MS,
      signal,
    });
  try {
    return await send(token);
  } catch (error) {
    if (httpStatusOf(error) !== 401) throw error;
  }
  const fresh = await refreshAccessTokenOnce();
  if (!fresh) throw new AccessTokenUnavailableError(context);
  assertBearerMatchesCycle(signal, fresh);
  try {
    return await send(fresh);
  } catch (error) {
    if (httpStatusOf(error) === 401) flagReauthRequired();
    throw error;
  }
}
