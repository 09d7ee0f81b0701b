// Whether a session has data, asked in four ways: is there a finished entry, anything at all, anything that counts,
// and, for a list of sessions, both together with the note.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { hasComponentStatusSql } from '../observations/taskAnalysisTrials';

export interface SessionObservationData {
  hasCompletedComponent: boolean;
  /** An entry, or the statement that nothing happened. */
  hasAnyData: boolean;
  /** Characters of the session note without white space. */
  narrativeLength: number;
  narrativeText: string | null;
  narrativeJson: string | null;
}

const log = logger.child('sessionDataState');

const COMPONENTS = 'SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id';
const HAS_COMPLETED = `EXISTS (${COMPONENTS} AND ${hasComponentStatusSql('c', ['Completed'])})`;
const HAS_STARTED = `EXISTS (${COMPONENTS} AND COALESCE(NOT ${hasComponentStatusSql('c', ['Incomplete'])}, 1))`;
const HAS_VALUE = `(o.msemr_valuetypequantityvalue IS NOT NULL OR ${HAS_STARTED})`;
const HAS_DATA = `EXISTS (${COMPONENTS}
  AND (COALESCE(c.statuscode, '') = '' OR ${hasComponentStatusSql('c', ['Completed', 'InProgress', 'Active'])}))`;

/** Null when the read fails: what that means for the session is up to the caller. */
export async function assignmentHas1OrMoreObservations(sessionId: string): Promise<boolean | null> {
  try {
    return await hasObservation(sessionId, HAS_COMPLETED);
  } catch (error) {
    log.warn('assignmentHas1OrMoreObservations failed', error);
    return null;
  }
}

/** False also when the read fails. */
export async function encounterServiceHasObservations(sessionId: string): Promise<boolean> {
  try {
    return await hasObservation(sessionId, HAS_VALUE);
  } catch (error) {
    log.warn('encounterServiceHasObservations failed', error);
    return false;
  }
}

export function encounterServiceHasData(sessionId: string): Promise<boolean> {
  const isCounted = `o.msemr_valuetypequantityvalue IS NOT NULL AND NOT EXISTS (${COMPONENTS})`;
  return hasObservation(sessionId, `((${isCounted}) OR ${HAS_DATA})`);
}

/** Data of any kind, a comment or a note: what tells that the session has taken place. */
export const isSessionRecorded = (sessionId: string): Promise<boolean> =>
  hasObservation(
    sessionId,
    `(${HAS_VALUE} OR COALESCE(o.msemr_comment, '') || COALESCE(o.kvtemr_valuetext, '') <> '')`,
  );

/** Every session gets an entry. The two flags are read for the sessions to check, else for all. */
export async function getObservationDataForEncounters(
  sessionIds: readonly string[],
  idsToCheck: readonly string[] = sessionIds,
): Promise<Map<string, SessionObservationData>> {
  const found = new Map(sessionIds.map((id): [string, SessionObservationData] => [id, { ...NO_DATA }]));
  if (sessionIds.length === 0) return found;
  const [flags, narratives] = await Promise.all([
    databaseService.executeSql<{ sessionId: string; hasCompleted: number; hasAny: number }>(
      `SELECT o.kvt_encounterservice_id AS sessionId, MAX(${HAS_COMPLETED}) AS hasCompleted,
         MAX(COALESCE(o.msemr_valuetypequantityvalue = 0, 0) OR EXISTS (${COMPONENTS})) AS hasAny
       FROM msemr_observation o WHERE o.kvt_encounterservice_id ${IN_ID_LIST}
       GROUP BY o.kvt_encounterservice_id`,
      [idList(idsToCheck)],
    ),
    databaseService.executeSql<{ sessionId: string; text: string; json: string | null }>(
      // The last of these for a session is the one that counts.
      `SELECT o.kvt_encounterservice_id AS sessionId, o.kvtemr_valuetext AS text, o.kvt_valuejson AS json
       FROM msemr_observation o
       WHERE o.kvt_encounterservice_id ${IN_ID_LIST} AND o.kvtemr_valuetext IS NOT NULL
         AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.SessionNarrative}'
       ORDER BY length(trim(o.kvtemr_valuetext)), o.id`,
      [idList(sessionIds)],
    ),
  ]);
  for (const { sessionId, hasCompleted, hasAny } of flags) {
    const data = found.get(sessionId);
    if (data) Object.assign(data, { hasCompletedComponent: hasCompleted === 1, hasAnyData: hasAny === 1 });
  }
  for (const { sessionId, text, json } of narratives) {
    const narrativeLength = text.replace(/\s/g, '').length;
    const data = found.get(sessionId);
    if (data) Object.assign(data, { narrativeLength, narrativeText: text, narrativeJson: json });
  }
  return found;
}

const NO_DATA: SessionObservationData = {
  hasCompletedComponent: false,
  hasAnyData: false,
  narrativeLength: 0,
  narrativeText: null,
  narrativeJson: null,
};

async function hasObservation(sessionId: string, condition: string): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM msemr_observation o WHERE o.kvt_encounterservice_id = ? AND ${condition} LIMIT 1`,
    [sessionId],
  );
  return rows.length > 0;
}
