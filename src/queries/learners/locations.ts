// The places where sessions take place: the organisation's own and those of one learner.
import { LOCATION_TYPE_CODES } from '../../config/optionSets';
import { hasColumns } from '../../database/base/schemaProbes';
import { databaseService } from '../../database/databaseService';
import { sqlCaseMap } from '../../shared/text/sqlText';
import { isActiveOrNewSql } from '../clinicalSql';

export interface SessionLocation {
  id: string;
  name: string | null;
  addressLine1: string | null;
  /** Absent where this device doesn't have the column yet. */
  addressLine2?: string | null;
  city: string | null;
  state: string | null;
  postalCode: string | null;
}

/** What a location is called: its description, else its type. */
export const locationDescriptionSql = (alias: string): string =>
  `COALESCE(NULLIF(${alias}.msemr_description, ''), ${sqlCaseMap(`${alias}.kvt_locationtype`, LOCATION_TYPE_CODES)})`;

/**
 * The shared locations and the learner's, named ones first. One that the organisation has deactivated is only left to the
 * session that has it. Rejects when they can't be read: to the form of a session, an empty list says that its place is gone.
 */
export async function getLocationsByLearner(
  learnerId: string,
  keptId: string | null = null,
): Promise<SessionLocation[]> {
  const connection = await databaseService.getDatabase();
  const hasSecondLine = await hasColumns(connection, 'msemr_location', ['msemr_addressline2']);
  return databaseService.executeSql<SessionLocation>(
    `SELECT l.id, ${locationDescriptionSql('l')} AS name, l.msemr_addressline1 AS addressLine1,
       ${hasSecondLine ? 'l.msemr_addressline2 AS addressLine2,' : ''}
       l.msemr_addresscity AS city, l.msemr_addressstate AS state, l.msemr_addresspostalcode AS postalCode
     FROM msemr_location l
     WHERE (COALESCE(l.kvt_patient_id, '') = '' OR l.kvt_patient_id = ?) AND (${isActiveOrNewSql('l')} OR l.id = ?)
     ORDER BY COALESCE(l.msemr_description, '') = '', COALESCE(l.kvt_patient_id, '') <> '',
       name COLLATE NOCASE, l.id`,
    [learnerId, keptId],
  );
}

export async function locationExists(id: string): Promise<boolean> {
  const rows = await databaseService.executeSql('SELECT 1 FROM msemr_location WHERE id = ?', [id]);
  return rows.length > 0;
}
