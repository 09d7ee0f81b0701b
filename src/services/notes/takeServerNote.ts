// Takes over the note of a session as the server holds it now, without waiting for a sync: what a submit keeps as signed is
// the copy on this device.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { tellOfWritesApart } from '../sync/onSyncLanded';
import { getColumnMap, getColumnTypes } from '../sync/pull/writes/columnMaps';
import { writeServerCopy } from '../sync/push/refusals/serverCopies';
import { readServerCopy } from '../sync/push/rows/serverRows';

const TABLE = 'msemr_observation';

const log = logger.child('sessionNoteExportService');

/** A change of the note that waits here stays. Never rejects. */
export async function takeServerNote(sessionId: string): Promise<void> {
  const guard = guardCurrentConnectionGeneration();
  try {
    const notes = await databaseService.executeSql<{ id: string }>(
      `SELECT id FROM ${TABLE} WHERE kvt_encounterservice_id = ? AND lower(msemr_code_id) = ?`,
      [sessionId, OBSERVATION_CODE_IDS.SessionNarrative],
    );
    const columns = await getColumnMap(TABLE);
    for (const { id } of notes) {
      const row = await readServerCopy(TABLE, id);
      if (!row) continue;
      await databaseService.transaction(async (tx) => {
        guard();
        await writeServerCopy(tx, TABLE, id, row, columns, getColumnTypes(TABLE));
      });
    }
    tellOfWritesApart();
  } catch (error) {
    log.note('could not take over the server’s session note', error);
  }
}
