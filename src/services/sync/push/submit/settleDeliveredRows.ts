// Takes new rows that a direct push delivered out of the queue. A row that changed on the way owes an update from now on;
// queued updates and deletes are left to the sync engine.
import { databaseService } from '../../../../database/databaseService';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import {
  type ClaimedPendingChange,
  deleteAcknowledgedPendingChanges,
  demotePendingInsertsToUpdates,
  getPendingRevisions,
} from '../../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { maySendRow, rememberDeliveredRow } from '../rows/sentRows';
import type { RowHolds } from './RowHolds';
import { type DirectPushRow, readSentRowsAgain } from './readDirectPushRows';

export interface DeliveredRows {
  readonly table: string;
  /** By record id. */
  readonly rows: ReadonlyMap<string, DirectPushRow>;
  readonly claims: ReadonlyMap<string, ClaimedPendingChange>;
  readonly holds: RowHolds;
  readonly usesPlatform: boolean;
  checkGeneration(): void;
}

const log = logger.child('OstrelDirectPush');

/** Only a cancellation rejects: what isn't settled stays queued. */
export async function settleDeliveredRows(delivered: DeliveredRows): Promise<void> {
  const { table, rows, claims } = delivered;
  const inserted = new Map([...rows].filter(([id]) => claims.get(id)?.operation === 'insert'));
  if (inserted.size === 0) return;
  try {
    const settled = await settleInserts(delivered, inserted);
    for (const { id, columns } of settled) {
      dataTrace.captureRecord('push', { table, recordId: id, op: 'batch', fields: columns });
      const claim = claims.get(id);
      if (claim) rememberDeliveredRow(table, id, claim);
    }
    log.info('settled delivered pending changes', {
      table,
      echoed: inserted.size,
      settled: settled.length,
    });
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn('could not settle delivered pending changes (non-fatal):', error);
  }
}

async function settleInserts(
  { table, claims, holds, usesPlatform, checkGeneration }: DeliveredRows,
  inserted: ReadonlyMap<string, DirectPushRow>,
): Promise<DirectPushRow[]> {
  let settled: DirectPushRow[] = [];
  await databaseService.transaction(async (tx) => {
    checkGeneration();
    const queued = await getPendingRevisions(table, [...inserted.keys()], tx);
    const inserts = queued.filter(({ operation }) => operation === 'insert');
    checkGeneration();
    const now = await readSentRowsAgain(tx, table, inserted, { usesPlatform, isInsert: () => true });

    const isSettled = ({ recordId, revision }: (typeof inserts)[number]) => {
      const claim = claims.get(recordId);
      const sent = inserted.get(recordId);
      const current = now.get(recordId);
      if (!claim || !sent || !current || revision !== claim.revision) return false;
      const isOwnClaim = holds.isAlone(recordId) || claim.inFlightRevision === claim.revision;
      return (
        isOwnClaim &&
        maySendRow(table, recordId, { id: claim.id, revision, content: sent.content }) &&
        !current.isMissingValue &&
        !sent.isMissingValue &&
        JSON.stringify(current.columns) === JSON.stringify(sent.columns)
      );
    };
    const unchanged = inserts.filter(isSettled);
    const moved = inserts.filter((change) => !unchanged.includes(change));
    checkGeneration();
    await deleteAcknowledgedPendingChanges(table, unchanged, tx);
    checkGeneration();
    await demotePendingInsertsToUpdates(
      table,
      moved.map(({ recordId }) => recordId),
      tx,
      { moveRevision: true },
    );
    settled = unchanged.flatMap(({ recordId }) => inserted.get(recordId) ?? []);
  });
  return settled;
}
