// Fetches the document of a submitted session's note as the server renders it. The screens tell a refusal from a server
// that can't be reached and from a missing sign-in.
import axios, { type AxiosResponse } from 'axios';
import {
  getBrevanApiBaseUrl,
  getBrevanPullOrgId,
  PULL_SESSION_NOTE_EXPORT_PATH,
} from '../../ground/environment/brevanApi';
import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { flagReauthRequired, refreshAccessTokenOnce } from '../api/refreshAccessTokenOnce';
import { bearerHeaders } from '../auth/credentials/bearerHeaders';
import { getDeadSessionMode } from '../auth/identity/deadSessionMode';
import { Auth0TransientError } from '../auth/identity/identityErrors';
import { SignInNeededError } from '../auth/identity/SignInNeededError';
import { auth0Service } from '../auth/provider/auth0Service';
import { httpStatusOf } from '../http/requestErrors';

export type SessionNoteExportFailure =
  'not-configured' | 'signed-out' | 'offline' | 'refused' | 'rejected' | 'malformed-response';

/**
 * Carries the reason as a field, so that callers can choose by it without reading the message.
 */
export class SessionNoteExportError extends Error {
  override readonly name = 'SessionNoteExportError';

  constructor(readonly reason: SessionNoteExportFailure) {
    super(`Session note export unavailable: ${reason}`);
  }
}

type SendWith = (token: string) => Promise<AxiosResponse<unknown>>;

const REQUEST_TIMEOUT_MS = 30_000;
/**
 * 400 counts as a refusal but is missing from the expected ones below, so it is logged as a full
 * warning while 401, 403 and 404 leave only a breadcrumb.
 */
const REFUSED_STATUSES = [400, 401, 403, 404];
/** These tell about the session or the sign-in, not about a fault. */
const EXPECTED_STATUSES = [401, 403, 404];

const log = logger.child('sessionNoteExportService');

/** HTML; null when the server has no document. */
export async function fetchSessionNoteExport(sessionId: string): Promise<string | null> {
  // The checks run from the cheapest on, and nothing is sent before all have passed. A dead
  // session throws SignInNeededError, not SessionNoteExportError, so callers have to reckon with
  // both.
  const base = getBrevanApiBaseUrl();
  const organizationId = getBrevanPullOrgId();
  if (!base || !organizationId) throw new SessionNoteExportError('not-configured');
  if (getDeadSessionMode()) throw new SignInNeededError();
  const token = await auth0Service.getAccessToken();
  if (!token) throw new SessionNoteExportError('signed-out');

  // Encoding keeps the id a single path segment, whatever characters it has.
  const url = `${base}${PULL_SESSION_NOTE_EXPORT_PATH}/${encodeURIComponent(sessionId)}`;
  const extra = { 'X-Brevan-Org-Id': organizationId };
  const answer = await sendWithFreshToken(token, (bearer) =>
    axios.get(url, { headers: bearerHeaders(bearer, { extra }), timeout: REQUEST_TIMEOUT_MS }),
  );
  // A 204 has no body, which documentOf would report as malformed.
  return answer.status === 204 ? null : documentOf(answer.data);
}

/**
 * False for a SignInNeededError and for every other reason, such as "offline" or "signed-out".
 */
export const isSessionNoteExportRefused = (error: unknown): boolean =>
  error instanceof SessionNoteExportError && error.reason === 'refused';

/**
 * Sends at most twice. Only a 401 leads to the second try; any other failure is translated and
 * thrown at once. `send` takes the token as an argument so that the same request can be repeated
 * with the new one.
 */
async function sendWithFreshToken(token: string, send: SendWith): Promise<AxiosResponse<unknown>> {
  try {
    return await send(token);
  } catch (error) {
    if (httpStatusOf(error) !== 401) throw toExportError(error);
  }
  log.note('session-note export refused with HTTP 401 — refreshing the token and sending once more');
  const freshToken = await refreshToken();
  try {
    return await send(freshToken);
  } catch (error) {
    // A 401 in spite of a fresh token means that refreshing doesn't help, so a new sign-in is
    // asked for. The caller still gets "refused".
    if (httpStatusOf(error) === 401) flagReauthRequired();
    throw toExportError(error);
  }
}

/**
 * A passing fault of the sign-in service is told as "offline", so that nobody is sent to sign in
 * for it; any other failure, or no token, is "signed-out".
 */
async function refreshToken(): Promise<string> {
  let token: string | null;
  try {
    token = await refreshAccessTokenOnce();
  } catch (error) {
    throw new SessionNoteExportError(error instanceof Auth0TransientError ? 'offline' : 'signed-out');
  }
  if (!token) throw new SessionNoteExportError('signed-out');
  return token;
}

/**
 * Without a status there was no answer, hence "offline". With one, 404 becomes "refused" and 500
 * "rejected".
 */
function toExportError(error: unknown): SessionNoteExportError {
  const status = httpStatusOf(error);
  if (status === undefined) {
    log.note('session-note export failed: no response');
    return new SessionNoteExportError('offline');
  }
  const context = EXPECTED_STATUSES.includes(status) ? [BREADCRUMB_ONLY] : [];
  log.warn(`session-note export failed: HTTP ${status}`, ...context);
  return new SessionNoteExportError(REFUSED_STATUSES.includes(status) ? 'refused' : 'rejected');
}

/**
 * An empty text gives null. A missing body or an `html` that isn't text is an error, and only its
 * type is logged, never the content of the note.
 */
function documentOf(body: unknown): string | null {
  const html = (body as { html?: unknown } | null | undefined)?.html;
  if (typeof html === 'string') return html || null;
  log.warn(`session-note export failed: response has no document (${typeof html})`);
  throw new SessionNoteExportError('malformed-response');
}
