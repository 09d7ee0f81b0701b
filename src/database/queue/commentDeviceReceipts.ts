// Read marks of comments whose text can't change any more: they stay on this device. A receipt counts while the
// comment reads as it did when the receipt was written.

import { parseObservationNote } from '../../shared/observations/observationNotes';
import type { StatementRunner } from '../tables/clinicalSchema';

export const COMMENT_DEVICE_RECEIPTS_TABLE = '__bt_comment_device_receipts';

export async function ensureCommentDeviceReceiptsTable(db: StatementRunner): Promise<void> {
  await db.executeSql(
    `CREATE TABLE IF NOT EXISTS ${COMMENT_DEVICE_RECEIPTS_TABLE} (
       observationId TEXT NOT NULL,
       userId TEXT NOT NULL,
       encounterServiceId TEXT,
       noteText TEXT NOT NULL,
       PRIMARY KEY (observationId, userId)
     )`,
    [],
  );
}

/** The comment as people read it, without its annotation lines. */
export function receiptNoteText(storedText: string | null): string {
  return parseObservationNote(storedText).text.trim();
}

/** `seenBy` maps each reader to the session in which they read the comment, or null. */
export async function recordCommentDeviceReceipts(
  db: StatementRunner,
  observationId: string,
  seenBy: ReadonlyMap<string, string | null>,
  storedText: string | null,
): Promise<void> {
  if (seenBy.size === 0) return;
  await ensureCommentDeviceReceiptsTable(db);
  const noteText = receiptNoteText(storedText);
  for (const [userId, encounterServiceId] of seenBy) {
    await db.executeSql(
      `INSERT OR REPLACE INTO ${COMMENT_DEVICE_RECEIPTS_TABLE}
         (observationId, userId, encounterServiceId, noteText) VALUES (?, ?, ?, ?)`,
      [observationId, userId, encounterServiceId, noteText],
    );
  }
}
