import type { SqlRow } from '../../../database/base/types';
import { oweActivePrompt, withoutNewActivePrompt } from '../push/rows/activePrompt';
import { assignedVersionOf } from '../push/rows/assignedVersionOf';
import { buildPushBody } from '../push/rows/buildPushBody';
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
  const { tableName: table, recordId } = change;
  const row = { ...local, version };
  const sent = await withoutNewActivePrompt(table, row);
  const body = await buildPushBody(change, sent, 'PATCH', context);
  return sendAgain(attempt, body, row, async (answer) => {
    const next = assignedVersionOf(answer, version) ?? version;
    const delivered = sent === row ? row : await oweActivePrompt(recordId, row);
    await removeQueueRow(attempt, {
      delivered: deliveredOperation(change),
      ...rebaseFor(table, { ...base, ...delivered, version: next }, next),
    });
    await onDelivered();
  });
}
