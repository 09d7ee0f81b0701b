// Goals to choose from for a care plan: the organisation's goal bank, and the goals that a clinician added. Each
// clinician's goals form a code system of their own below the bank's address.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { isPlanIntentSql } from '../clinicalSql';
import {
  conceptLabelSql,
  deleteCodeSystemConcept,
  findOrCreateCodeSystem,
  ownCodeSystemUrls,
  renameCodeSystemConcept,
} from '../codeSystems';
import { changeAndSend, insertRow } from '../queuedWrites';

/**
 * An entry of the bank. The query reads no definition, so that field is an empty string.
 */
export interface GoalBankGoal {
  id: string;
  display: string;
  code: string;
  definition: string;
  codeableConceptId?: string;
}

/**
 * The goal is known by two ids: its own entry in the clinician's code system, and the codeable
 * concept, which a bank goal may share. Renaming and deleting take both.
 */
export interface UserGoal {
  conceptId: string;
  name: string;
  codeableConceptId?: string;
  source: 'user';
  /** The library target of this goal that the learner's care plan already holds. */
  planGoalId?: string;
}

export interface NewUserGoal {
  subDomainId: string;
  userId: string;
  goalName: string;
  generateIdFn: () => string;
  /** Shares the codeable concept of a bank goal. */
  existingCodeableConceptId?: string | null;
}

export interface CreatedUserGoal {
  conceptId: string;
  codeableConceptId: string;
}

/**
 * Gives a list of addresses, not one. The readers accept a match on any of them, and
 * createUserGoal hands over the whole list, so reads and writes must both go through here to meet
 * the same goals.
 */
const userGoalsUrls = (userId: string): string[] =>
  ownCodeSystemUrls(CODE_SYSTEM_URLS.ABA_CARE_PLAN_GOALS, userId);

/**
 * Without a sub-domain the whole bank is returned. The same condition adds the SQL clause and its
 * parameter, so the number of placeholders and values stays equal; change both together.
 */
export async function listGoalBankGoals(subDomainId?: string | null): Promise<GoalBankGoal[]> {
  const rows = await databaseService.executeSql<{
    id: string;
    display: string;
    code: string;
    concept: string | null;
  }>(
    `SELECT csc.id, ${conceptLabelSql('csc')} AS display, COALESCE(csc.kvtemr_code, '') AS code,
       NULLIF(csc.kvt_codeableconcept_id, '') AS concept
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url = ? ${subDomainId ? 'AND csc.kvtemr_parentcodesystemconcept_id = ?' : ''}
     ORDER BY display COLLATE NOCASE, csc.id`,
    [CODE_SYSTEM_URLS.ABA_CARE_PLAN_GOALS, ...(subDomainId ? [subDomainId] : [])],
  );
  // Takes the raw concept column out of the row and adds codeableConceptId only when it has a
  // value, so callers see a missing key instead of null.
  return rows.map(({ concept, ...goal }) => ({
    ...goal,
    definition: '',
    ...(concept ? { codeableConceptId: concept } : {}),
  }));
}

export async function listUserGoals(
  subDomainConceptId: string,
  userId: string,
  learnerId: string,
): Promise<UserGoal[]> {
  // The learner's id is bound first because its placeholder stands in the subquery of the select
  // list, ahead of the WHERE clause. MAX reduces several matching targets to one, so a goal stays
  // a single row however often the plan holds it.
  const rows = await databaseService.executeSql<{
    conceptId: string;
    name: string;
    concept: string | null;
    planGoal: string | null;
  }>(
    `SELECT csc.id AS conceptId, COALESCE(NULLIF(csc.kvtemr_name, ''), csc.kvtemr_display, '') AS name,
       NULLIF(csc.kvt_codeableconcept_id, '') AS concept,
       (SELECT MAX(definition.id) FROM msemr_careplan cp
        JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
        JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
        JOIN msemr_plandefinitiongoal definition ON definition.id = g.kvt_Instantiatescanonical_id
        WHERE cp.msemr_patientidentifier_id = ? AND ${isPlanIntentSql('cp')}
          AND definition.kvt_careplandefinitionconcept_id = csc.kvt_codeableconcept_id) AS planGoal
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url ${IN_ID_LIST} AND csc.kvtemr_parentcodesystemconcept_id = ?
     ORDER BY name COLLATE NOCASE, csc.id`,
    [learnerId, idList(userGoalsUrls(userId)), subDomainConceptId],
  );
  return rows.map(({ conceptId, name, concept, planGoal }) => ({
    conceptId,
    name,
    source: 'user',
    ...(concept ? { codeableConceptId: concept } : {}),
    ...(planGoal ? { planGoalId: planGoal } : {}),
  }));
}

/** By codeable concept, or by concept where there is none. */
export async function listUserGoalConceptIds(
  subDomainId: string | null | undefined,
  userId: string | null | undefined,
): Promise<Set<string>> {
  // Until both ids are known the answer is an empty set, without a query.
  if (!subDomainId || !userId) return new Set();
  const rows = await databaseService.executeSql<{ id: string }>(
    `SELECT COALESCE(NULLIF(csc.kvt_codeableconcept_id, ''), csc.id) AS id
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url ${IN_ID_LIST} AND csc.kvtemr_parentcodesystemconcept_id = ?`,
    [idList(userGoalsUrls(userId)), subDomainId],
  );
  // Goals that share a concept collapse here: two entries taken from the same bank goal give one
  // id.
  return new Set(rows.map(({ id }) => id));
}

/**
 * Does its writes in the one transaction of changeAndSend and returns the ids of the new entry and
 * its concept. It makes no check for an equal name, so a second call with the same input adds a
 * second entry.
 */
export function createUserGoal(goal: NewUserGoal): Promise<CreatedUserGoal> {
  const { subDomainId, userId, goalName, generateIdFn, existingCodeableConceptId } = goal;
  return changeAndSend(async (tx) => {
    // Comes first because the entry below stores this id. A clinician's first goal creates the
    // code system, and later ones find it.
    const codeSystemId = await findOrCreateCodeSystem(tx, userGoalsUrls(userId), 'User Goals', generateIdFn);
    // An empty string counts as no concept, like null and undefined, and leads to a new id. The
    // test below must stay the same, or an entry could point at a concept that was not inserted.
    const codeableConceptId = existingCodeableConceptId || generateIdFn();
    // A shared concept keeps its own name. A goal "Names things" taken from "Names and asks for
    // things" has the new name on its entry alone.
    if (!existingCodeableConceptId) {
      await insertRow(tx, 'msemr_codeableconcept', codeableConceptId, { msemr_name: goalName });
    }
    const conceptId = generateIdFn();
    await insertRow(tx, 'kvtemr_codesystemconcept', conceptId, {
      kvtemr_name: goalName,
      kvtemr_codesystem_id: codeSystemId,
      kvtemr_parentcodesystemconcept_id: subDomainId,
      kvt_codeableconcept_id: codeableConceptId,
    });
    return { conceptId, codeableConceptId };
  });
}

/**
 * The name moves from third to second place in the call below. Pass the codeable concept along
 * where there is one: a goal's own concept is then renamed with the entry, while one in use
 * elsewhere keeps its name.
 */
export function renameUserGoal(
  conceptId: string,
  codeableConceptId: string | null | undefined,
  name: string,
): Promise<void> {
  return renameCodeSystemConcept(conceptId, name, { codeableConceptId });
}

/**
 * Called with the entry's id and then the codeable concept's id. The entry goes, and the concept
 * goes with it unless something else still uses it.
 */
export const deleteUserGoal = deleteCodeSystemConcept;
