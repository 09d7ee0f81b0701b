// The text of a session's note as the server holds it now: whoever signs a note compares it with what was shown.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { chunkIds, readServerRecords, recordEntries } from '../sync/push/rows/readServerRecords';

const TABLE = 'msemr_observation';
const TEXT = 'kvtemr_valuetext';

const log = logger.child('sessionNoteExportService');

/** To be compared, not shown. Null when it can't be told. */
export async function readServerNoteText(sessionId: string): Promise<string | null> {
  try {
    const notes = await databaseService.executeSql<{ id: string }>(
      `SELECT id FROM ${TABLE} WHERE kvt_encounterservice_id = ? AND lower(msemr_code_id) = ?`,
      [sessionId, OBSERVATION_CODE_IDS.SessionNarrative],
    );
    const batches = chunkIds(notes.map(({ id }) => id));
    const answers = await readServerRecords(TABLE, [TEXT], batches, '[session-note]', true);
    const texts = answers.flatMap((answer) => (answer ? recordEntries(answer) : []));
    if (texts.length === 0 || answers.includes(null)) return null;
    return JSON.stringify(texts.map(([id, row]) => [id.toLowerCase(), row[TEXT]]).sort());
  } catch (error) {
    log.note('could not compare the session note with the server’s', error);
    return null;
  }
}
