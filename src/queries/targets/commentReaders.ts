// Who has read a comment: the marks in its text, and before them the receipts that only this device has.

import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { COMMENT_DEVICE_RECEIPTS_TABLE, receiptNoteText } from '../../database/queue/commentDeviceReceipts';
import { idsEqual } from '../../shared/ids/idsEqual';
import {
  parseSeenByMarkers,
  readerKey,
  type SeenByMarkers,
} from '../../shared/observations/observationNotes';

export interface DeviceReceipt {
  observationId: string;
  encounterServiceId: string | null;
  noteText: string;
}

/** The user's marks that only this device knows, by observation. */
export async function readDeviceReceipts(userId: string): Promise<Map<string, DeviceReceipt>> {
  const [table] = await databaseService.executeSql(
    "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?",
    [COMMENT_DEVICE_RECEIPTS_TABLE],
  );
  if (!table) return new Map();
  const receipts = await databaseService.executeSql<DeviceReceipt>(
    `SELECT observationId, encounterServiceId, noteText FROM ${COMMENT_DEVICE_RECEIPTS_TABLE}
     WHERE userId ${IN_ID_LIST}`,
    [idInAnyCase(userId)],
  );
  return new Map(receipts.map((receipt) => [receipt.observationId, receipt]));
}

/** A receipt counts while the note reads as it did then, and goes before the mark in the text. */
export function readersOf(
  observationId: string,
  storedText: string,
  userId: string,
  receipts: ReadonlyMap<string, DeviceReceipt>,
): SeenByMarkers {
  const { seenBy } = parseSeenByMarkers(storedText);
  const receipt = receipts.get(observationId);
  return receipt && receipt.noteText === receiptNoteText(storedText)
    ? seenBy.set(readerKey(seenBy, userId), receipt.encounterServiceId)
    : seenBy;
}

/** Another user wrote the note and this one has not read it. */
export function isUnseenBy(
  { performerId, seenBy }: { performerId: string | null; seenBy: SeenByMarkers },
  userId: string,
): boolean {
  return !idsEqual(performerId, userId) && !seenBy.has(readerKey(seenBy, userId));
}
