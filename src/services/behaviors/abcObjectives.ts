// The objective on which the ABC observations of a behaviour are recorded. The first observation creates it, and with it
// a behaviour that was named on the spot.
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID } from '../../config/clinicalIds';
import { ABC_OBSERVATION_OBJECTIVE_NAME } from '../../config/codeSystems';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { ABC_OBJECTIVE_ORDER_SQL, isAbcObjectiveSql } from '../../queries/carePlan/objectives';
import { getEpisodeOfCareIdForPatient } from '../../queries/learners/authorizations';
import {
  listCareTeamPractitionerIdsForCarePlan,
  listCareTeamPractitionerIdsForEpisode,
} from '../../queries/learners/careTeams';
import { changeAndSend, type QueuedWriter, updateRow } from '../../queries/queuedWrites';
import { requireLoggedInUserId } from '../../queries/signedInUser';
import { requireBehavior } from '../../queries/targets/requireTarget';
import { sqlQuote } from '../../shared/text/sqlText';
import { abcObjectiveId, createBehaviorObjective, hasObjectiveNamed } from './behaviorObjectives';
import {
  insertTypedBehaviorPlan,
  type TypedBehaviorPatch,
  updateTypedBehaviorDetails,
} from './behaviorPlans';
import { type AbcObservationInput, saveAbcObservation } from './saveAbcObservation';

/** A behaviour that is named now, or one that exists, with changes of its details. */
export type AbcObservationTarget =
  | {
      /** The id of its care plan to be. */
      readonly newBehavior: string;
      readonly patientId: string;
      readonly name: string;
      readonly description: string | null;
      readonly episodeOfCareId: string | null;
    }
  | { readonly behaviorId: string; readonly patch?: TypedBehaviorPatch | null };

/**
 * Its rows come from the server one by one: while only the objective is here, its derived id tells whose it is, and its
 * name what it measures.
 */
export async function findAbcObjective(
  behaviorId: string,
  db: SqlRunner = databaseService,
  /** Another one than this. */
  exceptId: string | null = null,
): Promise<string | null> {
  const [objective] = await db.executeSql<{ id: string }>(
    `SELECT g.id, ${isAbcObjectiveSql('g')} AS isMeasured FROM msemr_goal g
     WHERE g.id IN (
       SELECT kvtemr_goal_id FROM msemr_careplangoal WHERE msemr_careplan_id = ?
       UNION SELECT ? WHERE NOT EXISTS (SELECT 1 FROM msemr_careplangoal WHERE kvtemr_goal_id = ?))
     AND g.id IS NOT ? AND (${isAbcObjectiveSql('g')} OR lower(trim(g.msemr_name)) = ${sqlQuote(ABC_OBSERVATION_OBJECTIVE_NAME.toLowerCase())}
       AND NOT EXISTS (SELECT 1 FROM kvtemr_goaltarget detail WHERE detail.kvtemr_goalid_id = g.id))
     ORDER BY isMeasured DESC, ${ABC_OBJECTIVE_ORDER_SQL} LIMIT 1`,
    [behaviorId, abcObjectiveId(behaviorId), abcObjectiveId(behaviorId), exceptId],
  );
  return objective?.id ?? null;
}

/**
 * Saving again with the same ids only saves the observation again. Rejects with `TargetGoneError` when the behaviour was
 * removed.
 */
export async function saveAbcObservationWithObjective(
  input: Omit<AbcObservationInput, 'goalId'>,
  target: AbcObservationTarget,
): Promise<{ behaviorId: string; goalId: string }> {
  const { generateIdFn } = input;
  const changedById = requireLoggedInUserId();
  const isNew = 'newBehavior' in target;
  const behaviorId = isNew ? target.newBehavior : target.behaviorId;
  const episodeId = isNew
    ? target.episodeOfCareId || (await getEpisodeOfCareIdForPatient(target.patientId))
    : null;
  const providerIds = isNew
    ? await listProviders(episodeId)
    : await listCareTeamPractitionerIdsForCarePlan(behaviorId);

  return changeAndSend(async (tx) => {
    if (!isNew) await requireBehavior(tx, behaviorId);
    const isAdded = isNew && (await addTypedBehavior(tx, target, episodeId, generateIdFn));
    let goalId = isAdded ? null : await findAbcObjective(behaviorId, tx);
    if (!goalId) {
      // It has another form of measure; a second objective of that name could not be told from it.
      if (!isAdded && (await hasObjectiveNamed(behaviorId, ABC_OBSERVATION_OBJECTIVE_NAME, tx))) {
        throw new Error('ABC objective was not created');
      }
      goalId = await createBehaviorObjective(tx, {
        behaviorId,
        name: ABC_OBSERVATION_OBJECTIVE_NAME,
        fomId: BEHAVIOR_FOM_ABC_OBSERVATION_ID,
        providerIds,
        changedById,
        now: new Date().toISOString(),
        generateIdFn,
      });
    }
    if (!isNew && target.patch) await updateTypedBehaviorDetails(tx, goalId, target.patch);
    await saveAbcObservation({ ...input, goalId }, tx);
    return { behaviorId, goalId };
  });
}

const listProviders = async (episodeOfCareId: string | null): Promise<string[]> =>
  episodeOfCareId ? listCareTeamPractitionerIdsForEpisode(episodeOfCareId) : [];

/** False when the behaviour is there already. */
async function addTypedBehavior(
  tx: QueuedWriter,
  behavior: Extract<AbcObservationTarget, { newBehavior: string }>,
  episodeOfCareId: string | null,
  generateIdFn: () => string,
): Promise<boolean> {
  const { newBehavior: id, patientId, name, description } = behavior;
  const [known] = await tx.executeSql('SELECT 1 FROM msemr_careplan WHERE id = ?', [id]);
  if (known) return false;
  await insertTypedBehaviorPlan(patientId, name, generateIdFn, episodeOfCareId, tx, id);
  if (description) await updateRow(tx, 'msemr_careplan', id, { kvt_topography: description });
  return true;
}
