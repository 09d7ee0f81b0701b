// Moves a download from before there were several environments into the slot of the active one, and back when that
// turns out wrong. The database beside it is nobody's on record and stays.

import { warnLegacyCopySetAside } from '../../../database/custody/LegacySlots';
import { databaseService } from '../../../database/databaseService';
import {
  blobKeyForEnv,
  INITIAL_BLOB_KEY,
  PLAIN_DB_KEY,
  plainKeyForEnv,
  slotOwnersKey,
} from '../../../database/files/slotKeys';
import { slotStore } from '../../../database/files/slotStore';
import { deleteSlotUnlessHeldForOthers, withSharedSlots } from '../../../database/files/slots';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';

const log = logger.child('InitialSyncService.web');

/**
 * The only link between a migration and its undo. It lives in memory, so after a reload there is
 * nothing left to undo.
 */
let lastLegacyMoves: { from: string; to: string }[] = [];

/** True when something was moved. */
export async function migrateLegacyDbToEnv(environment: string): Promise<boolean> {
  // The claim records the open account as owner, which would be wrong for any other environment.
  // Returning before the reset also leaves the moves of an earlier migration undoable.
  if (environment !== getEnvironmentName()) return false;
  lastLegacyMoves = [];
  try {
    await claimDownload(environment);
  } catch (error) {
    log.warn(`migrateLegacyDbToEnv: claim failed for "${environment}" (continuing):`, error);
  }
  await reportUnclaimedDatabase(environment);
  return lastLegacyMoves.length > 0;
}

async function claimDownload(environment: string): Promise<void> {
  const to = blobKeyForEnv(environment);
  await withSharedSlots(async () => {
    const bytes = await slotStore.readBytes(INITIAL_BLOB_KEY);
    if (!bytes) return;
    if (!(await slotStore.readBytes(to))) {
      // The owner is recorded before the bytes arrive, so they do not lie in the slot without a
      // record if the second write fails.
      await slotStore.write(slotOwnersKey(to), [getAccountKey()]);
      await slotStore.write(to, bytes);
    }
    await slotStore.remove(INITIAL_BLOB_KEY);
    lastLegacyMoves.push({ from: INITIAL_BLOB_KEY, to });
  });
}

async function reportUnclaimedDatabase(environment: string): Promise<void> {
  const bytes = await slotStore.readBytes(PLAIN_DB_KEY);
  // Silent when the environment already has a database of its own.
  if (!bytes || (await slotStore.readBytes(plainKeyForEnv(environment)))) return;
  const count = await databaseService.countStoredSlotOrNoKey(PLAIN_DB_KEY);
  // A count that is not a number becomes null, meaning unknown. Unknown is reported just like 3
  // unsent rows; only a proven 0 is passed over.
  const unsyncedRows = typeof count === 'number' ? count : null;
  if (unsyncedRows !== 0) warnLegacyCopySetAside(unsyncedRows, bytes.length);
}

/** True when every move of the last migration was put back. */
export async function undoLegacyDbMove(): Promise<boolean> {
  // The list is emptied first, so a second call repeats nothing. With no moves to undo the result
  // is true.
  const moves = lastLegacyMoves.toReversed();
  lastLegacyMoves = [];
  let isUndone = true;
  for (const { from, to } of moves) {
    try {
      const bytes = await slotStore.readBytes(to);
      // The old slot is not overwritten if something lies there again, and with no bytes there is
      // nothing to put back. Either way the remaining moves are still tried.
      if (!bytes || (await slotStore.readBytes(from))) {
        isUndone = false;
        continue;
      }
      await slotStore.write(from, bytes);
      // Deleted only after the bytes are back in the old slot. If the deletion is refused, both
      // slots hold them and the result is false.
      if ((await deleteSlotUnlessHeldForOthers(to, [getAccountKey()])) !== 'deleted') isUndone = false;
    } catch (error) {
      log.warn('undoLegacyDbMove: could not put a legacy slot back:', error);
      isUndone = false;
    }
  }
  return isUndone;
}
