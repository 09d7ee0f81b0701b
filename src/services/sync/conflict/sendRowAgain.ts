import type { SqlRow } from '../../../database/base/types';
import { assignedVersionOf } from '../push/rows/assignedVersionOf';
import { buildPushBody } from '../push/rows/cleanRecordForPush';
import { dropLostReferences } from '../push/rows/dropLostReferences';
import { heldBackColumns, heldBackTravel, oweColumns, withoutColumns } from '../push/rows/heldBackColumns';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { rebaseFor } from '../push/rows/rebaseFor';
import { removeQueueRow } from './Merge';
import { deliveredOperation, type RetryOutcome, sendAgain } from './sendAgain';

interface RowOverVersion {
  row: SqlRow;
  /** The server's, which the row takes the place of. */
  version: string;
  /** What the server's row holds beside it. */
  base?: SqlRow;
  onDelivered: () => void | Promise<void>;
}

/** Sends the whole row once more after a conflict, and takes its change out of the queue once the server has it. */
export async function sendRowAgain(
  attempt: RowAttempt,
  { row: local, version, base, onDelivered }: RowOverVersion,
): Promise<RetryOutcome> {
  const { change, context } = attempt;
  const { tableName: table } = change;
  const row = { ...local, version };
  const held = await heldBackColumns(change, row);
  const sendable = await dropLostReferences(table, withoutColumns(row, held), context);
  const body = buildPushBody(change, sendable, 'PATCH');
  const heldBack = [...new Set([...held, ...heldBackTravel(change, row)])];
  return sendAgain(attempt, body, row, async (answer) => {
    const next = assignedVersionOf(answer, version) ?? version;
    const delivered = await oweColumns(change, row, heldBack);
    await removeQueueRow(attempt, {
      delivered: { ...change, operation: deliveredOperation(change) },
      ...rebaseFor(table, { ...base, ...delivered, version: next }, next),
    });
    await onDelivered();
  });
}
