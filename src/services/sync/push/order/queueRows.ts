// What a push does with a queue row around its request: claims it at its revision, and counts a try that failed.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { addSentValues } from '../../../../database/queue/settlePendingChange';
import { logger } from '../../../../ground/logger/logger';
import { demotePendingInsertsToUpdates } from '../../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import type { PushContext } from '../PushContext';
import type { RowAttempt } from '../rows/RowAttempt';
import { wasCreateRetriedAsUpdate } from './createRetries';

type Context = Pick<PushContext, 'beforeWrite'>;

const log = logger.child('Sync');

interface ClaimedRow {
  change: PendingChange;
  /** Absent when the row couldn't be claimed. */
  record?: SqlRow | null;
}

/** The change as it stands now, and the record as it is to be sent; null when the change is gone. */
export async function claimQueueRow(
  change: PendingChange,
  { beforeWrite }: Context,
): Promise<ClaimedRow | null> {
  try {
    const claimed = await databaseService.claimPendingChange(change, beforeWrite);
    if (!claimed) return null;
    const { record, ...claim } = claimed;
    return { change: { ...change, ...claim }, record };
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn('[sync] could not claim the queue row before pushing — pushing the snapshot unclaimed', error);
    return { change };
  }
}

/** Should the answers get lost, these rows on the server can be told from somebody else's by this. */
export async function recordSendings(
  attempts: readonly RowAttempt[],
  { beforeWrite }: Context,
): Promise<void> {
  for (const attempt of attempts) {
    const sentValues = addSentValues(attempt.change, attempt.content ?? {});
    attempt.change = { ...attempt.change, sentValues };
  }
  const sentValues = new Map(attempts.map(({ change }) => [change.id, change.sentValues ?? '']));
  await databaseService.recordSentValues(sentValues, beforeWrite);
}

/**
 * For changes whose request never went out: no answer to it can be lost, so the next push needn't ask for each row whether
 * the server has it.
 */
export async function forgetSending(
  attempts: readonly RowAttempt[],
  { beforeWrite }: Context,
): Promise<void> {
  const given = attempts.map(({ change, earlierSentValues }) => [
    change.id,
    change.sentValues,
    earlierSentValues,
  ]);
  await databaseService.transaction(async (tx) => {
    beforeWrite();
    await tx.executeSql(
      `UPDATE __pending_changes SET sentValues = given.value ->> 2 FROM json_each(?) AS given
       WHERE __pending_changes.id = given.value ->> 0 AND sentValues = given.value ->> 1`,
      [JSON.stringify(given)],
    );
  });
}

export async function countFailedAttempt(
  { id, tableName, recordId, operation, revision }: PendingChange,
  error: unknown,
  { beforeWrite }: Context,
): Promise<void> {
  if (operation === 'insert' && wasCreateRetriedAsUpdate(error)) {
    await databaseService.transaction(async (tx) => {
      beforeWrite();
      await demotePendingInsertsToUpdates(tableName, [recordId], tx);
    });
  }
  await databaseService.incrementPendingAttempt(id, revision, beforeWrite);
}
