// Sends the rows of one request, or of one step of a push that takes no more than a request.

import type { PendingChange } from '../../../../database/base/types';
import type { PushContext } from '../PushContext';
import type { PushWave } from '../platform/brevanPushBatches';
import { LEFT_QUEUED, type RowOutcome } from '../pushTypes';
import type { SettleTurns } from './SettleTurns';
import { TablePush } from './TablePush';

export interface PartPush {
  /** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
  areInWave: Promise<boolean>;
  /** One for each row, in order. */
  outcomes: Promise<RowOutcome[]>;
}

/** Without a wave the rows don't wait for others. */
export function pushPart(
  rows: readonly PendingChange[],
  context: PushContext,
  wave: PushWave | null,
  settleTurns?: SettleTurns,
): PartPush {
  const rowsByTable = new Map<string, PendingChange[]>();
  for (const change of rows) {
    const others = rowsByTable.get(change.tableName);
    if (others) others.push(change);
    else rowsByTable.set(change.tableName, [change]);
  }
  const pushes = [...rowsByTable].map(
    ([table, changes]) => new TablePush({ table, changes, context, wave, settleTurns }),
  );
  return {
    areInWave: Promise.all(pushes.map(({ areInWave }) => areInWave)).then((all) => !all.includes(false)),
    outcomes: Promise.all(pushes.map(({ outcomes }) => outcomes)).then((all) => {
      const byId = new Map(all.flatMap((outcomes) => [...outcomes]));
      return rows.map(({ id }) => byId.get(id) ?? LEFT_QUEUED);
    }),
  };
}
