// Who belongs to the care team of an episode of care or of a target, and in which role.

import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { combineGuidsStrict } from '../../ground/ids/ids';
import {
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  PARTICIPANT_PRACTITIONER_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
} from '../clinicalSql';
import { insertMissingRow, type QueuedWriter } from '../queuedWrites';
import { boundsFromToday } from './learners';

/** From the roles of a practitioner to the care teams `ct` on which one of them is a BCBA's. */
const BCBA_TEAMS_FROM = `FROM msemr_practitionerrole role
  JOIN msemr_practitionerrolecode role_code ON role_code.msemr_practitionerrole_id = role.id
  JOIN msemr_codeableconcept code ON code.id = role_code.msemr_code_id AND upper(code.msemr_code) = 'BCBA'
  JOIN msemr_careteamparticipant ctp ON ctp.kvtemr_memberpractitionerrole_id = role.id
  JOIN msemr_careteam ct ON ct.id = ctp.msemr_careteam_id
  WHERE lower(role.msemr_practitioner_id) = lower(?)`;

/** On any care team when no episode is given. */
export async function isPractitionerBCBAOrThrow(
  practitionerId: string,
  episodeOfCareId?: string | null,
): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 ${BCBA_TEAMS_FROM} ${episodeOfCareId ? 'AND ct.msemr_episodeofcare_id = ?' : ''} LIMIT 1`,
    episodeOfCareId ? [practitionerId, episodeOfCareId] : [practitionerId],
  );
  return rows.length > 0;
}

/** Those of the episodes on whose care team the practitioner is a BCBA. */
export async function practitionerBCBAEpisodesOrThrow(
  practitionerId: string,
  episodeOfCareIds: readonly string[],
): Promise<Set<string>> {
  if (episodeOfCareIds.length === 0) return new Set();
  const rows = await databaseService.executeSql<{ id: string }>(
    `SELECT DISTINCT lower(ct.msemr_episodeofcare_id) AS id ${BCBA_TEAMS_FROM}
       AND lower(ct.msemr_episodeofcare_id) ${IN_ID_LIST}`,
    [practitionerId, idList(episodeOfCareIds.map((id) => id.toLowerCase()))],
  );
  const found = new Set(rows.map(({ id }) => id));
  return new Set(episodeOfCareIds.filter((id) => found.has(id.toLowerCase())));
}

export function listCareTeamPractitionerIdsForEpisode(episodeOfCareId: string): Promise<string[]> {
  return listPractitionerIds('ct.msemr_episodeofcare_id = ?', episodeOfCareId);
}

/** Those of the plan's episode; none when the plan has no episode. */
export function listCareTeamPractitionerIdsForCarePlan(carePlanId: string): Promise<string[]> {
  return listPractitionerIds(
    'ct.msemr_episodeofcare_id = (SELECT cp.msemr_EpisodeOfCare_id FROM msemr_careplan cp WHERE cp.id = ?)',
    carePlanId,
  );
}

/** Null when none of the targets is assigned to the practitioner: callers differ in what follows from that. */
export async function filterTargetsAssignedToPractitioner(
  targetIds: readonly string[],
  practitionerId: string | null | undefined,
): Promise<Set<string> | null> {
  if (targetIds.length === 0 || !practitionerId) return null;
  const rows = await databaseService.executeSql<{ id: string }>(
    `SELECT g.id FROM msemr_goal g WHERE g.id ${IN_ID_LIST} AND EXISTS (
       SELECT 1 FROM msemr_careteamparticipant ctp ${PARTICIPANT_ROLE_JOIN_SQL}
       WHERE ctp.msemr_careteam_id = g.kvt_careteam_id AND lower(${PARTICIPANT_PRACTITIONER_SQL}) = lower(?))`,
    [idList(targetIds), practitionerId],
  );
  return rows.length > 0 ? new Set(rows.map(({ id }) => id)) : null;
}

export async function addCareTeamParticipant(
  db: QueuedWriter,
  careTeamId: string,
  practitionerId: string,
  now: string,
  /** The same on all devices that add the person. */
  id: string = combineGuidsStrict(careTeamId, practitionerId),
): Promise<string> {
  const fields = { msemr_careteam_id: careTeamId, msemr_memberpractioner_id: practitionerId };
  await insertMissingRow(db, 'msemr_careteamparticipant', id, fields, now);
  return id;
}

/** Without those who have left the team. */
async function listPractitionerIds(condition: string, id: string): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: string }>(
    `SELECT DISTINCT ${PARTICIPANT_PRACTITIONER_SQL} AS id
     FROM msemr_careteam ct JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = ct.id
     ${PARTICIPANT_ROLE_JOIN_SQL} WHERE ${condition} AND ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL}`,
    [id, ...boundsFromToday()],
  );
  return rows.flatMap((row) => row.id || []);
}
