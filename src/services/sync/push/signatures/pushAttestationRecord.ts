// Sends one signature on a session note as an attestation record to the platform, which records it or says why not. A
// signing time that lies in the server's future because this device's clock is ahead is corrected once.

import axios from 'axios';
import type { SqlRow } from '../../../../database/base/types';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../../ground/environment/brevanApi';
import { assertBearerMatchesCycle } from '../../../auth/identity/cycleSubject';
import { AccessTokenUnavailableError } from '../../../auth/identity/identityErrors';
import { auth0Service } from '../../../auth/provider/auth0Service';
import { httpStatusOf, rethrowIfCancelled } from '../../../http/requestErrors';
import { getHeaderValue } from '../../../http/retryAfter';
import { postToPlatform } from '../platform/postToPlatform';
import { type AttestationOutcome, failedOutcome, recordedOutcome } from './attestationRefusals';
import { parseCaptureContext } from './captureContext';

interface AttestationRecord {
  id: string | null;
  occurredOn: string | null;
  [field: string]: unknown;
}

interface Delivery {
  outcome: AttestationOutcome;
  /** The server's clock at a refusal. */
  serverDate: string | null;
}

const PATH = '/api/v1/pull/attestations';
const CONTEXT = 'attestation record';
/** Refusals that this version can tell the user about. */
const ACCEPTED_CODES = { 'X-Brevan-Client-Accepts': 'already_cosigned, already_signed' };
/** The server takes signing times up to a day ahead. */
const DAY_MS = 86_400_000;

class RefreshedTokenRefusedError extends Error {
  override readonly name = 'RefreshedTokenRefusedError';
  readonly response = { status: 401 };

  constructor() {
    super('attestation record refused with HTTP 401 after a token refresh');
  }
}

/** `persistOccurredOn` stores a corrected signing time before the record goes out with it. */
export async function pushAttestationRecord(
  attestation: SqlRow,
  signal: AbortSignal,
  persistOccurredOn?: (occurredOn: string) => Promise<void>,
): Promise<AttestationOutcome> {
  const orgId = getBrevanPullOrgId();
  if (!getBrevanApiBaseUrl() || !orgId) {
    return { outcome: 'retry', status: null, code: null, transient: true };
  }
  const token = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!token) throw new AccessTokenUnavailableError(CONTEXT);
  assertBearerMatchesCycle(signal, token);
  const record = recordOf(attestation);
  const first = await deliver(record, orgId, token, signal);
  const corrected = correctedTime(first, record);
  if (corrected === null) return first.outcome;
  await persistOccurredOn?.(corrected);
  return (await deliver({ ...record, occurredOn: corrected }, orgId, token, signal)).outcome;
}

async function deliver(
  record: AttestationRecord,
  orgId: string,
  token: string,
  signal: AbortSignal,
): Promise<Delivery> {
  try {
    const { status, data } = await postToPlatform(PATH, record, {
      orgId,
      token,
      signal,
      headers: ACCEPTED_CODES,
      context: CONTEXT,
    });
    return { outcome: recordedOutcome(String(record.id), status, data), serverDate: null };
  } catch (error) {
    rethrowIfCancelled(error, signal);
    if (!axios.isAxiosError(error)) throw error;
    if (httpStatusOf(error) === 401) throw new RefreshedTokenRefusedError();
    return {
      outcome: failedOutcome(error),
      serverDate: getHeaderValue(error.response?.headers, 'Date'),
    };
  }
}

function recordOf(row: SqlRow): AttestationRecord {
  const text = (value: unknown) =>
    value === null || value === undefined || value === '' ? null : String(value);
  return {
    id: text(row.id),
    name: text(row.kvt_name),
    regardingObjectId: text(row.kvt_regardingobjectid),
    actorId: text(row.kvt_actorid),
    actionTypeId: text(row.kvt_actiontype_id),
    methodId: text(row.kvt_method_id),
    occurredOn: text(row.kvt_occurredon),
    recordVersion: text(row.kvt_recordversion),
    payload: text(row.kvt_payload),
    ...parseCaptureContext(text(row.captureContext)),
  };
}

/** The signing time by the server's clock; null when the clocks are not what the record was refused for. */
function correctedTime({ outcome, serverDate }: Delivery, { occurredOn }: AttestationRecord): string | null {
  if (outcome.outcome !== 'refused' || outcome.code !== 'attestation_invalid') return null;
  const [signedAt, serverNow] = [Date.parse(occurredOn ?? ''), Date.parse(serverDate ?? '')];
  // An unreadable time compares as false.
  if (!(signedAt - serverNow > DAY_MS)) return null;
  const clockAhead = Date.now() - serverNow;
  return new Date(Math.min(signedAt - clockAhead, serverNow)).toISOString();
}
