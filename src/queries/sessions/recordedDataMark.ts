// Tells by one short text whether the recorded data of a session are still those that somebody has looked at.
import { databaseService } from '../../database/databaseService';
import { columnsWhere } from '../../database/tables/schema/TABLES';
import { sha256Hex } from '../../shared/text/sha256';
import { isActiveOrNewSql } from '../clinicalSql';
import { notExcludedSql } from '../observations/exclusionStatus';

const VALUES = columnsWhere(({ holds }) => holds === 'trialValue');

const valuesSql = (table: string, alias: string): string =>
  [...(VALUES[table] ?? [])].map((column) => `${alias}.${column}`).join(', ');

const DATA_POINT_VALUES = valuesSql('msemr_observation', 'o');

const RECORDED_SQL = `WITH points AS (
    SELECT * FROM msemr_observation o WHERE kvt_encounterservice_id = ? AND kvt_target_id IS NOT NULL
      AND ${notExcludedSql('o')} AND ${isActiveOrNewSql('o')}),
  recorded AS (
    SELECT json_array('point', o.kvt_target_id, ${DATA_POINT_VALUES}) AS entry
      FROM points o WHERE COALESCE(${DATA_POINT_VALUES}) IS NOT NULL
    UNION ALL SELECT json_array('entry', o.kvt_target_id, c.msemr_obscomponentcode_id,
        ${valuesSql('msemr_observationcomponent', 'c')})
      FROM points o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
    UNION ALL SELECT json_array('answer', a.kvt_goaltarget_id, ${valuesSql('kvt_goaltargetobservation', 'a')})
      FROM points o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
      JOIN kvt_goaltargetobservation a ON a.kvt_observationcomponent_id = c.id)
  SELECT lower(json_group_array(entry)) AS entries FROM (SELECT entry FROM recorded ORDER BY lower(entry))`;

/** Another one as soon as anything that was counted, timed or answered in the session is another one, or no longer counts. */
export async function readRecordedDataMark(sessionId: string): Promise<string> {
  const [data] = await databaseService.executeSql<{ entries: string }>(RECORDED_SQL, [sessionId]);
  return sha256Hex(data?.entries ?? '');
}
