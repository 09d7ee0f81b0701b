// Whether a session has data, asked in four ways: is there a finished entry, anything at all, anything that counts,
// and, for a list of sessions, both together with the note.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { holdsNoteSqlTest } from '../../shared/observations/observationNotes';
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
const OF_SESSION = 'SELECT o.id FROM msemr_observation o WHERE o.kvt_encounterservice_id = json_each.key';
const HAS_COMPLETED = `EXISTS (${COMPONENTS} AND ${hasComponentStatusSql('c', ['Completed'])})`;
const HAS_STARTED = `EXISTS (${COMPONENTS} AND COALESCE(NOT ${hasComponentStatusSql('c', ['Incomplete'])}, 1))`;
const HAS_VALUE = `(o.msemr_valuetypequantityvalue IS NOT NULL OR ${HAS_STARTED})`;
const HAS_TEXT = `(COALESCE(o.msemr_comment, '') <> '' OR ${holdsNoteSqlTest('o.kvtemr_valuetext')})`;
const HAS_DATA = `EXISTS (${COMPONENTS}
  AND (COALESCE(c.statuscode, '') = '' OR ${hasComponentStatusSql('c', ['Completed', 'InProgress', 'Active'])}))`;

/** Over the notes `o` of a session. Older devices may have written several: the longest counts. */
export const COUNTING_NOTE_FIRST_SQL = 'length(trim(o.kvtemr_valuetext)) DESC, o.id DESC';

/** For an object that says of each session whether its data are to be checked. */
const RECORDED_SQL = `SELECT json_each.key AS sessionId,
    json_each.value AND EXISTS (${OF_SESSION} AND ${HAS_COMPLETED}) AS hasCompleted,
    json_each.value AND EXISTS (${OF_SESSION}
      AND (o.msemr_valuetypequantityvalue = 0 OR EXISTS (${COMPONENTS}))) AS hasAny,
    note.kvtemr_valuetext AS text, note.kvt_valuejson AS json
  FROM json_each(?)
  LEFT JOIN msemr_observation note ON note.id = (${OF_SESSION}
    AND o.kvtemr_valuetext IS NOT NULL AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.SessionNarrative}'
    ORDER BY ${COUNTING_NOTE_FIRST_SQL} LIMIT 1)
  WHERE EXISTS (${OF_SESSION})`;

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
  hasObservation(sessionId, `(${HAS_VALUE} OR ${HAS_TEXT})`);

/** The ids of the statements that nothing happened; none for a session that holds anything else. */
export async function readLoneZeros(sessionId: string): Promise<string[]> {
  const recorded = await databaseService.executeSql<{ id: string; isZero: unknown }>(
    `SELECT o.id, o.msemr_valuetypequantityvalue = 0 AND NOT EXISTS (${COMPONENTS}) AND NOT ${HAS_TEXT} AS isZero
     FROM msemr_observation o WHERE o.kvt_encounterservice_id = ? AND (${HAS_VALUE} OR ${HAS_TEXT})`,
    [sessionId],
  );
  return recorded.every(({ isZero }) => isZero) ? recorded.map(({ id }) => id) : [];
}

/** Every session gets an entry. The two flags are read for the sessions to check, else for all. */
export async function getObservationDataForEncounters(
  sessionIds: readonly string[],
  idsToCheck: readonly string[] = sessionIds,
): Promise<Map<string, SessionObservationData>> {
  const found = new Map(sessionIds.map((id): [string, SessionObservationData] => [id, { ...NO_DATA }]));
  if (sessionIds.length === 0) return found;
  const toCheck = new Set(idsToCheck);
  const asked = Object.fromEntries(sessionIds.map((id) => [id, toCheck.has(id)]));
  const rows = await databaseService.executeSql<{
    sessionId: string;
    hasCompleted: number;
    hasAny: number;
    text: string | null;
    json: string | null;
  }>(RECORDED_SQL, [JSON.stringify(asked)]);
  for (const { sessionId, hasCompleted, hasAny, text, json } of rows) {
    found.set(sessionId, {
      hasCompletedComponent: hasCompleted === 1,
      hasAnyData: hasAny === 1,
      narrativeLength: text?.replace(/\s/g, '').length ?? 0,
      narrativeText: text,
      narrativeJson: json,
    });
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
