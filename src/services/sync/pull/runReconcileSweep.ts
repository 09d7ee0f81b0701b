// After a pull, fetches the rows that local rows refer to and that this device lacks, so that no session stands
// without its learner or service. A sweep that was cancelled goes on with the next pull.

import { getAccountKey } from '../../../ground/environment/environments';
import { isGuid } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { recordFinishedChildSpan } from '../../../ground/reporting/tracing';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { chunked } from '../../../shared/chunked';
import { httpStatusOf, rethrowIfCancelled } from '../../http/requestErrors';
import { rethrowIfSyncEnded, throwIfSyncCancelled } from '../status/cancellation';
import { failureKindOf } from '../status/failureKinds';
import { fetchReferencedRows } from './requests/fetchReferencedRows';
import { pullScopeHeaders } from './requests/pullScope';
import { getColumnMap } from './writes/columnMaps';
import { queryWithin, TABLE_READ_TIMEOUT_MS } from './writes/queryWithin';
import { isReferenceMarked, markReferenceNotServed } from './writes/referenceMarks';
import {
  orphanReferenceQuery,
  REFERENCE_RECONCILE_TARGETS,
  type ReferenceTarget,
} from './writes/referenceTargets';

/**
 * Also the largest number of single requests that run at once when a batch is refused.
 */
const FETCH_BATCH = 5;
const SLOW_TARGET_MS = 1000;

type Span = Parameters<typeof recordFinishedChildSpan>[0];

const log = logger.child('Sync');
/** Where the last sweep was cancelled. */
let interrupted: { accountKey: string; index: number } | null = null;

/**
 * Goes through the targets in their listed order, one at a time. A cancelled sweep leaves its
 * place behind, and the next one takes that target up again from its beginning. This repeats
 * little, as the target's missing ids are queried afresh.
 */
export async function runReconcileSweep(
  since: string | null,
  signal: AbortSignal,
  span: Span = null,
): Promise<void> {
  const targets = REFERENCE_RECONCILE_TARGETS;
  const accountKey = getAccountKey();
  // A place left by another account does not count; the sweep then starts at 0.
  const first = interrupted?.accountKey === accountKey ? interrupted.index : 0;
  if (first > 0) {
    log.info(`reconcile: resuming sweep at ${targets[first]?.target} (${first}/${targets.length})`);
  }
  // The entries are numbered before the slice, so the index still refers to the full list.
  // Resuming at 3 yields 3, 4 and so on, and a second cancellation stores the right place.
  for (const [index, entry] of [...targets.entries()].slice(first)) {
    const startedAt = Date.now();
    try {
      await reconcileEntry(entry, signal, since);
    } catch (error) {
      // Other errors pass through without moving the stored place.
      if (error instanceof SyncCancelledError) interrupted = { accountKey, index };
      throw error;
    }
    // The span is recorded afterwards from the start time, so quick targets leave none.
    if (Date.now() - startedAt > SLOW_TARGET_MS) {
      recordFinishedChildSpan(span, `sync.reconcile ${entry.target}`, 'sync.reconcile.target', startedAt);
    }
  }
  // Reached only when the list has been walked to its end; the next sweep then begins at the first
  // target.
  interrupted = null;
}

async function reconcileEntry(
  { target, referredToBy }: ReferenceTarget,
  signal: AbortSignal,
  since: string | null,
): Promise<void> {
  const references = [];
  for (const reference of referredToBy) {
    // A referring table without known columns is left out of the query, and with none left there
    // is no query at all.
    if ((await getColumnMap(reference[0])).size > 0) references.push(reference);
  }
  if (references.length === 0) return;
  await reconcileTarget(target, orphanReferenceQuery(target, references), signal, since);
}

/** Fails only when it is cancelled. */
async function reconcileTarget(
  target: string,
  missingIdQuery: string,
  signal: AbortSignal,
  since: string | null,
): Promise<void> {
  // Stands outside the try block, so a cancellation goes straight up to the sweep.
  throwIfSyncCancelled(signal);
  try {
    const ids = await findMissingIds(target, missingIdQuery);
    if (ids.length === 0) return;
    log.info(`reconcile: fetching ${ids.length} missing ${target} record(s)`);
    const columnMap = await getColumnMap(target);
    // Without known columns for the target there is nothing to map fetched rows onto.
    if (columnMap.size === 0) return;
    const headers = pullScopeHeaders(since);
    const fetchRows = async (batch: readonly string[]) => {
      const rows = await fetchReferencedRows(target, batch, columnMap, signal, headers);
      for (const { outcome, recordId } of rows) log.info(`reconcile: ${outcome} ${target} ${recordId}`);
      // Ids are compared in lower case: a row asked for as "AB…" and served as "ab…" would
      // otherwise be marked as not served, and later sweeps would skip it.
      const served = new Set(rows.map(({ recordId }) => recordId.toLowerCase()));
      // Reached only when the fetch succeeded. A failed request marks nothing, so its ids are
      // asked for again by a later sweep.
      for (const id of batch) if (!served.has(id.toLowerCase())) markReferenceNotServed(target, id);
    };
    const wellFormed = ids.filter((id) => isWellFormed(target, id));
    // Twelve well-formed ids make batches of 5, 5 and 2, with a check for cancellation before
    // each.
    for (const batch of chunked(wellFormed, FETCH_BATCH)) {
      throwIfSyncCancelled(signal);
      await fetchBatch(target, batch, fetchRows, signal);
    }
  } catch (error) {
    // Only the end of the sync goes on upwards; another failure costs this target alone, and the
    // sweep moves to the next.
    rethrowIfSyncEnded(error);
    log.warn(`reconcile: ${target} failed (non-fatal):`, error);
  }
}

async function findMissingIds(target: string, query: string): Promise<string[]> {
  const rows = await queryWithin<{ id: unknown }>(TABLE_READ_TIMEOUT_MS, query);
  const missing = rows.map(({ id }) => String(id));
  // Without the marks, ids that the server has already answered for would be requested again in
  // later sweeps.
  const ids = missing.filter((id) => !isReferenceMarked(target, id));
  if (ids.length < missing.length) {
    log.info(
      `reconcile: skipping ${missing.length - ids.length} ${target} ref(s) ` +
        'the server already answered deleted or not served',
    );
  }
  return ids;
}

function isWellFormed(target: string, id: string): boolean {
  const matches = isGuid(id);
  if (!matches) log.warn(`reconcile: skipping malformed id "${id}" for ${target}`);
  return matches;
}

/** One id that the server refuses must not keep the others of its batch away. */
async function fetchBatch(
  target: string,
  batch: readonly string[],
  fetchRows: (ids: readonly string[]) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  try {
    await fetchRows(batch);
  } catch (error) {
    const status = httpStatusOf(error);
    // Only 400 and 404 can be the fault of one id, so only they are worth splitting. If one of
    // five ids is unknown, the batch gets 404, five single requests follow, and the other four can
    // still arrive. A batch of one is not repeated.
    if (batch.length === 1 || (status !== 400 && status !== 404)) {
      for (const id of batch) noteFailedId(target, id, error, signal);
      return;
    }
    // The ids catch their own errors, so this rejects only when noteFailedId throws on a
    // cancellation.
    await Promise.all(
      batch.map((id) => fetchRows([id]).catch((idError) => noteFailedId(target, id, idError, signal))),
    );
  }
}

function noteFailedId(target: string, id: string, error: unknown, signal: AbortSignal): void {
  // Both checks come before the log line, so that a cancellation is not written down as a skipped
  // record but travels up to the sweep, which stores its place.
  rethrowIfSyncEnded(error);
  rethrowIfCancelled(error, signal);
  // A failure without an HTTP status, such as a lost connection, is logged with the
  // breadcrumb-only mark.
  log.warn(
    `reconcile: ${target} ${id} → HTTP ${failureKindOf(error).toUpperCase()}, ` +
      'skipping (record may stay absent until next sync)',
    ...(httpStatusOf(error) === undefined ? [BREADCRUMB_ONLY] : []),
  );
}
