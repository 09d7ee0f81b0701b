// Who may record data on a target: the members of the target's own care team.

import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateIdFromValue } from '../../ground/ids/ids';
import { mergeEditedIds } from '../../shared/edits/mergeEdit';
import {
  CARE_TEAM_PARTICIPANT_ACTIVE_SQL,
  isPlanIntentSql,
  PARTICIPANT_PRACTITIONER_SQL,
  PARTICIPANT_ROLE_JOIN_SQL,
} from '../clinicalSql';
import { addCareTeamParticipant } from '../learners/careTeams';
import { boundsFromToday } from '../learners/learners';
import {
  changeAndSend,
  deleteRow,
  insertMissingRow,
  type QueuedWriter,
  sqlNow,
  updateRow,
} from '../queuedWrites';
import { TargetGoneError } from './requireTarget';

export interface ProviderOption {
  id: string;
  fullName: string;
  firstName: string | null;
  lastName: string | null;
}

/** The care team of the target's episode, without those who have left it, and whoever is on the target's own already. */
export function fetchEpisodeOfCareProvidersForTarget(targetId: string): Promise<ProviderOption[]> {
  return databaseService.executeSql<ProviderOption>(
    `WITH team AS (
       SELECT ct.id, 0 AS isOwn FROM msemr_careplangoal cpg
       JOIN msemr_careplan cp ON cp.id = cpg.msemr_careplan_id AND ${isPlanIntentSql('cp')}
       JOIN msemr_careteam ct ON ct.msemr_episodeofcare_id = cp.msemr_EpisodeOfCare_id
       WHERE cpg.kvtemr_goal_id = ?
       UNION SELECT kvt_careteam_id, 1 FROM msemr_goal WHERE id = ?)
     SELECT DISTINCT person.id, person.fullname AS fullName, person.firstname AS firstName, person.lastname AS lastName
     FROM team JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = team.id
     ${PARTICIPANT_ROLE_JOIN_SQL}
     JOIN contact person ON person.id = ${PARTICIPANT_PRACTITIONER_SQL}
     WHERE trim(COALESCE(person.fullname, '')) <> '' AND (team.isOwn OR ${CARE_TEAM_PARTICIPANT_ACTIVE_SQL})
     ORDER BY person.fullname, person.id`,
    [targetId, targetId, ...boundsFromToday()],
  );
}

/** The members of the target's own care team, each once, by name; one whose contact isn't here has an empty name. */
export function listTargetProviders(targetId: string): Promise<{ id: string; name: string }[]> {
  return databaseService.executeSql(
    `SELECT ${PARTICIPANT_PRACTITIONER_SQL} AS id, COALESCE(person.fullname, '') AS name
     FROM msemr_goal g JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = g.kvt_careteam_id
     ${PARTICIPANT_ROLE_JOIN_SQL}
     LEFT JOIN contact person ON person.id = ${PARTICIPANT_PRACTITIONER_SQL}
     WHERE g.id = ? AND ${PARTICIPANT_PRACTITIONER_SQL} <> ''
     GROUP BY lower(${PARTICIPANT_PRACTITIONER_SQL}) ORDER BY name, ctp.id`,
    [targetId],
  );
}

/** Each once, in the order in which they joined. */
export async function listTargetProviderIds(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<string[]> {
  const members = await listMembers(db, targetId);
  return [...new Set(members.map(({ providerId }) => providerId))];
}

/**
 * Creates the care team of a target that has none. With `shownIds`, the members that the user chose from, only the
 * user's own changes are written: whoever joined or left the team since stays so.
 * For callers outside this program, and for tests.
 */
export function updateTargetAssignedProviders(
  targetId: string,
  providerIds: readonly string[],
  shownIds?: readonly string[],
): Promise<void> {
  return changeAndSend((tx) => writeAssignedProviders(tx, targetId, providerIds, shownIds));
}

/** As `updateTargetAssignedProviders`, as part of the caller's transaction. */
export async function writeAssignedProviders(
  tx: QueuedWriter,
  targetId: string,
  providerIds: readonly string[],
  shownIds?: readonly string[],
): Promise<void> {
  const now = sqlNow();
  const careTeamId = await findOrCreateCareTeam(tx, targetId, now);
  const members = await listMembers(tx, targetId);
  const storedIds = members.map(({ providerId }) => providerId);
  const wantedIds = shownIds ? mergeEditedIds(shownIds, providerIds, storedIds) : providerIds;
  const missing = new Map(wantedIds.map((id) => [id.toLowerCase(), id]));
  // A member named twice keeps one row.
  const surplus = members.filter(({ providerId }) => !missing.delete(providerId.toLowerCase()));
  for (const providerId of missing.values()) await addCareTeamParticipant(tx, careTeamId, providerId, now);
  for (const { participantId } of surplus) await deleteRow(tx, 'msemr_careteamparticipant', participantId);
}

async function findOrCreateCareTeam(tx: QueuedWriter, targetId: string, now: string): Promise<string> {
  const [target] = await tx.executeSql<{ careTeamId: string | null }>(
    'SELECT kvt_careteam_id AS careTeamId FROM msemr_goal WHERE id = ?',
    [targetId],
  );
  if (!target) throw new TargetGoneError();
  if (target.careTeamId) return target.careTeamId;
  // Two devices create the same one.
  const careTeamId = generateIdFromValue(`${targetId}:care-team`.toLowerCase());
  await insertMissingRow(tx, 'msemr_careteam', careTeamId, {}, now);
  await updateRow(tx, 'msemr_goal', targetId, { kvt_careteam_id: careTeamId }, now);
  return careTeamId;
}

/** Without those who are named by a role that this device lacks: nobody here can tell who they are, or take them off. */
const listMembers = (db: SqlRunner, targetId: string) =>
  db.executeSql<{ participantId: string; providerId: string }>(
    `SELECT ctp.id AS participantId, ${PARTICIPANT_PRACTITIONER_SQL} AS providerId
     FROM msemr_goal g JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = g.kvt_careteam_id
     ${PARTICIPANT_ROLE_JOIN_SQL} WHERE g.id = ? AND ${PARTICIPANT_PRACTITIONER_SQL} <> ''
     ORDER BY ctp.CreatedAt, ctp.id`,
    [targetId],
  );
