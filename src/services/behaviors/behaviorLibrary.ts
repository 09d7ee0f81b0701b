// The behaviours that a user keeps to choose from, below the organisation's categories: a code system for each user, and
// which of its behaviours a learner's care plan has already.
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import {
  carePlanScopeParams,
  carePlanScopeSql,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
} from '../../queries/clinicalSql';
import {
  conceptLabelSql,
  deleteCodeSystemConcept,
  findOrCreateCodeSystem,
  ownCodeSystemUrls,
  renameCodeSystemConcept,
} from '../../queries/codeSystems';
import { getEpisodeOfCareIdForPatient } from '../../queries/learners/authorizations';
import { changeAndSend, insertRow } from '../../queries/queuedWrites';
import { requireLoggedInUserId } from '../../queries/signedInUser';
import { goalStatusFromLifecycle } from '../../shared/targets/goalStatus';

/**
 * Lists a user's own behaviour concepts beside what one learner's care plan holds of them, and
 * creates, renames and deletes those concepts. A concept and a care plan meet through the codeable
 * concept: the plan's kvt_goaldefinition_id is compared with the concept's kvt_codeableconcept_id.
 * Listing and creating both take their code system addresses from userLibraryUrls, so they have to
 * keep using the same ones. Rows of the listing query pass through toLibraryBehavior, which
 * derives the status and whether the behaviour is added.
 */
export interface LibraryBehavior {
  /** The concept's id. */
  readonly id: string;
  readonly name: string;
  /**
   * Comes from the care plan's topography, so it is missing while the learner has no plan for the
   * behaviour or the plan's text is empty.
   */
  readonly operationalDefinition?: string;
  /** "inactive" without a care plan; "active" with one that has no objective; else the first objective's phase. */
  readonly status: string;
  /**
   * If several care plans in scope have the behaviour, this is the one created first, with the
   * lower id deciding a tie.
   */
  readonly carePlanId: string | null;
  /** The learner's care plan has it. */
  readonly isAdded: boolean;
}

export interface BehaviorCategory {
  readonly id: string;
  readonly name: string;
  /**
   * Empty when the concept has no codeable concept. Behaviours refer to their category by `id`,
   * not by this.
   */
  readonly codeableConceptId: string;
}

/**
 * The care plan and objective fields come from left joins and are null together when nothing
 * matched.
 */
interface BehaviorRow {
  readonly id: string;
  readonly name: string;
  readonly topography: string | null;
  readonly carePlanId: string | null;
  readonly objectiveId: string | null;
  readonly lifecycleStatus: string | null;
  readonly achievementStatusId: string | null;
}

export function listBehaviorCategories(): Promise<BehaviorCategory[]> {
  return databaseService.executeSql<BehaviorCategory>(
    `SELECT csc.id, ${conceptLabelSql('csc')} AS name, COALESCE(csc.kvt_codeableconcept_id, '') AS codeableConceptId
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     WHERE cs.kvtemr_url = ? ORDER BY name, csc.id`,
    [CODE_SYSTEM_URLS.ABA_BEHAVIORS],
  );
}

/** The user's behaviours, of one category or of all. */
export async function fetchBehaviorsForCarePlan(
  patientId: string,
  categoryConceptId: string | null,
  userId: string,
  episodeOfCareId?: string | null,
): Promise<LibraryBehavior[]> {
  // An empty string counts as no episode too. The result must be known before the query is built,
  // because both the scope's SQL and its parameters depend on it.
  const episodeId = episodeOfCareId || (await getEpisodeOfCareIdForPatient(patientId));
  // Each left join picks its row through a subquery with LIMIT 1, so a behaviour with two care
  // plans of three objectives each is still one row, not six. Parameters follow the placeholders
  // in the text: the scope inside the join comes first, then the address list, then the category
  // if there is one. Moving a clause means moving its parameter.
  const rows = await databaseService.executeSql<BehaviorRow>(
    `SELECT csc.id, ${conceptLabelSql('csc')} AS name, cp.kvt_topography AS topography, cp.id AS carePlanId,
       g.id AS objectiveId, ${TARGET_LIFECYCLE_STATUS_SQL} AS lifecycleStatus,
       ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievementStatusId
     FROM kvtemr_codesystem cs JOIN kvtemr_codesystemconcept csc ON csc.kvtemr_codesystem_id = cs.id
     LEFT JOIN msemr_careplan cp ON cp.id = (
       SELECT cp.id FROM msemr_careplan cp
       WHERE cp.kvt_goaldefinition_id = csc.kvt_codeableconcept_id AND ${carePlanScopeSql(episodeId)}
       ORDER BY cp.CreatedAt, cp.id LIMIT 1)
     LEFT JOIN msemr_goal g ON g.id = (
       SELECT objective.id FROM msemr_careplangoal cpg JOIN msemr_goal objective ON objective.id = cpg.kvtemr_goal_id
       WHERE cpg.msemr_careplan_id = cp.id ORDER BY objective.msemr_name, objective.id LIMIT 1)
     WHERE cs.kvtemr_url ${IN_ID_LIST} ${categoryConceptId ? 'AND csc.kvtemr_parentcodesystemconcept_id = ?' : ''}
     ORDER BY name COLLATE NOCASE, csc.id`,
    [
      ...carePlanScopeParams(patientId, episodeId),
      idList(userLibraryUrls(userId)),
      ...(categoryConceptId ? [categoryConceptId] : []),
    ],
  );
  return rows.map(toLibraryBehavior);
}

export async function createCustomBehavior(
  name: string,
  categoryConceptId: string | null | undefined,
  generateIdFn: () => string,
): Promise<string> {
  // Refused before anything is written: a concept without a parent would be missing from every
  // list filtered by category.
  if (!categoryConceptId) throw new Error('Cannot create a custom behavior without a category');
  const urls = userLibraryUrls(requireLoggedInUserId());
  return changeAndSend(async (tx) => {
    // The code system comes first because the new concept needs its id. Every write below goes
    // through the same `tx`.
    const codeSystemId = await findOrCreateCodeSystem(tx, urls, 'User Behaviors', generateIdFn);
    // Two ids are made: this one is what care plans are matched by, while the concept's own id is
    // what callers get back and later pass to rename or delete.
    const codeableConceptId = generateIdFn();
    await insertRow(tx, 'msemr_codeableconcept', codeableConceptId, { msemr_name: name, msemr_text: name });
    const conceptId = generateIdFn();
    await insertRow(tx, 'kvtemr_codesystemconcept', conceptId, {
      kvtemr_name: name,
      kvtemr_display: name,
      kvtemr_codesystem_id: codeSystemId,
      kvtemr_parentcodesystemconcept_id: categoryConceptId,
      kvt_codeableconcept_id: codeableConceptId,
    });
    return conceptId;
  });
}

/** Care plans that have the behaviour keep the name under which it was added. */
export async function renameCustomBehavior(conceptId: string, name: string): Promise<void> {
  const [concept] = await databaseService.executeSql<{ codeableConceptId: string | null }>(
    'SELECT kvt_codeableconcept_id AS codeableConceptId FROM kvtemr_codesystemconcept WHERE id = ?',
    [conceptId],
  );
  // Undefined when the concept is not found and null when it has no codeable concept; the rename
  // is called in either case.
  const codeableConceptId = concept?.codeableConceptId;
  await renameCodeSystemConcept(conceptId, name, { codeableConceptId, syncDisplay: true, syncText: true });
}

/** The codeable concept stays: care plans name it as what they were made from. */
export function deleteCustomBehavior(conceptId: string): Promise<void> {
  // The listing starts from concepts, so a behaviour whose concept is gone no longer appears
  // there, even if a care plan still has it.
  return deleteCodeSystemConcept(conceptId);
}

const userLibraryUrls = (userId: string): string[] =>
  ownCodeSystemUrls(CODE_SYSTEM_URLS.ABA_BEHAVIORS, userId);

function toLibraryBehavior(row: BehaviorRow): LibraryBehavior {
  const { id, name, topography, carePlanId, objectiveId, lifecycleStatus, achievementStatusId } = row;
  let status = 'inactive';
  // The objective is tested first because a row with an objective also has a care plan; the other
  // way round, each such behaviour would read 'active' whatever its phase.
  if (objectiveId) status = goalStatusFromLifecycle(lifecycleStatus, achievementStatusId);
  else if (carePlanId) status = 'active';
  return {
    id,
    name,
    ...(topography && { operationalDefinition: topography }),
    status,
    carePlanId,
    isAdded: carePlanId !== null,
  };
}
