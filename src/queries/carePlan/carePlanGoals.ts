// The goals that hold a learner's targets: care plans of the intent "Plan". Screens pass one id that may name a care
// plan, a library target, a target or a concept; each operation tries them in this order.

import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import {
  carePlanScopeParams,
  carePlanScopeSql,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_CONFIG_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
} from '../clinicalSql';
import { conceptLabelSql } from '../codeSystems';
import { getEpisodeOfCareIdForPatient } from '../learners/authorizations';
import { changeAndSend, deleteWithParts, insertRow, type QueuedWriter, updateRow } from '../queuedWrites';
import { hasCompleteTargetConfig, type TargetConfigColumns } from '../targets/targetStatus';

export interface GoalHeader {
  id: string;
  description: string;
  lifecycleStatus: string | null;
  /** The codeable concept of the goal. */
  goalDefinitionId: string | null;
}

export interface GoalTarget {
  id: string;
  description: string;
  formOfMeasure: string | null;
  status: string;
  achievementStatusId: string | null;
  sortOrder: 0;
  detailType: string | null;
  isConfigured: boolean;
}

export interface GoalRequest {
  goalDefinitionId: string;
  /** A care plan, a target in one, or a learner. */
  carePlanId: string;
  goalName: string;
  generateIdFn: () => string;
  episodeOfCareId?: string | null;
}

/** Tables that an item's id may name, with the column of its name. */
const NAMED_ITEMS = [
  ['msemr_careplan', 'msemr_title'],
  ['msemr_plandefinitiongoal', 'msemr_name'],
  ['msemr_goal', 'msemr_name'],
] as const;

export async function loadGoalHeader(id: string): Promise<GoalHeader | null> {
  const header = (place: number, from: string, name: string, status: string, definition: string) =>
    `SELECT ${place} AS place, item.id, COALESCE(NULLIF(${name}, ''), 'Goal') AS description,
       ${status} AS lifecycleStatus, NULLIF(${definition}, '') AS goalDefinitionId FROM ${from} WHERE item.id = ?`;
  const [found] = await databaseService.executeSql<GoalHeader & { place: number }>(
    `${header(0, 'msemr_careplan item', 'item.msemr_title', 'item.msemr_planstatus', 'item.kvt_goaldefinition_id')}
     UNION ALL ${header(
       1,
       'msemr_plandefinitiongoal item',
       'item.msemr_name',
       'NULL',
       'item.kvt_careplandefinitionconcept_id',
     )}
     UNION ALL ${header(
       2,
       'msemr_goal item LEFT JOIN msemr_plandefinitiongoal source ON source.id = item.kvt_Instantiatescanonical_id',
       'item.msemr_name',
       'item.kvtemr_lifecyclestatus',
       'source.kvt_careplandefinitionconcept_id',
     )}
     UNION ALL ${header(
       3,
       'kvtemr_codesystemconcept item',
       conceptLabelSql('item'),
       'NULL',
       'item.kvt_codeableconcept_id',
     )}
     ORDER BY place LIMIT 1`,
    [id, id, id, id],
  );
  if (!found) return null;
  const { place: _place, ...goal } = found;
  return goal;
}

interface GoalTargetRow extends TargetConfigColumns {
  id: string;
  description: string;
  status: string;
  achievementStatusId: string | null;
}

/** A failed read rejects: a goal that seems to have no targets can be removed. */
export async function listGoalTargetsWithConfig(goalId: string): Promise<GoalTarget[]> {
  const rows = await databaseService.executeSql<GoalTargetRow>(
    `SELECT g.id, COALESCE(g.msemr_name, '') AS description, ${TARGET_LIFECYCLE_STATUS_SQL} AS status,
       ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId, ${TARGET_CONFIG_SQL.fields}
     FROM msemr_goal g WHERE g.id IN (
       SELECT kvtemr_goal_id FROM msemr_careplangoal WHERE msemr_careplan_id = ?
       UNION SELECT id FROM msemr_goal WHERE kvt_Instantiatescanonical_id = ?
       UNION SELECT ?)
     ORDER BY description, g.id`,
    [goalId, goalId, goalId],
  );
  return rows.map((row) => ({
    id: row.id,
    description: row.description,
    formOfMeasure: row.cfg_fomCode,
    status: row.status,
    achievementStatusId: row.achievementStatusId,
    sortOrder: 0,
    detailType: row.cfg_fomCode,
    isConfigured: hasCompleteTargetConfig(row),
  }));
}

export function renameCarePlanItem(id: string, name: string): Promise<void> {
  return changeAndSend(async (tx) => {
    for (const [table, column] of NAMED_ITEMS) {
      if (await updateRow(tx, table, id, { [column]: name })) return;
    }
    throw new Error(`renameCarePlanItem: nothing has the id ${id}`);
  });
}

/** A goal or behaviour that has targets must stay: they would no longer belong to a learner. */
export async function requireNoTargets(db: SqlRunner, carePlanId: string): Promise<void> {
  const [linked] = await db.executeSql(
    `SELECT 1 FROM msemr_careplangoal cpg JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     WHERE cpg.msemr_careplan_id = ? LIMIT 1`,
    [carePlanId],
  );
  if (linked) throw new Error(`The care plan ${carePlanId} has targets`);
}

/** Removes it with its place in the care plan, unless it has targets. */
export function deleteCarePlanItem(id: string): Promise<void> {
  return changeAndSend(async (tx) => {
    await requireNoTargets(tx, id);
    for (const [table] of NAMED_ITEMS) {
      const [known] = await tx.executeSql(`SELECT 1 FROM ${table} WHERE id = ?`, [id]);
      if (known) return deleteWithParts(tx, table, id);
    }
    throw new Error(`deleteCarePlanItem: nothing has the id ${id}`);
  });
}

/**
 * The learner's goal for the definition; a new one, with its sub-domain, when there is none. A goal of another episode of care
 * than the given one doesn't count: the care plan wouldn't show it. Devices that were offline can have made several goals;
 * then the one that was asked for by its own id counts.
 */
export function createGoalIfNotExists(
  request: GoalRequest,
): Promise<{ carePlanId: string; patientId: string }> {
  const { goalDefinitionId, goalName, generateIdFn, episodeOfCareId } = request;
  return changeAndSend(async (tx) => {
    const patientId = await resolveLearner(tx, request.carePlanId);
    if (!patientId) {
      throw new Error(
        `createGoalIfNotExists: could not resolve patient ID from carePlanId=${request.carePlanId}`,
      );
    }
    const [plan] = await tx.executeSql<{ id: string; hasCategory: number }>(
      `SELECT cp.id, EXISTS (SELECT 1 FROM msemr_careplancategory c WHERE c.msemr_careplan_id = cp.id) AS hasCategory
       FROM msemr_careplan cp
       WHERE cp.kvt_goaldefinition_id = ? AND (cp.id = ? OR ${carePlanScopeSql(episodeOfCareId)})
       ORDER BY cp.id = ? DESC, COALESCE(cp.msemr_EpisodeOfCare_id = ?, 0) DESC, cp.CreatedAt, cp.id LIMIT 1`,
      [
        ...[goalDefinitionId, request.carePlanId, ...carePlanScopeParams(patientId, episodeOfCareId)],
        ...[request.carePlanId, episodeOfCareId ?? null],
      ],
    );
    if (plan?.hasCategory) return { carePlanId: plan.id, patientId };

    const carePlanId = plan?.id ?? generateIdFn();
    if (!plan) {
      await insertRow(tx, 'msemr_careplan', carePlanId, {
        msemr_title: goalName,
        msemr_planintent: 'Plan',
        msemr_patientidentifier_id: patientId,
        msemr_EpisodeOfCare_id: episodeOfCareId || (await getEpisodeOfCareIdForPatient(patientId, tx)),
        kvt_goaldefinition_id: goalDefinitionId,
      });
    }
    const subDomainId = await findSubDomain(tx, goalDefinitionId);
    if (subDomainId) {
      await insertRow(tx, 'msemr_careplancategory', generateIdFn(), {
        msemr_careplan_id: carePlanId,
        msemr_plancategoryidentifier_id: subDomainId,
      });
    }
    return { carePlanId, patientId };
  });
}

/** The learner's care plan, of the episode when given, that holds a target made from the definition. */
export async function getCarePlanIdForDefinition(
  definitionId: string,
  learnerId: string,
  episodeOfCareId?: string | null,
): Promise<string | null> {
  const [plan] = await databaseService.executeSql<{ id: string }>(
    `SELECT cp.id FROM msemr_careplan cp
     JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
     JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     WHERE ${carePlanScopeSql(episodeOfCareId)} AND g.kvt_Instantiatescanonical_id = ?
     ORDER BY cp.CreatedAt, cp.id LIMIT 1`,
    [...carePlanScopeParams(learnerId, episodeOfCareId), definitionId],
  );
  return plan?.id ?? null;
}

async function resolveLearner(tx: QueuedWriter, id: string): Promise<string | null> {
  const [learner] = await tx.executeSql<{ id: string }>(
    `SELECT msemr_patientidentifier_id AS id, 0 AS place FROM msemr_careplan WHERE id = ?
     UNION ALL SELECT cp.msemr_patientidentifier_id, 1 FROM msemr_careplangoal cpg
       JOIN msemr_careplan cp ON cp.id = cpg.msemr_careplan_id WHERE cpg.kvtemr_goal_id = ?
     UNION ALL SELECT id, 2 FROM contact WHERE id = ?
     ORDER BY place LIMIT 1`,
    [id, id, id],
  );
  return learner?.id || null;
}

/** The concept above the goal in the goal bank. */
async function findSubDomain(tx: QueuedWriter, goalDefinitionId: string): Promise<string | null> {
  const [subDomain] = await tx.executeSql<{ id: string }>(
    `SELECT parent.kvt_codeableconcept_id AS id FROM kvtemr_codesystemconcept goal
     JOIN kvtemr_codesystemconcept parent ON parent.id = goal.kvtemr_parentcodesystemconcept_id
     WHERE goal.kvt_codeableconcept_id = ? AND COALESCE(parent.kvt_codeableconcept_id, '') <> ''
     ORDER BY goal.id LIMIT 1`,
    [goalDefinitionId],
  );
  return subDomain?.id ?? null;
}
