// One streamed pull: asks the server for the rows that changed since a time, writes them as they arrive, and says
// table by table what became of it. It stores no watermark: callers decide that from the result.

import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { watchDeliveries } from '../../../database/base/deliveryWatch';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { noteLandedPull } from '../cycle/pullCounters';
import { throwIfSyncCancelled } from '../status/cancellation';
import { awaitUnlessCut, markHeldLine, requireSomeCompleted } from '../status/pullCuts';
import { warnUnservedTables } from '../status/warnUnservedTables';
import { PullIntake } from './PullIntake';
import { type PrimedTables, primePull } from './primePull';
import type { PullOptions, PullResult } from './pullTypes';
import { requestPull, requirePullCredentials } from './requests/requestPull';

const log = logger.child('incrementalPull');

/**
 * Credentials, priming and the pending-changes table come first; then requestPull feeds the intake
 * while the answer streams in. Once the intake has finished, closeResult turns its state into the
 * result. A tolerated cut comes back inside that result, other failures are thrown.
 */
export async function runIncrementalPull(options: PullOptions): Promise<PullResult> {
  const { signal, keepCompletedOnCut = false } = options;
  // Taken before the first await, so that the guard belongs to the connection that is open at the
  // call.
  const assertCurrentDatabase = guardCurrentConnectionGeneration();
  noteLandedPull();
  const credentials = await requirePullCredentials(signal);
  const primed = await primePull(options.tables);
  await databaseService.ensurePendingChangesTable();
  // Tables that could not be primed count as attempted too. The caller hears of the set before the
  // request goes out, and so knows it even when the request throws.
  const attempted = new Set([...primed.states.keys(), ...primed.unprimed]);
  options.onPrimed?.(attempted);
  if (primed.unprimed.size > 0) {
    log.note(
      `[sync] ${primed.unprimed.size} table(s) could not be primed — holding the watermark so their rows are re-sent`,
      { tables: [...primed.unprimed] },
    );
  }

  const deliveries = watchDeliveries();
  const intake = new PullIntake(primed, options, assertCurrentDatabase, deliveries);
  try {
    const failure = await awaitUnlessCut(
      requestPull(credentials, options, intake),
      keepCompletedOnCut,
      signal,
    );
    // An abort may arrive just as the stream ends; without this check a cancelled pull could still
    // hand back a result.
    throwIfSyncCancelled(signal);
    // The cut is judged after finish has resolved, because requireSomeCompleted reads the intake's
    // completed tables.
    await intake.finish();
    const cutBy = failure && requireSomeCompleted(failure, intake.completed);
    return closeResult(intake, primed, attempted, cutBy, keepCompletedOnCut);
  } catch (error) {
    // Steps after finish can throw as well, so abandon must also cope with an intake that has
    // already finished.
    await intake.abandon();
    // Once the signal is aborted, whatever error surfaces is reported as a cancellation.
    throw isAbort(error) || signal.aborted ? new SyncCancelledError() : error;
  } finally {
    // Runs after finish or abandon, so the watch outlasts the intake's last work.
    deliveries.end();
  }
}

function closeResult(
  intake: PullIntake,
  { states, unprimed }: PrimedTables,
  attempted: Set<string>,
  cutBy: Error | null,
  keepCompletedOnCut: boolean,
): PullResult {
  const { rows, completed, failures, serverFailed, scopeRevisions, deliveredIds, totalRows } = intake;
  // The failures map passed in is the one that the result carries, and allComplete is computed
  // from it afterwards.
  const unreadable = intake.lines.finish(failures, keepCompletedOnCut);
  if (unreadable && cutBy) markHeldLine(cutBy);

  const tables = [...states.keys()];
  // After a cut, a table's absence proves nothing, since the lost part might have named it. The
  // set then stays empty and such tables count as incomplete.
  const unserved = new Set(
    cutBy ? [] : tables.filter((table) => !intake.mentioned.has(table) && !intake.lines.isHeld(table)),
  );
  warnUnservedTables(log, unserved);

  // With 50 tables primed, 2 unserved, 48 completed and no failures, 48 equals 50 - 2 and the pull
  // is complete. One failure is enough to make it partial.
  const result: PullResult = {
    rows,
    completed,
    failures,
    attempted,
    unserved,
    totalRows,
    allComplete: failures.size === 0 && completed.size === states.size - unserved.size,
    advertisedColumns: new Map(
      [...states].flatMap(([table, { wireColumns }]) => (wireColumns ? [[table, wireColumns] as const] : [])),
    ),
    scopeRevisions,
    ...(deliveredIds && { deliveredIds }),
    ...(unreadable && { heldLine: true }),
    ...((cutBy ?? unreadable) && { cutBy: cutBy ?? unreadable ?? undefined }),
    ...(serverFailed.size > 0 && { serverFailed }),
  };
  // Unprimed tables belong to the total: 50 primed, 2 unprimed and 1 unserved are logged as "of
  // 51".
  logSummary(result, states.size + unprimed.size - unserved.size, cutBy !== null);
  return result;
}

function logSummary(result: PullResult, servedTables: number, wasCut: boolean): void {
  const { totalRows, completed, failures, unserved, heldLine, allComplete } = result;
  const remarks = [
    failures.size > 0 && `, ${failures.size} failed`,
    unserved.size > 0 && `, ${unserved.size} not served`,
    wasCut && ', stream cut',
    heldLine && ', held: a line could not be read',
    allComplete ? ' (complete)' : ' (partial — watermark held)',
  ];
  log.note(
    `incremental pull: ${totalRows} rows, ${completed.size}/${servedTables} tables${remarks.filter(Boolean).join('')}`,
  );
}

/**
 * Told by name, which also catches an abort that did not come from the caller's signal.
 */
const isAbort = (error: unknown): boolean => error instanceof Error && error.name === 'AbortError';
