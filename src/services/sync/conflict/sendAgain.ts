// Sends a row once more after a conflict, with what was made of both sides, and tells what that came to.

import type { SqlRow } from '../../../database/base/types';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { markPushHoldSent } from '../push/order/pushHolds';
import { mayPass, pushVerdictOf } from '../push/refusals/pushVerdict';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { sendRowToServer } from '../push/rows/sendRowToServer';
import { VersionConflictError } from '../status/VersionConflictError';

/**
 * True: settled, and out of the queue. False: unresolved, one failed attempt is counted. ROW_TAKEN: another push has the row now.
 * RETRY_TRANSIENT and RETRY_LOCAL leave the row queued uncounted, the latter for a fault of this device.
 */
export type ConflictResolution = boolean | 'ROW_TAKEN' | 'RETRY_TRANSIENT' | 'RETRY_LOCAL';

export type RetryOutcome =
  | { kind: 'resolved'; resolution: ConflictResolution }
  | { kind: 'conflict'; conflict: VersionConflictError }
  | { kind: 'failed'; error: unknown; resolution: false | 'RETRY_TRANSIENT' };

type Row = Record<string, unknown>;

const log = logger.child('Sync');

/** `row` is the local row that the body was built from; `settle` runs once the server took it. */
export async function sendAgain(
  attempt: RowAttempt,
  body: Row,
  row: SqlRow,
  settle: (answer: Row | null) => Promise<void>,
): Promise<RetryOutcome> {
  const { change, context, hold } = attempt;
  const { tableName: table, recordId } = change;
  attempt.content = row;
  await attempt.recordSending(row);
  if (!markPushHoldSent(hold)) return { kind: 'resolved', resolution: 'ROW_TAKEN' };
  let isAnswered = false;
  try {
    const answer = await sendRowToServer('PATCH', table, body, context.signal, hold, true);
    isAnswered = true;
    context.beforeWrite();
    await settle(answer);
    return { kind: 'resolved', resolution: true };
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    context.beforeWrite();
    if (isAnswered) {
      log.note(
        `[sync] ${table}/${recordId}: the conflict retry was answered, but settling it failed — ${errorMessage(error)}`,
      );
      return { kind: 'resolved', resolution: 'RETRY_LOCAL' };
    }
    if (error instanceof VersionConflictError) return { kind: 'conflict', conflict: error };
    const verdict = pushVerdictOf(error);
    if (verdict === 'unanswered') attempt.recordUncertain();
    return { kind: 'failed', error, resolution: mayPass(verdict) ? 'RETRY_TRANSIENT' : false };
  }
}
