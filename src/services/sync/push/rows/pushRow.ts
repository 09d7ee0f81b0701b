// Pushes one row of the queue under its hold, so that no other push has the same record on the wire.

import type { PendingChange } from '../../../../database/base/types';
import { logger } from '../../../../ground/logger/logger';
import { acquirePushHold, type PushHold, releasePushHold } from '../order/pushHolds';
import { assignWave } from '../order/waveSeats';
import type { PushContext, RowPush } from '../PushContext';
import type { WaveSeat } from '../platform/brevanPushBatches';
import { type RowPushResult, STAYS_QUEUED } from '../pushTypes';
import { pushClaimedRow } from './pushClaimedRow';

const log = logger.child('Sync');

export async function pushRow(
  change: PendingChange,
  context: PushContext,
  seat: WaveSeat | null = null,
): Promise<RowPushResult> {
  const hold = holdRow(change, context);
  return hold ? pushHeldRow({ context, change, hold }, seat) : STAYS_QUEUED;
}

/** Null while another push has the row on the wire. */
export function holdRow({ tableName, recordId }: PendingChange, context: PushContext): PushHold | null {
  const hold = acquirePushHold(tableName, recordId, {
    since: context.startedAt,
    generation: context.generation,
    onTakeover: (ageMs) =>
      log.note(
        `[sync] taking over a queue row an earlier push has held for ${Math.round(ageMs / 1000)}s without settling`,
      ),
  });
  if (!hold) {
    log.note('[sync] leaving a queue row to the push that has it on the wire', { table: tableName });
  }
  return hold;
}

/** Releases the hold at the end. */
export async function pushHeldRow(push: RowPush, seat?: WaveSeat | null): Promise<RowPushResult> {
  if (seat) assignWave(push.hold, seat);
  try {
    return await pushClaimedRow(push);
  } finally {
    releasePushHold(push.hold);
  }
}
