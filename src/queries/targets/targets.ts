// A learner's targets: made from a library target or from another target, renamed, and removed with everything that was
// recorded on them.
import { DELETED_PROMPT_LEVEL_SEQUENCE, PROMPT_LEVEL_RESPONSE_TYPE_ID } from '../../config/clinicalIds';
import type { SqlRow } from '../../database/base/types';
import { generateId } from '../../ground/ids/ids';
import { idsEqual } from '../../shared/ids/idsEqual';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../shared/targets/promptLevels';
import { isoToSqlDateTime, sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { isPlanIntentSql } from '../clinicalSql';
import { listCareTeamPractitionerIdsForCarePlan } from '../learners/careTeams';
import { changeAndSend, deleteWithParts, insertRow, type QueuedWriter, updateRow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { insertTarget } from './insertTarget';
import { copyPhaseRules } from './phaseRuleCopies';
import { promptLevelId } from './promptingWorkflow';
import { TargetGoneError } from './requireTarget';
import { copiedFields } from './targetDefinitions';
import { hasTargetActiveData } from './targetHistory';
import { writeActivePromptLevel } from './targetPrompts';
import { listTargetProviderIds } from './targetProviders';

export interface TargetFromLibrary {
  /**
   * The caller chooses this id, and the same value links the new row, its details and its phase
   * rules.
   */
  newGoalId: string;
  /** Id of the new link between care plan and target. */
  careplanGoalId: string;
  /** A care plan, a target in one, or a learner. */
  carePlanId: string;
  /**
   * The library definition. Its row gives the trial counts, its detail rows become the target's
   * details, its phase rules are copied, and it also helps to choose among a learner's plans.
   */
  planDefGoalId: string;
  /**
   * Stored as the new target's name. This text and the three below come from the caller, so they
   * can differ from what the definition holds.
   */
  description: string;
  sdInstructions: string | null;
  instructions: string | null;
  requiredMaterial: string | null;
  nowIso: string;
}

/**
 * The care plan isn't part of the request, because cloneTarget reads it from the source's own
 * link.
 */
export interface TargetClone {
  sourceTargetId: string;
  newGoalId: string;
  careplanGoalId: string;
  name: string;
  nowIso: string;
}

/**
 * Finds the care plan, reads the definition with its details, inserts the target and then copies
 * the phase rules, all through one tx. A missing plan or definition throws before anything is
 * inserted.
 */
export async function insertTargetFromLibraryItem(item: TargetFromLibrary): Promise<void> {
  const { newGoalId, planDefGoalId } = item;
  await changeAndSend(async (tx) => {
    const carePlanId = await resolveCarePlanId(tx, item.carePlanId, planDefGoalId);
    if (!carePlanId) {
      throw new Error(
        `insertTargetFromLibraryItem: could not resolve msemr_careplan.id from carePlanId="${item.carePlanId}"`,
      );
    }
    const changedById = requireLoggedInUserId();
    const [definition] = await tx.executeSql<SqlRow>('SELECT * FROM msemr_plandefinitiongoal WHERE id = ?', [
      planDefGoalId,
    ]);
    if (!definition) {
      throw new Error(`insertTargetFromLibraryItem: no msemr_plandefinitiongoal ${planDefGoalId}`);
    }
    // The id settles the order of details that have the same sequence number, so the copy doesn't
    // depend on how the rows happen to be read.
    const details = await tx.executeSql<SqlRow>(
      'SELECT * FROM msemr_plandefinitiongoaltarget WHERE kvtemr_goalid_id = ? ORDER BY kvt_sequence, id',
      [planDefGoalId],
    );
    // The columns are mapped one by one because the two tables name some of them differently:
    // msemr_goalmeasure_id becomes kvtemr_measure_id, kvt_detailcode_id becomes
    // kvtemr_detailcode_id, and msemr_duration becomes kvtemr_dueduration. A column added to the
    // definition's details reaches new targets only when it is listed here.
    await insertTarget(tx, {
      id: newGoalId,
      carePlanId,
      linkId: item.careplanGoalId,
      fields: {
        msemr_name: item.description,
        kvt_discriminativestimulus: item.sdInstructions,
        kvt_instructions: item.instructions,
        kvt_requiredmaterial: item.requiredMaterial,
        kvt_minimumtrials: definition.kvt_minimumtrials,
        kvt_expectedtrials: definition.kvt_expectedtrials,
        kvt_Instantiatescanonical_id: planDefGoalId,
      },
      details: details.map((detail) => ({
        kvtemr_name: detail.kvtemr_name,
        kvtemr_measure_id: detail.msemr_goalmeasure_id,
        kvtemr_detailtype: detail.kvtemr_detailtype,
        kvtemr_detailtext: detail.kvtemr_detailtext,
        kvtemr_detailinteger: detail.kvtemr_detailinteger,
        kvtemr_detailboolean: detail.kvtemr_detailboolean,
        kvtemr_detailcode_id: detail.kvt_detailcode_id,
        kvtemr_duetype: detail.kvtemr_duetype,
        kvtemr_dueduration: detail.msemr_duration,
        kvt_sequence: detail.kvt_sequence,
      })),
      providerIds: await listCareTeamPractitionerIdsForCarePlan(carePlanId),
      changedById,
      now: isoToSqlDateTime(item.nowIso),
    });
    await copyPhaseRules(
      { kind: 'libraryTarget', planDefinitionGoalId: planDefGoalId },
      { kind: 'target', targetId: newGoalId },
      tx,
    );
  });
}

/** A target in the same care plan, with the same configuration, prompts and people, and without data. */
export async function cloneTarget(clone: TargetClone): Promise<void> {
  const { sourceTargetId, newGoalId } = clone;
  const now = isoToSqlDateTime(clone.nowIso);
  const changedById = requireLoggedInUserId();
  await changeAndSend(async (tx) => {
    const [source] = await tx.executeSql<SqlRow>('SELECT * FROM msemr_goal WHERE id = ?', [sourceTargetId]);
    // A target linked to several plans is cloned into the one whose link has the lowest id.
    const [link] = await tx.executeSql<{ carePlanId: string }>(
      'SELECT msemr_careplan_id AS carePlanId FROM msemr_careplangoal WHERE kvtemr_goal_id = ? ORDER BY id LIMIT 1',
      [sourceTargetId],
    );
    if (!source || !link) throw new Error(`cloneTarget: no target ${sourceTargetId} in a care plan`);
    const details = await tx.executeSql<SqlRow>(
      'SELECT * FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ? ORDER BY kvt_sequence, id',
      [sourceTargetId],
    );
    // The overrides must follow the spread to win over the source's values. The achievement status
    // and active prompt are emptied because they describe the source: its active prompt would be a
    // level of another target. A fading target gets its own active level further down.
    await insertTarget(tx, {
      id: newGoalId,
      carePlanId: link.carePlanId,
      linkId: clone.careplanGoalId,
      fields: {
        ...copiedFields(source),
        msemr_name: clone.name,
        kvtemr_achievementstatus_id: null,
        kvt_activeprompt_id: null,
      },
      details: details.map(copiedFields),
      providerIds: await listTargetProviderIds(sourceTargetId, tx),
      changedById,
      now,
    });
    // Has to come before the active level is written, since the returned map tells which copy
    // stands for which source level.
    const levelIds = await copyPromptLevels(tx, sourceTargetId, newGoalId, now);
    // Only a detail with this code makes the target a fading one; without it the clone starts with
    // no active level.
    const isFading = details.some(({ kvtemr_detailcode_id: id }) =>
      idsEqual(id as string | null, PROMPT_FADING_ACROSS_SESSIONS_ID),
    );
    // Prompts fade from a level that is in force: as for a target that wasn't taught yet, the first one of the source.
    const firstLevelId = isFading ? await findFirstPromptLevel(tx, sourceTargetId) : null;
    if (firstLevelId) {
      // The map's keys are in lower case, hence the conversion. The first level is found through
      // the source's changes, not through the level's own target, so it may be one that wasn't
      // copied; its id is then used as it is.
      const levelId = levelIds.get(firstLevelId.toLowerCase()) ?? firstLevelId;
      await writeActivePromptLevel(tx, newGoalId, levelId, changedById);
    }
    await copyPhaseRules(
      { kind: 'target', targetId: sourceTargetId },
      { kind: 'target', targetId: newGoalId },
      tx,
    );
  });
}

/**
 * A false result from updateRow, meaning that no row has this id, becomes a TargetGoneError so
 * that callers can tell a vanished target from other failures.
 */
export function renameTarget(targetId: string, name: string): Promise<void> {
  return changeAndSend(async (tx) => {
    if (!(await updateRow(tx, 'msemr_goal', targetId, { msemr_name: name }))) throw new TargetGoneError();
  });
}

/** For a target that must not have been taught: what was recorded since the caller looked stays. */
export function deleteUntaughtTarget(targetId: string): Promise<void> {
  return changeAndSend(async (tx) => {
    // Asked through the same tx that deletes, not beforehand, so the answer belongs to the state
    // that the deletion works on.
    if (await hasTargetActiveData(targetId, tx)) {
      throw new Error(`The target ${targetId} has data from being taught`);
    }
    await deleteTargetRows(tx, targetId);
  });
}

/**
 * Deletes without looking for recorded data, unlike deleteUntaughtTarget.
 */
export const deleteTarget = (targetId: string): Promise<void> =>
  changeAndSend((tx) => deleteTargetRows(tx, targetId));

/**
 * The team is found through the target's row, so it must be looked up while that row still exists.
 * It goes along only if it has no episode of care and no other target names it: with targets A and
 * B on one team, deleting A keeps the team, and deleting B afterwards removes it.
 */
async function deleteTargetRows(tx: QueuedWriter, targetId: string): Promise<void> {
  // A team that others share, or the learner's own, stays.
  const [team] = await tx.executeSql<{ id: string }>(
    `SELECT ct.id FROM msemr_goal g JOIN msemr_careteam ct ON ct.id = g.kvt_careteam_id
       WHERE g.id = ? AND COALESCE(ct.msemr_episodeofcare_id, '') = ''
         AND NOT EXISTS (SELECT 1 FROM msemr_goal other WHERE other.kvt_careteam_id = ct.id AND other.id <> g.id)`,
    [targetId],
  );
  if (team) await deleteWithParts(tx, 'msemr_careteam', team.id);
  // Last: the server takes the deletes queued before the target's as parts of it.
  await deleteWithParts(tx, 'msemr_goal', targetId);
}

/** By its own id, by a target in it, else the learner's plan: that of the definition's goal when there is one. */
async function resolveCarePlanId(
  tx: QueuedWriter,
  id: string,
  definitionId: string,
): Promise<string | undefined> {
  // The one id is tried in three roles, and the lowest place wins. A plan's id matches at place 0;
  // a target's id finds nothing there and yields its plan at place 1; a learner's id gets to place
  // 2. There, a plan whose definition matches scores 1 and sorts before the rest, then the oldest
  // comes first. COALESCE makes a plan without a definition score 0 like any mismatch, so that age
  // decides between them. The inner SELECTs let each branch have its own ORDER BY and LIMIT.
  const [plan] = await tx.executeSql<{ id: string }>(
    `SELECT * FROM (SELECT id, 0 AS place FROM msemr_careplan WHERE id = ?)
     UNION ALL SELECT * FROM (
       SELECT msemr_careplan_id, 1 FROM msemr_careplangoal WHERE kvtemr_goal_id = ? ORDER BY id LIMIT 1)
     UNION ALL SELECT * FROM (
       SELECT cp.id, 2 FROM msemr_careplan cp WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')}
       ORDER BY COALESCE(cp.kvt_goaldefinition_id = (
         SELECT kvt_careplandefinitionconcept_id FROM msemr_plandefinitiongoal WHERE id = ?), 0) DESC,
         cp.CreatedAt, cp.id LIMIT 1)
     ORDER BY place LIMIT 1`,
    [id, id, id, definitionId],
  );
  return plan?.id;
}

/** The level with which the target's prompting began, of those that it still has. */
async function findFirstPromptLevel(tx: QueuedWriter, targetId: string): Promise<string | null> {
  // The earliest change whose level still exists wins: the join drops changes to missing levels,
  // and the sequence test drops levels marked as deleted. Ids are compared in lower case because
  // their spelling can differ between the tables.
  const [change] = await tx.executeSql<{ levelId: string }>(
    `SELECT level.id AS levelId FROM kvt_promptlifecycleactivity change
     JOIN kvt_promptlevel level ON lower(level.id) = lower(change.kvt_promptlevel_id)
     WHERE change.kvt_target_id = ? AND COALESCE(level.kvt_sequence, 0) <> ?
     ORDER BY ${sqlUtcDateTimeExpr('change.kvt_changedon')}, change.id LIMIT 1`,
    [targetId, DELETED_PROMPT_LEVEL_SEQUENCE],
  );
  return change?.levelId ?? null;
}

/** Gives the id of the copy by that of the level, in lower case. */
async function copyPromptLevels(
  tx: QueuedWriter,
  sourceId: string,
  targetId: string,
  now: string,
): Promise<Map<string, string>> {
  // Without COALESCE, a level with no sequence would compare as null and be left out of the copy.
  const levels = await tx.executeSql<SqlRow>(
    'SELECT * FROM kvt_promptlevel WHERE kvt_target_id = ? AND COALESCE(kvt_sequence, 0) <> ? ORDER BY kvt_sequence, id',
    [sourceId, DELETED_PROMPT_LEVEL_SEQUENCE],
  );
  const ids = new Set<string>();
  const copies = new Map<string, string>();
  for (const level of levels) {
    // Trials name the level's response, which has the level's own id.
    const name = String(level.kvt_name ?? '').trim();
    // The id follows from the new target and the level's name; a level without a name has nothing
    // to derive it from and gets a generated one.
    const derivedId = name ? promptLevelId(targetId, name) : generateId();
    // Two levels of the same name derive the same id. The first keeps it and the second gets a
    // generated one, as otherwise both would be inserted under one id.
    const id = ids.has(derivedId) ? generateId() : derivedId;
    ids.add(id);
    copies.set(String(level.id).toLowerCase(), id);
    const response = { kvt_name: level.kvt_name, kvt_responsetype_id: PROMPT_LEVEL_RESPONSE_TYPE_ID };
    await insertRow(tx, 'kvt_observationresponse', id, response, now);
    // The two overrides come after the spread, or the copy would still belong to the source target
    // and point to the source's response.
    const fields = { ...copiedFields(level), kvt_target_id: targetId, kvt_response_id: id };
    await insertRow(tx, 'kvt_promptlevel', id, fields, now);
  }
  return copies;
}
