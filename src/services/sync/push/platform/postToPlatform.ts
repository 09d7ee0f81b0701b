// Posts to the platform without the request client's retries: the caller decides what a failure means. A refused token
// is refreshed once.

import axios, { type AxiosResponse } from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../../../config/constants';
import { getBrevanApiBaseUrl } from '../../../../ground/environment/brevanApi';
import { flagReauthRequired, refreshAccessTokenOnce } from '../../../api/refreshAccessTokenOnce';
import { bearerHeaders } from '../../../auth/credentials/bearerHeaders';
import { assertBearerMatchesCycle } from '../../../auth/identity/cycleSubject';
import { AccessTokenUnavailableError } from '../../../auth/identity/identityErrors';
import { httpStatusOf } from '../../../http/requestErrors';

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
