/*
 * Builds a PATCH body from a local row, without its held-back columns and lost references, and
 * hands it to sendAgain together with the steps for a delivered row. Those run only once the
 * server has answered: the held-back columns go to oweColumns, the change leaves the queue, and
 * the caller's callback comes last.
 */
import type { SqlRow } from '../../../database/base/types';
import { assignedVersionOf } from '../push/rows/assignedVersionOf';
import { buildPushBody } from '../push/rows/cleanRecordForPush';
import { dropLostReferences } from '../push/rows/dropLostReferences';
import { heldBackColumns, heldBackTravel, oweColumns, withoutColumns } from '../push/rows/heldBackColumns';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { rebaseFor } from '../push/rows/rebaseFor';
import { removeQueueRow } from './removeQueueRow';
import { type RetryOutcome, sendAgain } from './sendAgain';

/**
 * Sends the whole local row once more after a conflict, over the version that it names, and takes its change out of the
 * queue once the server has it.
 */
export async function sendRowAgain(
  attempt: RowAttempt,
  row: SqlRow & { version: string },
  onDelivered: () => void | Promise<void>,
): Promise<RetryOutcome> {
  const { change, context } = attempt;
  const { tableName: table } = change;
  const held = await heldBackColumns(change, row);
  const sendable = await dropLostReferences(table, withoutColumns(row, held), context);
  const body = buildPushBody(change, sendable, 'PATCH');
  const heldBack = [...new Set([...held, ...heldBackTravel(change, row)])];
  return sendAgain(attempt, body, row, async (answer) => {
    // If the answer names no version, the one that the row was sent over, say 7, is used for the
    // rebase.
    const version = assignedVersionOf(answer, row.version) ?? row.version;
    const delivered = await oweColumns(change, row, heldBack);
    await removeQueueRow(attempt, {
      delivered: change,
      ...rebaseFor(table, { ...delivered, version }, version),
    });
    await onDelivered();
  });
}
