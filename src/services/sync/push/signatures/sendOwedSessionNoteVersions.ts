// Asks the server to keep the signed version of each owed session note. An answer, whatever it says, lets the session's
// later changes go on; silence keeps them waiting, and a server that keeps failing is asked six times.

import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../../../config/constants';
import { isConnectionGenerationStale } from '../../../../database/base/connectionGeneration';
import type { SqlValue } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../../ground/environment/brevanApi';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY, type LogContext } from '../../../../ground/logger/logRecord';
import { apiClient } from '../../../api/apiClient';
import { httpStatusOf } from '../../../http/requestErrors';
import { tellOfWorkSentApart } from '../../countUnsyncedWork';
import {
  countOwedNoteVersions,
  emptyNoteVersionQueue,
  isNoteVersionKeepingOn,
} from './sessionNoteVersionQueue';

export interface SendNoteVersionsOptions {
  /** Sends the row of this session alone, due or not. */
  only?: string;
  /** The connection generation that the caller works on. */
  generation?: number;
  /** Awaited once before the first request; may give the token subject that the requests must carry. */
  beforeSend?: () => Promise<string | undefined>;
}

/**
 * Of these, 'unreachable' alone leaves the row untouched. 'failed' counts an attempt and sets a
 * wait until the attempts run out; the other five take the row off the queue.
 */
type Outcome = 'saved' | 'notSubmitted' | 'refused' | 'absent' | 'unsupported' | 'failed' | 'unreachable';

interface OwedVersion {
  assignmentId: string;
  submittedAt: string;
  attempts: number;
  reason: string | null;
}

const PATH = '/api/v1/pull/session-note-versions/';
const MAX_SESSIONS = 10;
/** After the n-th failed send; the one after the last of them gives up. */
const SIGNED_VERSION_BACKOFF_MS: readonly number[] = [30_000, 120_000, 600_000, 1_800_000, 3_600_000];
const MAX_ATTEMPTS = SIGNED_VERSION_BACKOFF_MS.length + 1;
/**
 * Codes of a request that got no status because time ran out. They count as failed sends, so a
 * server that hangs uses up the attempts instead of holding the session's changes back for good.
 */
const TIMEOUT_CODES: readonly unknown[] = ['ECONNABORTED', 'ETIMEDOUT'];
const OUTCOME_OF_STATUS: Readonly<Record<number, Outcome>> = {
  400: 'notSubmitted',
  403: 'refused',
  404: 'absent',
  501: 'unsupported',
};

const log = logger.child('SessionNoteVersion');
let sendsEverythingNext = false;

/** The next full send asks for sessions that still wait for their next try, too. */
export function forceNextSessionNoteVersionSend(): void {
  sendsEverythingNext = true;
}

/** Never rejects. */
export async function sendOwedSessionNoteVersions(options: SendNoteVersionsOptions = {}): Promise<void> {
  try {
    await sendOwed(options);
  } catch (error) {
    log.note('session note version: send failed — kept for the next push', error);
  }
}

async function sendOwed({ only, generation, beforeSend }: SendNoteVersionsOptions): Promise<void> {
  if (!isNoteVersionKeepingOn()) {
    await emptyNoteVersionQueue();
    return;
  }
  // A send for a single session neither obeys nor uses up the request for everything; that stays
  // for the next full send.
  const ignoresWaits = !only && sendsEverythingNext;
  // Cleared before the first query, so a request that comes in while this send runs counts for the
  // one after it. It is used up even when nothing turns out to be owed.
  if (!only) sendsEverythingNext = false;
  if ((await countOwedNoteVersions()) === 0) return;
  const owed = await readOwed(only, ignoresWaits);
  if (owed.length === 0) return;

  const isStale = () => isConnectionGenerationStale(generation ?? null);
  const orgId = getBrevanPullOrgId();
  // There is nobody to ask, so the rows are released without a request; left in the queue, they
  // would hold their sessions' changes back with no answer to wait for.
  if (!getBrevanApiBaseUrl() || !orgId) {
    for (const row of owed) await release(row, isStale);
    log.warn('session note version not saved: no Brevan API for this environment — released', {
      sessions: owed.length,
    });
    return;
  }
  // Awaited only once there are rows and a server to send them to. If it rejects, no row has been
  // touched, and the caller logs it.
  const expectSubject = await beforeSend?.();
  for (const row of owed) {
    if (isStale()) return;
    const outcome = await send(row.assignmentId, orgId, expectSubject);
    // The connection may have been replaced during the request; the answer is then dropped without
    // a write.
    if (isStale()) return;
    if (outcome === 'unreachable') {
      log.warn('session note version: no answer — kept for the next push', contextOf(row, true));
      return;
    }
    await apply(outcome, row, isStale);
    // Ending here spares the remaining rows an attempt against a server that is failing. After a
    // refusal or an absent session the loop goes on, as that says nothing about the next row.
    if (outcome === 'failed') return;
  }
}

/** A time that is further ahead than the longest wait comes from a clock that was wrong then. */
function readOwed(only: string | undefined, ignoresWaits: boolean): Promise<OwedVersion[]> {
  const now = Date.now();
  const isoAt = (ms: number) => new Date(ms).toISOString();
  // Times from toISOString sort as text in the order of time, so SQLite can compare them as
  // strings. At 12:00 a row due at 11:59 is taken, one due at 12:30 waits, and one due at 13:30 is
  // taken too, since it lies past now plus the longest wait of one hour.
  const [condition, params]: [string, SqlValue[]] = only
    ? ['lower(assignmentId) = lower(?)', [only]]
    : ignoresWaits
      ? ['1', []]
      : [
          'nextAttemptAt IS NULL OR nextAttemptAt <= ? OR nextAttemptAt > ?',
          [isoAt(now), isoAt(now + Math.max(...SIGNED_VERSION_BACKOFF_MS))],
        ];
  return databaseService.executeSql<OwedVersion>(
    `SELECT assignmentId, submittedAt, attempts, reason FROM session_note_version_pending
     WHERE ${condition} ORDER BY submittedAt LIMIT ${MAX_SESSIONS}`,
    params,
  );
}

async function send(assignmentId: string, orgId: string, expectSubject?: string): Promise<Outcome> {
  try {
    const { status } = await apiClient.post(PATH + encodeURIComponent(assignmentId), undefined, {
      brevanOrgId: orgId,
      timeout: API_REQUEST_TIMEOUT_MS,
      expectSubject,
    });
    // Another success status counts as failed: a 200 with a page from a network in between doesn't
    // prove that the version was kept.
    return status === 204 ? 'saved' : 'failed';
  } catch (error) {
    if (!axios.isAxiosError(error)) return 'unreachable';
    const status = httpStatusOf(error);
    if (status === undefined) return TIMEOUT_CODES.includes(error.code) ? 'failed' : 'unreachable';
    return OUTCOME_OF_STATUS[status] ?? 'failed';
  }
}

async function apply(
  outcome: Exclude<Outcome, 'unreachable'>,
  row: OwedVersion,
  isStale: () => boolean,
): Promise<void> {
  // Includes the send just made. A row with 0 attempts goes to 1 and waits 30 seconds, the first
  // entry; one with 4 goes to 5 and waits an hour; one with 5 reaches 6, which is no longer below
  // the limit, and is released.
  const attempts = row.attempts + 1;
  if (outcome === 'failed' && attempts < MAX_ATTEMPTS) {
    log.warn('session note version: the server did not save it — retrying later', contextOf(row, true));
    const nextAttemptAt = new Date(Date.now() + (SIGNED_VERSION_BACKOFF_MS[attempts - 1] ?? 0)).toISOString();
    await write(row, isStale, 'UPDATE session_note_version_pending SET attempts = ?, nextAttemptAt = ?', [
      attempts,
      nextAttemptAt,
    ]);
    return;
  }
  report(outcome, row);
  await release(row, isStale);
}

function report(outcome: Exclude<Outcome, 'unreachable'>, row: OwedVersion): void {
  switch (outcome) {
    case 'saved':
      log.info('session note version saved on the server', contextOf(row));
      break;
    case 'notSubmitted':
      if (row.reason === 'cosign') {
        log.warn(
          'session note version after a co-signature not saved: the session is not submitted',
          contextOf(row, true),
        );
      } else {
        log.warn(
          'session note version not saved: the server no longer holds the session as submitted',
          contextOf(row),
        );
      }
      break;
    case 'refused':
      log.warn('session note version not saved: HTTP 403 — refused', contextOf(row));
      break;
    case 'absent':
      log.warn(
        'session note version not saved: HTTP 404 — the session is absent or out of scope',
        contextOf(row, true),
      );
      break;
    case 'unsupported':
      log.warn(
        'session note version not saved: HTTP 501 — not offered on this platform',
        contextOf(row, true),
      );
      break;
    case 'failed':
      log.warn(
        `session note version not saved after ${row.attempts + 1} attempts — releasing the session's held writes`,
        contextOf(row),
      );
  }
}

async function release(row: OwedVersion, isStale: () => boolean): Promise<void> {
  await write(row, isStale, 'DELETE FROM session_note_version_pending', []);
  tellOfWorkSentApart();
}

/** A session that was queued again meanwhile stays owed as it is. */
async function write(
  row: OwedVersion,
  isStale: () => boolean,
  sql: string,
  params: SqlValue[],
): Promise<void> {
  if (isStale()) return;
  await databaseService.transaction(async (tx) => {
    if (isStale()) return;
    // The SQL handed in must stop before its WHERE, and its own parameters come first. Queueing a
    // session again writes a new submittedAt, so the result for the older row matches nothing and
    // the newer row keeps its zero attempts.
    await tx.executeSql(`${sql} WHERE assignmentId = ? AND submittedAt = ?`, [
      ...params,
      row.assignmentId,
      row.submittedAt,
    ]);
  });
}

const contextOf = ({ assignmentId, attempts }: OwedVersion, isExpected = false): LogContext => ({
  assignmentId,
  attempts,
  ...(isExpected && BREADCRUMB_ONLY),
});
