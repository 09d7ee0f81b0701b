// Takes new rows that a direct push delivered out of the queue. A row that changed on the way owes an update from now on;
// queued updates and deletes are left to the sync engine.
import { databaseService } from '../../../../database/databaseService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import {
  deleteAcknowledgedPendingChanges,
  demotePendingInsertsToUpdates,
  forgetFailedAttempts,
  getPendingRevisions,
} from '../../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { rememberDeliveredRow } from '../rows/sentRows';
import type { RowHolds } from './RowHolds';
import { type DirectPushRow, readSentRowsAgain } from './readDirectPushRows';

export interface DeliveredRows {
  readonly table: string;
  readonly rows: readonly DirectPushRow[];
  /**
   * Consulted for whether a row's hold is the only one on it, which decides if this push may
   * settle the row.
   */
  readonly holds: RowHolds;
  readonly usesPlatform: boolean;
  /**
   * Gets passed on and called without its object, so an implementation can't rely on `this`. It
   * ends the work by throwing.
   */
  checkGeneration(): void;
}

const log = logger.child('OstrelDirectPush');

/** Only a cancellation rejects: what isn't settled stays queued. */
export async function settleDeliveredRows(delivered: DeliveredRows): Promise<void> {
  const { table, rows } = delivered;
  const inserted = rows.filter(({ attempt }) => attempt.change.operation === 'insert');
  // Counts updates and deletes too, so a row can be in both lists, and a delivery without new rows
  // may still have failures to forget.
  const failedBefore = rows.filter(({ attempt }) => attempt.change.attempts > 0);
  if (inserted.length === 0 && failedBefore.length === 0) return;
  try {
    const settled = await settleInserts(delivered, new Map(inserted.map((row) => [row.id, row])));
    // Else the sync engine might leave them queued for good, as changes that don't get through.
    await forgetFailedAttempts(
      table,
      failedBefore.map(({ id }) => id),
      delivered.checkGeneration,
    );
    // Reached only after the transaction went through: a row is remembered as delivered once its
    // queue entry is really gone.
    for (const { id, attempt, columns } of settled) {
      dataTrace.captureRecord('push', { table, recordId: id, op: 'batch', fields: columns });
      rememberDeliveredRow(table, id, attempt.change);
    }
    log.info('settled delivered pending changes', {
      table,
      echoed: inserted.length,
      settled: settled.length,
    });
  } catch (error) {
    // Other errors are only logged, since the server has the rows already and the submit needn't
    // fail for the bookkeeping.
    if (error instanceof SyncCancelledError) throw error;
    log.warn('could not settle delivered pending changes (non-fatal):', error);
  }
}

/**
 * Splits the inserts that are still queued in two: unchanged rows leave the queue, the others
 * become updates. Reading and writing share one transaction, so the revisions compared are those
 * acted on.
 */
async function settleInserts(
  { table, holds, usesPlatform, checkGeneration }: DeliveredRows,
  inserted: ReadonlyMap<string, DirectPushRow>,
): Promise<DirectPushRow[]> {
  let settled: DirectPushRow[] = [];
  await databaseService.transaction(async (tx) => {
    checkGeneration();
    const queued = await getPendingRevisions(table, [...inserted.keys()], tx);
    // A row whose entry is gone or is no longer an insert gets neither deleted nor demoted here.
    const inserts = queued.filter(({ operation }) => operation === 'insert');
    checkGeneration();
    const now = await readSentRowsAgain(tx, table, inserted, usesPlatform);

    // Every condition must hold. A row sent at revision 3 and queued at 4 by now fails, as does
    // one that was deleted locally or had a value left out. The JSON comparison also depends on
    // the order of the columns, which is why both sides have to be built by the same cleaning.
    const isSettled = (sent: DirectPushRow, revision: number) => {
      const { attempt, columns, isMissingValue } = sent;
      const { change, hold } = attempt;
      const current = now.get(sent.id);
      const isOwnClaim = holds.isAlone(hold) || change.inFlightRevision === change.revision;
      return (
        current !== undefined &&
        revision === change.revision &&
        isOwnClaim &&
        attempt.remainingWaitMs() === 0 &&
        !current.isMissingValue &&
        !isMissingValue &&
        JSON.stringify(current.columns) === JSON.stringify(columns)
      );
    };
    settled = inserts.flatMap(({ recordId, revision }) => {
      const sent = inserted.get(recordId);
      return sent && isSettled(sent, revision) ? sent : [];
    });
    const unchanged = new Set(settled.map(({ id }) => id));
    checkGeneration();
    await deleteAcknowledgedPendingChanges(
      table,
      settled.map(({ attempt }) => attempt.change),
      tx,
    );
    checkGeneration();
    // Takes every queued insert that wasn't settled. With a and b delivered and only b edited
    // meanwhile, a is deleted from the queue and b stays as an update, because the server already
    // knows the row.
    const moved = inserts.flatMap(({ recordId }) => (unchanged.has(recordId) ? [] : recordId));
    await demotePendingInsertsToUpdates(table, moved, tx, { moveRevision: true });
  });
  return settled;
}
