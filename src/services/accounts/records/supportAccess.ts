// The platform's support endpoints: whether a person may start support sessions, a session's start and end, and the
// database key of the customer whose environment is open.
import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../../config/constants';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { httpStatusOf } from '../../http/requestErrors';

const SUPPORT_PATH = '/api/v1/support';
const DATABASE_KEY_PATH = '/api/user/databaseKey';
const START_TIMEOUT_MS = 15_000;
const REQUEST_TIMEOUT_MS = 10_000;

export type SupportEligibility = 'yes' | 'no' | 'unknown';

export interface SupportSession {
  sessionId: string;
  targetEmail: string;
  /** When the platform ends the session; the device only logs it. */
  expiresAt: string;
}

const log = logger.child('supportAccess');

/**
 * Never rejects, so a caller has three answers to handle and no error.
 */
export async function checkSupportEligibility(token: string): Promise<SupportEligibility> {
  try {
    const { data } = await axios.get<{ eligible?: unknown } | null>(supportUrl('/eligibility'), {
      headers: authorization(token),
      timeout: REQUEST_TIMEOUT_MS,
    });
    // Only a literal true counts: an empty body or the text "true" gives "no".
    return data?.eligible === true ? 'yes' : 'no';
  } catch (error) {
    // A 403 is the platform's own refusal. Any other failure, such as a timeout or a 500, says
    // nothing about the person and stays "unknown".
    return httpStatusOf(error) === 403 ? 'no' : 'unknown';
  }
}

/**
 * Rejects when the request fails, unlike the eligibility check and the end of a session;
 * supportStartErrorMessage turns that error into text for the engineer.
 */
export async function startSupportSession(token: string, targetEmail: string): Promise<SupportSession> {
  const { data } = await axios.post<SupportSession>(
    supportUrl('/session'),
    { targetEmail },
    {
      headers: { ...authorization(token), 'Content-Type': 'application/json' },
      timeout: START_TIMEOUT_MS,
    },
  );
  log.note(`Support session started, expires ${data.expiresAt}`);
  return { sessionId: data.sessionId, targetEmail: data.targetEmail, expiresAt: data.expiresAt };
}

/** Never rejects: a session that is not ended here ends at its own cut-off. */
export async function endSupportSession(token: string, sessionId: string): Promise<void> {
  try {
    // The id becomes one path segment: without the encoding, an id such as "a/b" would address
    // another path, while encoded it is sent as "a%2Fb".
    await axios.delete(`${supportUrl('/session')}/${encodeURIComponent(sessionId)}`, {
      headers: authorization(token),
      timeout: REQUEST_TIMEOUT_MS,
    });
  } catch (error) {
    const status = httpStatusOf(error);
    // Without a status the bracket is left out; with a 502 the log reads "failed (status 502)".
    const answer = status === undefined ? '' : ` (status ${status})`;
    log.warn(`Ending the support session server-side failed${answer}; the caller clears locally regardless.`);
  }
}

/**
 * Rejects when no organisation is selected or the request fails. An answer that lacks a field
 * still resolves, with an empty string in its place, so a caller has to check both values before
 * using them.
 */
export async function fetchSupportDatabaseKey(
  token: string,
  sessionId: string,
): Promise<{ userId: string; databaseKey: string }> {
  const organizationId = getBrevanPullOrgId();
  // Checked before anything is sent, because the organisation's id travels in a header next to the
  // session's.
  if (!organizationId) throw new Error('support access: no org id for the selected environment.');
  const { data } = await axios.get<{ userId?: string; databaseKey?: string } | null>(
    getBrevanApiBaseUrl() + DATABASE_KEY_PATH,
    {
      headers: {
        ...authorization(token),
        'X-Brevan-Support-Session': sessionId,
        'X-Brevan-Org-Id': organizationId,
      },
      timeout: API_REQUEST_TIMEOUT_MS,
    },
  );
  return { userId: data?.userId ?? '', databaseKey: data?.databaseKey ?? '' };
}

/** What the engineer reads when a session could not be started. */
export function supportStartErrorMessage(error: unknown): string {
  // Errors without a status, such as a lost connection, share the default text with every status
  // not listed here.
  switch (httpStatusOf(error)) {
    case 403:
      return 'Your account is not permitted to start a support session.';
    case 404:
      return 'No environments were found for that address.';
    case 400:
      return 'That address was rejected. Check it and try again.';
    default:
      return 'Could not reach the server. Check your connection and try again.';
  }
}

/**
 * The path brings its own leading slash: "/session" is appended to the base address as
 * "/api/v1/support/session".
 */
const supportUrl = (path: string) => getBrevanApiBaseUrl() + SUPPORT_PATH + path;
const authorization = (token: string) => ({ Authorization: `Bearer ${token}` });
