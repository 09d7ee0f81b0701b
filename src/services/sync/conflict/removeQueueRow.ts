import { databaseService } from '../../../database/databaseService';
import type { SettleOptions } from '../../../database/queue/settlePendingChange';
import type { RowPush } from '../push/PushContext';

/** A change that was made of the row since the push claimed it stays queued. */
export const removeQueueRow = (
  { change, context }: RowPush,
  settlement: Omit<SettleOptions, 'revision' | 'beforeWrite'> = {},
): Promise<void> =>
  databaseService.removePendingChange(change.id, {
    ...settlement,
    revision: change.revision,
    beforeWrite: context.beforeWrite,
  });
