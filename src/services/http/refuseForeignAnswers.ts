// Networks answer in the place of the servers: the sign-in page of a school, the warning of a filter, often with a status of
// success, or an answer that a proxy has cut off. Such an answer says nothing of the request: it counts as none.
// Whoever reads an answer also asks whether it names what was asked for.
import { AxiosError, type AxiosInstance, type AxiosResponse } from 'axios';
import { looksLikeHtml } from '../../shared/calls/gatewayError';

/** JSON that was taken apart never begins like this: a text that does could not be read to its end. */
const UNREAD_JSON = /^\s*[{["]/;

/** For clients of servers that answer with JSON or plain text. */
export function refuseForeignAnswers(client: AxiosInstance): void {
  client.interceptors.response.use((answer) => {
    if (isForeign(answer)) throw unansweredError(answer, 'a page, an error or a part of an answer');
    return answer;
  });
}

/** As when the connection was lost: the request may have arrived, or not. */
export function unansweredError({ config, request, status }: AxiosResponse, found: string): AxiosError {
  return new AxiosError(`HTTP ${status} with ${found}`, AxiosError.ERR_NETWORK, config, request);
}

function isForeign({ data, config }: AxiosResponse<{ error?: unknown } | string | null>): boolean {
  if (looksLikeHtml(data)) return true;
  // The servers name an error beside a status of failure only.
  if (typeof data === 'object') return Boolean(data?.error);
  return config.responseType !== 'text' && typeof data === 'string' && UNREAD_JSON.test(data);
}
