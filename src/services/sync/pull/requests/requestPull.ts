// The request of a pull: its address, its headers, and the one retry with a fresh token that a sync may spend on it.

import { OSTREL_DB_SCHEMA_VERSION } from '../../../../config/constants';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../../ground/environment/brevanApi';
import { logger } from '../../../../ground/logger/logger';
import { appSuspensionTracker } from '../../../../ground/platform/appSuspensionTracker';
import { noteServerDate } from '../../../../ground/platform/serverClock';
import { supportSessionHeaders } from '../../../accounts/records/supportSession';
import { flagReauthRequired, refreshAccessTokenOnce } from '../../../api/refreshAccessTokenOnce';
import { assertBearerMatchesCycle } from '../../../auth/identity/cycleSubject';
import { AccessTokenUnavailableError } from '../../../auth/identity/identityErrors';
import { auth0Service } from '../../../auth/provider/auth0Service';
import { type NdjsonStreamOptions, ndjsonStream, type StreamRequestError } from '../../../http/ndjsonStream';
import { isUnauthorizedStatus } from '../../../http/requestErrors';
import { markCutBySuspension } from '../../status/pullCuts';
import type { PullOptions } from '../pullTypes';

const CONTEXT = 'incremental pull';
const DEFAULT_MONTHS_OF_DATA = 6;

/** A broken connection shows at the latest this long after the app came back. */
const BREAK_SHOWS_WITHIN_MS = 5_000;

const log = logger.child('incrementalPull');

/** How the retry of an earlier pull with the same signal ended: the rest of its sync doesn't try again. */
const endedRetries = new WeakMap<AbortSignal, 'refused' | 'noToken'>();

export interface PullCredentials {
  token: string;
  orgId: string;
}

export async function requirePullCredentials(signal: AbortSignal): Promise<PullCredentials> {
  const token = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!token) throw new AccessTokenUnavailableError(CONTEXT);
  assertBearerMatchesCycle(signal, token);
  const orgId = getBrevanPullOrgId();
  if (!orgId) throw new Error(`${CONTEXT}: no org id for the selected environment — refusing to sync`);
  return { token, orgId };
}

/** Hands over the lines of the answer as they arrive. */
export function requestPull(
  { token, orgId }: PullCredentials,
  options: PullOptions,
  reader: {
    onLine: (line: string) => void;
    backpressure: () => Promise<void> | undefined;
    /** Tables that the lines have named. */
    mentioned: ReadonlySet<string>;
  },
): Promise<void> {
  const { signal, tables = [] } = options;
  const send = (bearer: string) =>
    pullStream({
      url: `${getBrevanApiBaseUrl()}/api/v1/pull?${pullQuery(options)}`,
      headers: {
        Authorization: `Bearer ${bearer}`,
        Accept: 'application/x-ndjson',
        'X-Brevan-Org-Id': orgId,
        DbSchemaVersion: OSTREL_DB_SCHEMA_VERSION,
        ...supportSessionHeaders(),
      },
      onHeaders: (headers) => {
        // A gateway that answers in the server's place names no table, and its clock is nobody's.
        if (reader.mentioned.size > 0) noteServerDate(headers.get('Date'));
      },
      ...reader,
      signal,
      spoolToFile: true,
      // A pull of named tables may find nothing; a whole one never does.
      requireLines: tables.length === 0,
    });
  return withPullTokenRetry(send, token, signal);
}

/** A stream that breaks because the machine slept says so, and is not taken for a fault. */
async function pullStream(options: NdjsonStreamOptions): Promise<void> {
  const startedAt = Date.now();
  try {
    await ndjsonStream(options);
  } catch (error) {
    const isBroken =
      error instanceof Error &&
      error.name !== 'AbortError' &&
      (error as Partial<StreamRequestError>).httpStatus === undefined;
    if (isBroken && appSuspensionTracker.absenceExplainsFailureSince(startedAt, BREAK_SHOWS_WITHIN_MS)) {
      markCutBySuspension(error);
    }
    throw error;
  }
}

function pullQuery({ monthsOfData, monthsUpTo, modifiedSince, tables = [] }: PullOptions): string {
  const parameters = [`monthsOfData=${monthsOfData ?? DEFAULT_MONTHS_OF_DATA}`, 'includeDeleted=true'];
  if (monthsUpTo !== null && monthsUpTo !== undefined) parameters.push(`monthsOfDataUpTo=${monthsUpTo}`);
  if (modifiedSince) parameters.push(`modifiedSince=${encodeURIComponent(modifiedSince)}`);
  if (tables.length > 0) parameters.push(`tables=${encodeURIComponent(tables.join(','))}`);
  return parameters.join('&');
}

async function withPullTokenRetry(
  send: (token: string) => Promise<void>,
  token: string,
  signal: AbortSignal,
): Promise<void> {
  try {
    await send(token);
  } catch (error) {
    if (!isUnauthorizedStatus(error)) throw error;
    const endedRetry = endedRetries.get(signal);
    if (endedRetry === 'refused') throw error;
    if (endedRetry === 'noToken') throw new AccessTokenUnavailableError(CONTEXT);
    log.note('pull refused with HTTP 401 — refreshing the token and sending once more');
    await sendWithFreshToken(send, signal);
  }
}

async function sendWithFreshToken(
  send: (token: string) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  const token = await refreshAccessTokenOnce();
  if (!token) {
    endedRetries.set(signal, 'noToken');
    throw new AccessTokenUnavailableError(CONTEXT);
  }
  assertBearerMatchesCycle(signal, token);
  try {
    await send(token);
  } catch (error) {
    if (isUnauthorizedStatus(error)) {
      endedRetries.set(signal, 'refused');
      flagReauthRequired();
    }
    throw error;
  }
}
