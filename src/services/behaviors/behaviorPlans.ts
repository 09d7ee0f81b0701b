// The behaviours of a learner: each is a care plan with its definition and interventions. One that a technician named
// while recording has no category yet ("typed"); a category puts it on the care plan.

import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';
import { requireNoTargets } from '../../queries/carePlan/carePlanGoals';
import {
  behaviorCodeSystemSql,
  carePlanScopeParams,
  carePlanScopeSql,
  isPlanIntentSql,
} from '../../queries/clinicalSql';
import { conceptLabelSql } from '../../queries/codeSystems';
import { getEpisodeOfCareIdForPatient } from '../../queries/learners/authorizations';
import {
  changeAndSend,
  deleteWithParts,
  insertRow,
  type QueuedWriter,
  updateFields,
  updateRow,
} from '../../queries/queuedWrites';
import { requireBehavior } from '../../queries/targets/requireTarget';

/**
 * Two ids stand for one category: the concept in the code system, and the codeable concept it
 * points to. Rows of care plan categories store the second. addBehaviorToCarePlan takes the first
 * and translates it, while updateBehaviorPlan and setBehaviorCategory expect the second.
 */
export interface BehaviorPlan {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly categoryConceptId: string;
  readonly categoryCodeableConceptId: string;
  readonly topography: string;
  readonly antecedentIntervention: string;
  readonly consequentialIntervention: string;
  readonly patientName: string;
}

export type BehaviorPlanTexts = Pick<
  BehaviorPlan,
  'name' | 'topography' | 'antecedentIntervention' | 'consequentialIntervention'
>;

/**
 * Null and undefined both leave a field as it is. An empty description clears the stored text.
 */
export interface TypedBehaviorPatch {
  readonly name?: string | null;
  readonly description?: string | null;
}

const PLAN = 'msemr_careplan';
const CATEGORY = 'msemr_careplancategory';

/** The care plan `cp` has a category of behaviours. */
export const isCategorizedBehaviorSql = `EXISTS (SELECT 1 FROM ${CATEGORY} category
  JOIN kvtemr_codesystemconcept category_concept
    ON category_concept.kvt_codeableconcept_id = category.msemr_plancategoryidentifier_id
  JOIN kvtemr_codesystem category_system ON category_system.id = category_concept.kvtemr_codesystem_id
  WHERE category.msemr_careplan_id = cp.id AND ${behaviorCodeSystemSql('category_system')})`;

// --- Reading --------------------------------------------------------------------------------------------

export async function getBehaviorPlan(carePlanId: string): Promise<BehaviorPlan | null> {
  // The category and its concept are each picked by a subquery with LIMIT 1, so a plan with
  // several category rows still gives one row; a plain join would repeat it. The oldest category
  // counts, and the id settles a tie. When its codeable concept has no concept among the behaviour
  // code systems, categoryConceptId is empty although categoryCodeableConceptId is filled.
  const [plan] = await databaseService.executeSql<BehaviorPlan>(
    `SELECT cp.id, COALESCE(cp.msemr_title, '') AS name, ${conceptLabelSql('csc')} AS category,
       COALESCE(csc.id, '') AS categoryConceptId,
       COALESCE(category.msemr_plancategoryidentifier_id, '') AS categoryCodeableConceptId,
       COALESCE(cp.kvt_topography, '') AS topography,
       COALESCE(cp.kvt_antecedentintervention, '') AS antecedentIntervention,
       COALESCE(cp.kvt_consequentialintervention, '') AS consequentialIntervention,
       COALESCE(learner.fullname, '') AS patientName
     FROM ${PLAN} cp LEFT JOIN contact learner ON learner.id = cp.msemr_patientidentifier_id
     LEFT JOIN ${CATEGORY} category ON category.id = (
       SELECT first.id FROM ${CATEGORY} first WHERE first.msemr_careplan_id = cp.id ORDER BY first.CreatedAt, first.id LIMIT 1)
     LEFT JOIN kvtemr_codesystemconcept csc ON csc.id = (
       SELECT concept.id FROM kvtemr_codesystemconcept concept
       JOIN kvtemr_codesystem cs ON cs.id = concept.kvtemr_codesystem_id AND ${behaviorCodeSystemSql('cs')}
       WHERE concept.kvt_codeableconcept_id = category.msemr_plancategoryidentifier_id ORDER BY concept.id LIMIT 1)
     WHERE cp.id = ?`,
    [carePlanId],
  );
  return plan ?? null;
}

// --- Adding ---------------------------------------------------------------------------------------------

/** From the library. Gives the plan that the learner has already, when a colleague has added the behaviour meanwhile. */
export async function addBehaviorToCarePlan(
  patientId: string,
  behaviorConceptId: string,
  behaviorName: string,
  generateIdFn: () => string,
  categoryConceptId: string | null,
  episodeOfCareId?: string | null,
): Promise<string> {
  // An empty episode id counts as none and is looked up as well. This happens before the
  // transaction starts.
  const episodeId = episodeOfCareId || (await getEpisodeOfCareIdForPatient(patientId));
  return changeAndSend(async (tx) => {
    const definitionId = await readCodeableConceptId(tx, behaviorConceptId);
    // Looked up in the transaction that inserts, so that a plan added just before is found. A
    // concept without a codeable concept gives no definition to search by: the look-up is skipped
    // and a new plan is made at each call.
    const known = definitionId && (await findPlanOf(tx, definitionId, patientId, episodeId));
    if (known) return known;
    const id = generateIdFn();
    await insertBehaviorPlan(tx, {
      id,
      patientId,
      name: behaviorName,
      definitionId,
      categoryConceptId,
      episodeId,
      generateIdFn,
    });
    return id;
  });
}

/**
 * Serves both ways of adding: from the library with a definition, and typed while recording
 * without one.
 */
interface NewBehaviorPlan {
  readonly id: string;
  readonly patientId: string;
  readonly name: string;
  /** The codeable concept of the library behaviour. */
  readonly definitionId: string | null;
  /**
   * The concept's id, not that of its codeable concept; insertBehaviorPlan translates it. Null
   * leaves the behaviour typed.
   */
  readonly categoryConceptId: string | null;
  readonly episodeId: string | null;
  readonly generateIdFn: () => string;
}

async function insertBehaviorPlan(db: QueuedWriter, plan: NewBehaviorPlan): Promise<void> {
  const now = new Date().toISOString();
  // An empty episode id is stored as null. The intent matters later: findTypedPlan filters by it.
  const fields = {
    msemr_title: plan.name,
    msemr_patientidentifier_id: plan.patientId,
    msemr_EpisodeOfCare_id: plan.episodeId || null,
    msemr_planintent: 'Plan',
    kvt_goaldefinition_id: plan.definitionId,
  };
  await insertRow(db, PLAN, plan.id, fields, now);
  // The category row refers to the plan, so it follows the plan's insert. A concept that leads to
  // no codeable concept leaves the plan without a category instead of failing.
  const categoryId = plan.categoryConceptId && (await readCodeableConceptId(db, plan.categoryConceptId));
  if (categoryId) await insertCategory(db, plan.id, categoryId, plan.generateIdFn);
}

/**
 * Of several plans with the same definition the oldest is given, and the id settles a tie, so
 * repeated calls agree. The definition's placeholder stands first in the SQL, so its value has to
 * come before those of the scope.
 */
async function findPlanOf(
  db: SqlRunner,
  definitionId: string,
  patientId: string,
  episodeOfCareId: string | null,
): Promise<string | undefined> {
  const [plan] = await db.executeSql<{ id: string }>(
    `SELECT cp.id FROM ${PLAN} cp WHERE cp.kvt_goaldefinition_id = ? AND ${carePlanScopeSql(episodeOfCareId)}
     ORDER BY cp.CreatedAt, cp.id LIMIT 1`,
    [definitionId, ...carePlanScopeParams(patientId, episodeOfCareId)],
  );
  return plan?.id;
}

/** One that was named while recording. */
export async function insertTypedBehaviorPlan(
  patientId: string,
  name: string,
  generateIdFn: () => string,
  episodeOfCareId: string | null,
  db: QueuedWriter,
  carePlanId: string = generateIdFn(),
): Promise<string> {
  // Without a category row findTypedPlan recognises the plan as typed. No transaction is opened
  // here: the caller brings its own, so the plan can be written together with what was recorded.
  await insertBehaviorPlan(db, {
    id: carePlanId,
    patientId,
    name,
    definitionId: null,
    categoryConceptId: null,
    episodeId: episodeOfCareId,
    generateIdFn,
  });
  return carePlanId;
}

// --- Changing -------------------------------------------------------------------------------------------

const TEXT_COLUMNS = {
  name: 'msemr_title',
  topography: 'kvt_topography',
  antecedentIntervention: 'kvt_antecedentintervention',
  consequentialIntervention: 'kvt_consequentialintervention',
} as const satisfies Record<keyof BehaviorPlanTexts, string>;

/** Only what is given changes. Rejects with `TargetGoneError` when the behaviour was removed. */
export async function updateBehaviorPlan(
  carePlanId: string,
  texts: Partial<BehaviorPlanTexts>,
  categoryCodeableConceptId?: string,
): Promise<void> {
  // A key that is present counts as given, even when its value is undefined. To keep a text, leave
  // its key out.
  const names = Object.keys(texts) as (keyof BehaviorPlanTexts)[];
  // Empty texts are stored as null, and getBehaviorPlan turns them back into empty strings: '' for
  // the antecedent intervention goes in as null and is read as ''.
  const fields = Object.fromEntries(names.map((name) => [TEXT_COLUMNS[name], texts[name] || null]));
  await changeAndSend(async (tx) => {
    await requireBehavior(tx, carePlanId);
    // With no text given the plan's own row isn't written, so a change of category alone touches
    // only the category.
    if (names.length > 0) await updateRow(tx, PLAN, carePlanId, fields, new Date().toISOString());
    // The id generator is used only when the plan has no category row yet.
    if (categoryCodeableConceptId) await writeCategory(tx, carePlanId, categoryCodeableConceptId, generateId);
  });
}

/** Does nothing without a category. */
export async function setBehaviorCategory(
  carePlanId: string,
  categoryCodeableConceptId: string | null | undefined,
  generateIdFn: () => string,
): Promise<void> {
  // An empty string stops here too, so this function can't take a category away.
  if (!categoryCodeableConceptId) return;
  await changeAndSend((tx) => writeCategory(tx, carePlanId, categoryCodeableConceptId, generateIdFn));
}

/**
 * Replaces the category, or adds one when there is none. It checks the behaviour itself, because
 * setBehaviorCategory comes here without having done so.
 */
async function writeCategory(
  tx: QueuedWriter,
  carePlanId: string,
  categoryCodeableConceptId: string,
  generateIdFn: () => string,
): Promise<void> {
  await requireBehavior(tx, carePlanId);
  const rows = await tx.executeSql<{ id: string }>(
    `SELECT id FROM ${CATEGORY} WHERE msemr_careplan_id = ? ORDER BY id`,
    [carePlanId],
  );
  if (rows.length === 0) await insertCategory(tx, carePlanId, categoryCodeableConceptId, generateIdFn);
  // With several category rows each gets the new value; otherwise the result would depend on which
  // one a query reads first. After an insert the list is still empty, so the loop does nothing.
  for (const { id } of rows) {
    await updateFields(tx, CATEGORY, id, { msemr_plancategoryidentifier_id: categoryCodeableConceptId });
  }
}

/** Its objectives and their data stay. */
export async function deleteBehaviorPlan(carePlanId: string): Promise<void> {
  await changeAndSend(async (tx) => {
    // Rejects while objectives are linked to the plan, because they and their data would be left
    // without a learner. It shares the transaction with the deletion, so a refusal leaves the plan
    // as it was.
    await requireNoTargets(tx, carePlanId);
    await deleteWithParts(tx, PLAN, carePlanId);
  });
}

// --- Typed behaviours -----------------------------------------------------------------------------------

/** Null when the objective belongs to no typed behaviour. */
export async function getTypedBehaviorDescription(goalId: string): Promise<string | null> {
  const plan = await findTypedPlan(databaseService, goalId);
  // An empty string means a typed behaviour without a description, null means that there is none
  // to describe. Callers have to keep the two apart.
  return plan && (plan.topography ?? '');
}

export async function updateTypedBehavior(goalId: string, patch: TypedBehaviorPatch): Promise<void> {
  // Leaves before a transaction is opened when there is nothing to change.
  if (patch.name == null && patch.description == null) return;
  await changeAndSend((tx) => updateTypedBehaviorDetails(tx, goalId, patch));
}

/** A behaviour that is on the care plan keeps its details. */
export async function updateTypedBehaviorDetails(
  db: QueuedWriter,
  goalId: string,
  { name, description }: TypedBehaviorPatch,
): Promise<void> {
  // Looked up with the given writer, so a category that was set earlier in the same transaction
  // already closes the details.
  const plan = await findTypedPlan(db, goalId);
  if (!plan) return;
  // Spreading false adds no key, so a field that wasn't given stays out of the update. With {
  // description: '' } only the topography is written, as null.
  const fields = {
    ...(name != null && { msemr_title: name }),
    ...(description != null && { kvt_topography: description || null }),
  };
  await updateRow(db, PLAN, plan.id, fields, new Date().toISOString());
}

/**
 * Typed means a plan by intent without a category from a behaviour code system; a category from
 * another system doesn't count. As soon as such a category is set this gives null, which ends both
 * reading and changing the details through the objective.
 */
async function findTypedPlan(
  db: SqlRunner,
  goalId: string,
): Promise<{ id: string; topography: string | null } | null> {
  // The care plan has to be called cp here, since isCategorizedBehaviorSql refers to it by that
  // name.
  const [plan] = await db.executeSql<{ id: string; topography: string | null }>(
    `SELECT cp.id, cp.kvt_topography AS topography FROM msemr_careplangoal cpg
     JOIN ${PLAN} cp ON cp.id = cpg.msemr_careplan_id
     WHERE cpg.kvtemr_goal_id = ? AND ${isPlanIntentSql('cp')} AND NOT ${isCategorizedBehaviorSql}
     ORDER BY cp.id LIMIT 1`,
    [goalId],
  );
  return plan ?? null;
}

/**
 * Null for an unknown concept as well as for one whose codeable concept is null or empty, so
 * callers need a single check.
 */
async function readCodeableConceptId(db: SqlRunner, conceptId: string): Promise<string | null> {
  const [concept] = await db.executeSql<{ id: string | null }>(
    'SELECT kvt_codeableconcept_id AS id FROM kvtemr_codesystemconcept WHERE id = ?',
    [conceptId],
  );
  return concept?.id || null;
}

/**
 * Expects the id of a codeable concept that has been looked up already, and a plan that exists. It
 * doesn't look for a category the plan may have; writeCategory does that first.
 */
function insertCategory(
  db: QueuedWriter,
  carePlanId: string,
  categoryId: string,
  generateIdFn: () => string,
): Promise<void> {
  const fields = { msemr_careplan_id: carePlanId, msemr_plancategoryidentifier_id: categoryId };
  return insertRow(db, CATEGORY, generateIdFn(), fields, new Date().toISOString());
}
