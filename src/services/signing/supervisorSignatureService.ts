// Lists the signatures that are still owed, as the platform knows them: notes that wait for the signed-in supervisor or for
// a caregiver, and who is expected to co-sign a session.
import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../config/constants';
import {
  getBrevanApiBaseUrl,
  getBrevanPullOrgId,
  PULL_CAREGIVER_SIGNATURES_PATH,
  PULL_EXPECTED_SUPERVISOR_SIGNERS_PATH,
  PULL_SUPERVISOR_SIGNATURES_PATH,
} from '../../ground/environment/brevanApi';
import { logger } from '../../ground/logger/logger';
import { bearerHeaders } from '../auth/credentials/bearerHeaders';
import { getDeadSessionMode } from '../auth/identity/deadSessionMode';
import { SignInNeededError } from '../auth/identity/SignInNeededError';
import { auth0Service } from '../auth/provider/auth0Service';
import { httpStatusOf } from '../http/requestErrors';
import { getHeaderValue, parseRetryAfterMs } from '../http/retryAfter';

/** A submitted note that waits for a signature. */
export interface SignatureRequest {
  readonly encounterServiceId: string;
  /** Empty when the server doesn't say. */
  readonly providerId: string;
  readonly sessionStart: string | null;
  readonly submittedOn: string | null;
  /** The version of the note that is to be signed. */
  readonly noteVersion: string;
}

export interface SupervisorSignatureRequest extends SignatureRequest {
  readonly supervisorId: string;
}

type Fields = Readonly<Record<string, unknown>>;

const ENDS_IN_ZONE = /(z|[+-]\d{2}:?\d{2})$/i;

const log = logger.child('supervisorSignatureService');

export class SignatureListRequestError extends Error {
  override readonly name = 'SignatureListRequestError';

  constructor(
    label: string,
    /** Absent without an answer. */
    readonly status?: number,
    readonly code?: string,
    /** As the server wrote it. */
    readonly retryAfter: string | null = null,
  ) {
    super(`${label}: request failed`);
  }
}

/** The server can't tell for the moment which notes wait for a caregiver. */
export class CaregiverQueueUnavailableError extends Error {
  override readonly name = 'CaregiverQueueUnavailableError';

  /** How long the server asks to wait; 0 when it doesn't say. */
  constructor(readonly retryAfterMs: number) {
    super('caregiver signatures: queue unavailable');
  }
}

export const supervisorSignatureService = {
  async fetchSupervisorSignatures(): Promise<SupervisorSignatureRequest[]> {
    const items = await fetchItems(PULL_SUPERVISOR_SIGNATURES_PATH, 'supervisor signatures');
    return items.flatMap((item) => {
      const request = toSignatureRequest(item);
      const supervisorId = textOf(item.supervisorId);
      return request && supervisorId ? { ...request, supervisorId } : [];
    });
  },

  /** Empty where the organisation has no such queue. */
  async fetchCaregiverSignatures(): Promise<SignatureRequest[]> {
    try {
      const items = await fetchItems(PULL_CAREGIVER_SIGNATURES_PATH, 'caregiver signatures');
      return items.flatMap((item) => toSignatureRequest(item) ?? []);
    } catch (error) {
      if (!(error instanceof SignatureListRequestError)) throw error;
      const { status, code, retryAfter } = error;
      if (status === 404) return [];
      if (status !== 503 || code !== 'caregiver_queue_unavailable') throw error;
      throw new CaregiverQueueUnavailableError(
        parseRetryAfterMs(retryAfter, { parser: 'int-positive', fallbackMs: 0 }),
      );
    }
  },

  /** The names of the supervisors who may co-sign the session. */
  async fetchExpectedSupervisorSigners(sessionId: string): Promise<string[]> {
    const label = 'expected supervisor signers';
    const path = `${PULL_EXPECTED_SUPERVISOR_SIGNERS_PATH}?sessionId=${encodeURIComponent(sessionId)}`;
    const { names } = await get(path, label);
    if (!Array.isArray(names) || !names.every((name) => typeof name === 'string')) {
      log.warn(`${label} failed: response has no list of names (${typeof names})`);
      throw new Error(`${label}: malformed response`);
    }
    return names.map((name: string) => name.trim()).filter(Boolean);
  },
};

async function fetchItems(path: string, label: string): Promise<Fields[]> {
  const { items } = await get(path, label);
  if (!Array.isArray(items)) {
    log.warn(`${label} failed: response has no list (${typeof items})`);
    throw new Error(`${label}: malformed response`);
  }
  return items.map((item) => Object(item) as Fields);
}

async function get(path: string, label: string): Promise<Fields> {
  const base = getBrevanApiBaseUrl();
  const orgId = getBrevanPullOrgId();
  if (!base || !orgId) throw new Error(`${label}: not configured`);
  if (getDeadSessionMode()) throw new SignInNeededError();
  const token = await auth0Service.getAccessToken();
  if (!token) throw new Error(`${label}: signed out`);
  let answer: { status: number; data: unknown };
  try {
    answer = await axios.get(`${base}${path}`, {
      headers: bearerHeaders(token, { extra: { 'X-Brevan-Org-Id': orgId } }),
      timeout: API_REQUEST_TIMEOUT_MS,
    });
  } catch (error) {
    throw requestFailure(error, label);
  }
  if (answer.status === 200) return Object(answer.data) as Fields;
  log.note(`${label} failed: HTTP ${answer.status}`);
  throw new SignatureListRequestError(label, answer.status);
}

function requestFailure(error: unknown, label: string): SignatureListRequestError {
  const response = axios.isAxiosError(error) ? error.response : undefined;
  if (!response || httpStatusOf(error) === undefined) {
    log.note(`${label} failed: no response`);
    return new SignatureListRequestError(label);
  }
  const { status, data, headers } = response;
  const code = textOf((Object(data) as Fields).code) ?? undefined;
  log.note(`${label} failed: HTTP ${status}${code ? ` ${code}` : ''}`);
  return new SignatureListRequestError(label, status, code, getHeaderValue(headers, 'Retry-After'));
}

/** Null for an item that names no note. */
function toSignatureRequest(item: Fields): SignatureRequest | null {
  const encounterServiceId = textOf(item.encounterServiceId);
  if (!encounterServiceId || typeof item.noteVersion !== 'string') return null;
  return {
    encounterServiceId,
    providerId: textOf(item.providerId) ?? '',
    sessionStart: utcTextOf(item.sessionStart),
    submittedOn: utcTextOf(item.submittedOn),
    noteVersion: item.noteVersion,
  };
}

const textOf = (value: unknown): string | null => (typeof value === 'string' && value !== '' ? value : null);

/** A time without a zone is in UTC. */
function utcTextOf(value: unknown): string | null {
  const text = textOf(value);
  return text === null || ENDS_IN_ZONE.test(text) ? text : `${text}Z`;
}
