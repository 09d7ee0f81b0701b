// Asks the platform to send the link again by which a person proves their e-mail address. Never rejects.
import axios, { type AxiosResponse } from 'axios';
import { AUTH_VERIFICATION_EMAIL_PATH, getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { supportSessionId } from '../../accounts/records/supportSession';
import { auth0Service } from '../provider/auth0Service';
import { withDeadline } from '../provider/withDeadline';
import type { ResendOutcome } from './emailVerificationTexts';

/**
 * One budget for the session lookup and the request together, not for each.
 */
const DEADLINE_MS = 10_000;

interface Attempt {
  readonly outcome: ResendOutcome;
  /** For the log. */
  readonly status: string | number;
}

const log = logger.child('VerificationEmailResend');

export async function resendVerificationEmail(): Promise<ResendOutcome> {
  const { outcome, status } = await attempt();
  log.note(`resend verification email: ${outcome} (${status})`);
  return outcome;
}

/**
 * Needs the body only for status 200: with already_verified it gives 'alreadyVerified', with
 * anything else 'failed'. The body is unchecked input, so null or a missing field is harmless.
 */
export function verificationResendOutcome(status: number, body: unknown): ResendOutcome {
  if (status === 202) return 'sent';
  if (status === 429) return 'rateLimited';
  const isVerified = (body as { status?: unknown } | null | undefined)?.status === 'already_verified';
  return status === 200 && isVerified ? 'alreadyVerified' : 'failed';
}

async function attempt(): Promise<Attempt> {
  // Ends before a session is read or a request sent; the words in status only reach the log.
  if (supportSessionId()) return { outcome: 'failed', status: 'support session' };
  const baseUrl = getBrevanApiBaseUrl();
  if (!baseUrl) return { outcome: 'failed', status: 'no API' };
  const deadline = Date.now() + DEADLINE_MS;
  const session = await withDeadline(auth0Service.getSessionCredentials(), deadline);
  if (!session?.accessToken) return { outcome: 'failed', status: 'no session' };
  try {
    // The request gets what the session lookup left over: after 3 seconds there, 7000 ms. The
    // floor of 1 matters because axios reads a timeout of 0 as no limit.
    const answer = await axios.post<unknown>(baseUrl + AUTH_VERIFICATION_EMAIL_PATH, undefined, {
      headers: { Authorization: `Bearer ${session.accessToken}` },
      timeout: Math.max(1, deadline - Date.now()),
    });
    return judge(answer);
  } catch (error) {
    // Axios rejects by default for statuses outside 2xx, so a 429 arrives here and must be judged
    // like a normal answer to become 'rateLimited'. Without a response, as after a timeout, the
    // outcome is 'failed'.
    const answer = axios.isAxiosError(error) ? error.response : undefined;
    return answer ? judge(answer) : { outcome: 'failed', status: 'no response' };
  }
}

const judge = ({ status, data }: AxiosResponse<unknown>): Attempt => ({
  outcome: verificationResendOutcome(status, data),
  status,
});
