// Uploads the conflicts that syncs have resolved, in bounded batches. One upload runs for each database connection;
// whoever asks meanwhile joins it.

import type { SqlCommand } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../ground/environment/brevanApi';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getInstallationId } from '../../accounts/records/deviceIdentity';
import { supportSessionId } from '../../accounts/records/supportSession';
import { assertBearerMatchesCycle, verifySlotForCycle } from '../../auth/identity/cycleSubject';
import { auth0Service } from '../../auth/provider/auth0Service';
import { httpStatusOf } from '../../http/requestErrors';
import { createDrain } from '../createDrain';
import { type ConflictBatchOutcome, mergeOutcomes, outcomeOf, sendConflictBatch } from './sendConflictBatch';
import {
  byteLength,
  EMPTY_BODY_BYTES,
  MAX_BODY_BYTES,
  type SyncConflictItem,
  syncConflictRowFits,
} from './syncConflictRowFits';

/**
 * A row of the queue as stored. `attempts` counts the failed tries and picks the next delay.
 */
interface ConflictRow {
  id: string;
  tableName: string;
  recordId: string;
  detectedOn: string;
  conflicts: string;
  deviceId: string | null;
  attempts: number;
}

/**
 * Rows read in one pass. A pass that comes back full suggests that more are waiting, so 120 due
 * rows take one pass of 100 and another of 20.
 */
const PASS_LIMIT = 100;
const BATCH_LIMIT = 50;
/** After the n-th failed try; the last one repeats. */
const RETRY_DELAYS_MS: readonly number[] = [30_000, 120_000, 600_000, 1_800_000, 3_600_000];

const log = logger.child('syncConflictUpload');

/** Resolves when nothing more is due; never rejects. */
export const drainSyncConflictUploads = createDrain(
  (generation) => uploadDueRows(() => databaseService.connectionGeneration === generation),
  (error) => {
    // For an HTTP error only the word 'http' is logged, not its message.
    const reason = httpStatusOf(error) === undefined ? errorMessage(error) : 'http';
    log.note('sync conflict upload drain failed', { reason });
  },
);

/**
 * For callers that don't wait. The promise can be left alone because the drain never rejects.
 */
export function kickSyncConflictUploads(): void {
  void drainSyncConflictUploads();
}

/** Whether more rows may be due. */
async function uploadDueRows(isCurrent: () => boolean): Promise<boolean> {
  const orgId = getBrevanPullOrgId();
  // Rows stay queued untouched during a support session, or while the address or the organisation
  // is not set.
  if (supportSessionId() || !getBrevanApiBaseUrl() || !orgId) return false;
  // Both times are ISO texts in UTC from `toISOString`, so comparing them as text compares them in
  // time. The oldest conflicts go first.
  const rows = await databaseService.executeSql<ConflictRow>(
    `SELECT * FROM sync_conflict_queue
     WHERE invalidAt IS NULL AND (nextAttemptAt IS NULL OR nextAttemptAt <= ?)
     ORDER BY detectedOn, id LIMIT ${PASS_LIMIT}`,
    [new Date().toISOString()],
  );
  if (rows.length === 0) return false;
  const installationId = await getInstallationId().catch(() => null);
  const items = rows.map((row) => itemOf(row, installationId));
  const fitting = items.filter(syncConflictRowFits);
  // Measured again because `itemOf` may have filled in a device id. Rows that don't fit are never
  // sent, but are deleted only when `recordOutcome` runs; an early return leaves them in the
  // queue.
  let outcome = outcomeOf({ dropped: items.filter((item) => !fitting.includes(item)).map(({ id }) => id) });

  const { signal } = new AbortController();
  // The slot is verified before the token is fetched, and the token is then checked against the
  // same signal. An error from any of these steps ends the pass before a row is sent or changed.
  await verifySlotForCycle(signal);
  const token = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!token) return false;
  assertBearerMatchesCycle(signal, token);
  // The database may have been reopened during the waits above. The rows came from the earlier
  // connection, so they are not sent under the new one.
  if (!isCurrent()) return false;
  const post = { orgId, token, signal, context: 'sync conflict upload' };
  for (const batch of batchesOf(fitting)) {
    outcome = mergeOutcomes(outcome, await sendConflictBatch(batch, post));
    // After a change of connection the outcome is not written, since the rows it speaks of were
    // read from the earlier one.
    if (!isCurrent()) return false;
    if (outcome.stops) break;
  }
  await recordOutcome(outcome, new Map(rows.map(({ id, attempts }) => [id, attempts])));
  // Another pass follows only after a full one that nothing stopped; a stop would otherwise be
  // ignored at once.
  return rows.length === PASS_LIMIT && !outcome.stops;
}

const itemOf = (row: ConflictRow, installationId: string | null): SyncConflictItem => ({
  id: row.id,
  table: row.tableName,
  recordId: row.recordId,
  detectedOn: row.detectedOn,
  conflicts: row.conflicts,
  deviceId: row.deviceId ?? installationId,
});

/**
 * Fills batches in the given order and opens a new one when the last has 50 items or would exceed
 * the body limit. Items of 1,000 and 2,000 bytes make 16 + 1,000 + 1 + 2,000 = 3,017. An item is
 * never refused here, so the caller must have removed those too large alone.
 */
function batchesOf(items: readonly SyncConflictItem[]): SyncConflictItem[][] {
  const batches: SyncConflictItem[][] = [];
  let bytes = 0;
  for (const item of items) {
    const itemBytes = byteLength(JSON.stringify(item));
    const batch = batches.at(-1);
    // One byte more for the comma between two items.
    if (batch && batch.length < BATCH_LIMIT && bytes + 1 + itemBytes <= MAX_BODY_BYTES) {
      batch.push(item);
      bytes += 1 + itemBytes;
    } else {
      batches.push([item]);
      bytes = EMPTY_BODY_BYTES + itemBytes;
    }
  }
  return batches;
}

/**
 * Deletes delivered and dropped rows, marks invalid ones and puts off the retries, all in one
 * transaction. Rows in no list are not touched and stay due.
 */
async function recordOutcome(
  { delivered, dropped, invalid, retry, retryAfterMs }: ConflictBatchOutcome,
  attemptsBefore: ReadonlyMap<string, number>,
): Promise<void> {
  const now = Date.now();
  const isoAt = (ms: number) => new Date(ms).toISOString();
  const commands: SqlCommand[] = [
    ...[...delivered, ...dropped].map(
      (id): SqlCommand => ['DELETE FROM sync_conflict_queue WHERE id = ?', [id]],
    ),
    ...invalid.map(
      (id): SqlCommand => [
        'UPDATE sync_conflict_queue SET invalidAt = ?, nextAttemptAt = NULL WHERE id = ?',
        [isoAt(now), id],
      ],
    ),
    ...retry.map((id): SqlCommand => {
      const attempts = (attemptsBefore.get(id) ?? 0) + 1;
      // The first failure waits 30 seconds, the second 120, the fifth and all later ones an hour.
      // A longer wait asked for by the server takes precedence.
      const delay = RETRY_DELAYS_MS[Math.min(attempts, RETRY_DELAYS_MS.length) - 1] ?? 0;
      return [
        'UPDATE sync_conflict_queue SET attempts = ?, nextAttemptAt = ? WHERE id = ?',
        [attempts, isoAt(now + Math.max(delay, retryAfterMs)), id],
      ];
    }),
  ];
  await databaseService.transaction(async (tx) => {
    for (const [sql, params] of commands) await tx.executeSql(sql, params);
  });
  if (retry.length + invalid.length + dropped.length === 0) {
    log.info(`sync conflict upload delivered ${delivered.length} row(s)`);
    return;
  }
  log.note('sync conflict upload left rows queued', {
    delivered_count: delivered.length,
    retry_count: retry.length,
    invalid_count: invalid.length,
    dropped_count: dropped.length,
  });
}
