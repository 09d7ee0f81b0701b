// Repairs of stored observations: exclusion trails that a merge has doubled, and manual entries whose day was stored
// as midnight UTC. Observations of submitted sessions are final and stay as they are.
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { logger } from '../../ground/logger/logger';
import {
  dedupeExclusionAuditLines,
  EXCLUSION_AUDIT_MARKERS,
} from '../../shared/observations/observationNotes';
import { sqlCaseMap, sqlQuote } from '../../shared/text/sqlText';
import { hasColumns, selectRows } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { enqueueRepairedObservationUpdate } from '../queue/enqueueRepairedObservationUpdate';

const EXCLUSION_TRAIL_REPAIR_TAG = 'pcm23';

const log = logger.child('ObservationRepairs');

/** The session under the alias is submitted, whichever way its status is stored. */
export const isSubmittedSessionSql = (alias: string): string =>
  `lower(${sqlCaseMap(`${alias}.statuscode`, SESSION_STATUS_CODES)}) = 'submitted'`;

/** Gives a check of single observations. On a schema without sessions none is submitted. */
export async function createSubmittedSessionObservationCheck(
  connection: ResultSetConnection,
): Promise<(observationId: string) => boolean | Promise<boolean>> {
  const knowsSessions =
    (await hasColumns(connection, 'msemr_observation', ['kvt_encounterservice_id'])) &&
    (await hasColumns(connection, 'kvt_encounterassignment', ['id', 'statuscode']));
  if (!knowsSessions) return () => false;
  return async (observationId) => {
    const submitted = await selectRows(
      connection,
      `SELECT 1 FROM msemr_observation o JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
       WHERE o.id = ? AND ${isSubmittedSessionSql('ea')}`,
      [observationId],
    );
    return submitted.length > 0;
  };
}

/** Gives the number of observations repaired. One that can't be repaired holds nothing else back. */
export async function repairDuplicatedExclusionTrails(connection: ResultSetConnection): Promise<number> {
  const needed = ['id', 'kvtemr_valuetext', 'kvt_target_id'];
  if (!(await hasColumns(connection, 'msemr_observation', needed))) return 0;
  const holdsMarker = EXCLUSION_AUDIT_MARKERS.map(
    (marker) => `instr(kvtemr_valuetext, ${sqlQuote(marker)}) > 0`,
  );
  const candidates = await selectRows<{ id: string; text: string }>(
    connection,
    `SELECT id, kvtemr_valuetext AS text FROM msemr_observation
     WHERE kvt_target_id IS NOT NULL AND (${holdsMarker.join(' OR ')})`,
  );
  const isSubmitted = await createSubmittedSessionObservationCheck(connection);
  let repaired = 0;
  for (const { id, text } of candidates) {
    try {
      const deduplicated = dedupeExclusionAuditLines(text);
      if (deduplicated === text || (await isSubmitted(id))) continue;
      // Queued first: should the run end between the two, the next one finds the trail still doubled.
      await enqueueRepairedObservationUpdate(connection, id, EXCLUSION_TRAIL_REPAIR_TAG, { readText: text });
      await connection.executeSql(
        'UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ? AND kvtemr_valuetext = ?',
        [deduplicated, id, text],
      );
      repaired += 1;
    } catch (error) {
      log.warn(`exclusion trail repair failed for observation ${id}:`, error);
    }
  }
  return repaired;
}

/**
 * The UPDATE that moves manual entries stored at midnight UTC to the start of their day in local time; of the ids
 * given as parameters when there is a count, else of all.
 */
export function manualObservationDateRepairSql(count: number): string {
  const stored = 'msemr_effectivetypedatetime';
  const day = `substr(${stored}, 1, 10)`;
  const midnight = `datetime(${day}, 'utc')`;
  // Where clocks go forward at midnight that day begins an hour later.
  const start = `CASE WHEN datetime(${midnight}, 'localtime') = datetime(${day}) THEN ${midnight}
    ELSE datetime(${day}, '+1 hour', 'utc') END`;
  const named = count > 0 ? `AND id IN (${Array.from({ length: count }, () => '?').join(', ')})` : '';
  return `UPDATE msemr_observation SET ${stored} = COALESCE(${start}, ${stored})
    WHERE COALESCE(kvt_encounterservice_id, '') = ''
      AND ${stored} GLOB '[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]*'
      AND trim(substr(${stored}, 11), ' T:.0Z') = '' ${named}`;
}
