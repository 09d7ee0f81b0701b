// Library targets, the organisation's and the clinicians' own: what a learner's target can be made from.
import { SYSTEM_CONTACT_ID } from '../../config/clinicalIds';
import type { SqlRow } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { BOOKKEEPING_COLUMNS } from '../../database/tables/schema/table';
import { generateIdFromValue } from '../../ground/ids/ids';
import { sqlLowerNotIn } from '../../shared/text/sqlText';
import { isoToSqlDateTime } from '../../shared/time/dates';
import { carePlanScopeParams, carePlanScopeSql, formOfMeasureConceptSql } from '../clinicalSql';
import { changeAndSend, insertRow, type RowFields, updateRow } from '../queuedWrites';

/**
 * Lists, creates, copies, renames and retires library targets, and finds the learner's targets
 * that were made from them. `fetchTargetsForGoal` and `listLibraryTargetDefinitions` shape the
 * rows of `listDefinitions`, which leaves out what `isLiveDefinitionSql` rejects. A copy remembers
 * its source in `kvt_derivesfrom_id`, by which `listUserCopiesOfSystemDefinitions` finds it again,
 * and takes the detail rows along under ids that follow from their content. Deleting only sets a
 * status.
 */
const DEFINITION = 'msemr_plandefinitiongoal';
const DEFINITION_DETAIL = 'msemr_plandefinitiongoaltarget';
const ACTIVE_STATUS = '1';
/**
 * A stored status can be this number or the name 'DeletedByUser', so `isLiveDefinitionSql` rules
 * out both. A row without a status counts as live.
 */
const DELETED_BY_USER_STATUS = '862590000';

/** A row of the clinician's target list. */
export interface UserTargetDefinition {
  id: string;
  description: string;
  formOfMeasure: string;
  status: 'Active';
  achievementStatusId: null;
  detailType: string;
  sortOrder: 0;
  carePlanTargetId: null;
  sdInstructions: string | null;
  instructions: string | null;
  requiredMaterial: string | null;
  authorId: string | null;
}

/**
 * Details that are null or empty are absent keys here, not nulls; an empty description becomes
 * null.
 */
export interface LibraryTargetDefinition {
  id: string;
  description: string | null;
  formOfMeasure?: string;
  sdInstructions?: string;
  instructions?: string;
  requiredMaterial?: string;
}

export interface PatientTarget {
  goalId: string;
  /** The definition that the target was made from. */
  planDefGoalId: string | null;
  description: string;
}

export interface UserCopyOfDefinition {
  systemDefinitionId: string;
  definitionId: string;
  /** Some target was made from the copy. */
  isInstantiated: boolean;
}

export interface DefinitionCopy {
  systemDefinitionId: string;
  /**
   * Chosen by the caller. The ids of the copied details are derived from it, so only the same id
   * gives the same detail ids again.
   */
  newDefinitionId: string;
  authorId: string;
  nowIso: string;
}

/** The definition was not deleted by its author. */
export const isLiveDefinitionSql = (alias: string): string =>
  sqlLowerNotIn(`COALESCE(${alias}.statuscode, '')`, ['DeletedByUser', DELETED_BY_USER_STATUS]);

interface DefinitionRow {
  id: string;
  description: string | null;
  formOfMeasure: string | null;
  sdInstructions: string | null;
  instructions: string | null;
  requiredMaterial: string | null;
  authorId: string | null;
}

/** The user's own definitions of a goal. */
export async function fetchTargetsForGoal(
  goalConceptId: string,
  userId: string,
): Promise<UserTargetDefinition[]> {
  const rows = await listDefinitions(goalConceptId, userId);
  return rows.map((row) => ({
    ...row,
    description: row.description ?? '',
    formOfMeasure: row.formOfMeasure ?? '',
    status: 'Active',
    achievementStatusId: null,
    detailType: row.formOfMeasure ?? '',
    sortOrder: 0,
    carePlanTargetId: null,
  }));
}

export async function listLibraryTargetDefinitions(
  goalConceptId?: string | null,
  authorId?: string | null,
): Promise<LibraryTargetDefinition[]> {
  const rows = await listDefinitions(goalConceptId, authorId);
  return rows.map(({ id, description, formOfMeasure, sdInstructions, instructions, requiredMaterial }) => ({
    id,
    description: description || null,
    ...(formOfMeasure && { formOfMeasure }),
    ...(sdInstructions && { sdInstructions }),
    ...(instructions && { instructions }),
    ...(requiredMaterial && { requiredMaterial }),
  }));
}

/**
 * The learner's targets made from a definition of the goal, or from the goal itself, which is no definition. Those of another
 * episode of care than the given one don't count: the care plan doesn't show them, and they may be taught anew.
 */
export function listPatientTargetsForDefinition(
  learnerId: string,
  goalConceptId: string,
  definitionId: string,
  episodeOfCareId?: string | null,
): Promise<PatientTarget[]> {
  // A target made from the goal itself matches by its `kvt_Instantiatescanonical_id`; the left
  // join keeps it and leaves `planDefGoalId` null. DISTINCT lists a target once when it is on
  // several care plans. The scope's parameters come first, as its condition does.
  return databaseService.executeSql<PatientTarget>(
    `SELECT DISTINCT g.id AS goalId, definition.id AS planDefGoalId,
       COALESCE(g.msemr_name, '') AS description
     FROM msemr_careplan cp
     JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
     JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     LEFT JOIN ${DEFINITION} definition ON definition.id = g.kvt_Instantiatescanonical_id
     WHERE ${carePlanScopeSql(episodeOfCareId)}
       AND (definition.kvt_careplandefinitionconcept_id = ? OR g.kvt_Instantiatescanonical_id = ?)
     ORDER BY description, g.id`,
    [...carePlanScopeParams(learnerId, episodeOfCareId), goalConceptId, definitionId],
  );
}

export async function listUserCopiesOfSystemDefinitions(
  goalConceptId: string,
  authorId: string,
): Promise<UserCopyOfDefinition[]> {
  // Only copies whose source belongs to the system contact are returned. The source itself may be
  // deleted by now, since just the copy has to be live. EXISTS gives 0 or 1, which becomes the
  // boolean below.
  const rows = await databaseService.executeSql<
    Omit<UserCopyOfDefinition, 'isInstantiated'> & { uses: number }
  >(
    `SELECT source.id AS systemDefinitionId, copy.id AS definitionId,
       EXISTS (SELECT 1 FROM msemr_goal g WHERE g.kvt_Instantiatescanonical_id = copy.id) AS uses
     FROM ${DEFINITION} copy JOIN ${DEFINITION} source ON source.id = copy.kvt_derivesfrom_id
     WHERE copy.kvt_careplandefinitionconcept_id = ? AND lower(copy.kvt_author_id) = lower(?)
       AND lower(source.kvt_author_id) = '${SYSTEM_CONTACT_ID}' AND ${isLiveDefinitionSql('copy')}
     ORDER BY copy.id`,
    [goalConceptId, authorId],
  );
  return rows.map(({ uses, ...copy }) => ({ ...copy, isInstantiated: uses === 1 }));
}

export async function insertLibraryTargetDefinition(
  goalConceptId: string,
  name: string,
  authorId: string,
  generateIdFn: () => string,
): Promise<string> {
  const id = generateIdFn();
  await changeAndSend((tx) =>
    insertRow(tx, DEFINITION, id, {
      msemr_name: name,
      kvt_careplandefinitionconcept_id: goalConceptId,
      kvt_author_id: authorId,
      statuscode: ACTIVE_STATUS,
    }),
  );
  return id;
}

/** The author's own copy of a definition, with the configuration that new targets start with. */
export function copySystemTargetDefinition(copy: DefinitionCopy): Promise<string> {
  const { systemDefinitionId, newDefinitionId, authorId } = copy;
  // The definition and its details all get this one time.
  const now = isoToSqlDateTime(copy.nowIso);
  return changeAndSend(async (tx) => {
    const [source] = await tx.executeSql<SqlRow>(`SELECT * FROM ${DEFINITION} WHERE id = ?`, [
      systemDefinitionId,
    ]);
    // Thrown before the first insert, so that nothing of the copy has been written yet.
    if (!source) throw new Error(`copySystemTargetDefinition: no ${DEFINITION} ${systemDefinitionId}`);
    // The later keys win over the copied ones: the copy belongs to the new author, points to the
    // definition it was taken from even if that is a copy itself, and starts active whatever the
    // status of the source.
    await insertRow(
      tx,
      DEFINITION,
      newDefinitionId,
      {
        ...copiedFields(source),
        kvt_author_id: authorId,
        kvt_derivesfrom_id: systemDefinitionId,
        statuscode: ACTIVE_STATUS,
      },
      now,
    );
    const details = await tx.executeSql<SqlRow>(
      `SELECT * FROM ${DEFINITION_DETAIL} WHERE kvtemr_goalid_id = ? ORDER BY kvt_sequence, id`,
      [systemDefinitionId],
    );
    // A detail that stands there twice is copied once.
    const byId = new Map(details.map((detail) => [detailCopyId(newDefinitionId, detail), detail]));
    for (const [id, detail] of byId) {
      // Without the new parent the copied details would still hang on the source definition.
      const fields = { ...copiedFields(detail), kvtemr_goalid_id: newDefinitionId };
      await insertRow(tx, DEFINITION_DETAIL, id, fields, now);
    }
    return newDefinitionId;
  });
}

/** Null when there is no such definition. */
export async function loadLibraryTargetName(definitionId: string): Promise<string | null> {
  const [definition] = await databaseService.executeSql<{ name: string }>(
    `SELECT COALESCE(msemr_name, '') AS name FROM ${DEFINITION} WHERE id = ?`,
    [definitionId],
  );
  // A definition without a name gives an empty string, so null only means that there is no row.
  return definition?.name ?? null;
}

export function renameLibraryTarget(definitionId: string, name: string): Promise<void> {
  return changeAndSend(async (tx) => {
    // A false result is taken to mean that no row has this id, and the caller gets an error
    // instead of a rename that did nothing.
    if (await updateRow(tx, DEFINITION, definitionId, { msemr_name: name })) return;
    throw new Error(`renameLibraryTarget: no ${DEFINITION} ${definitionId}`);
  });
}

/** Takes it out of its author's list. It stays for the targets that were made from it. */
export function deleteLibraryTarget(definitionId: string): Promise<void> {
  return changeAndSend(async (tx) => {
    if (await updateRow(tx, DEFINITION, definitionId, { statuscode: DELETED_BY_USER_STATUS })) return;
    throw new Error(`deleteLibraryTarget: no ${DEFINITION} ${definitionId}`);
  });
}

/**
 * An id that is null, missing or empty drops its condition; without both, the live definitions of
 * all goals and authors are listed. `fetchTargetsForGoal` therefore needs a real user id to stay
 * limited to that user.
 */
function listDefinitions(goalConceptId?: string | null, authorId?: string | null): Promise<DefinitionRow[]> {
  // Placeholders and parameters are left out by the same test and must stay in step: with no goal
  // and the author 'u1' there is one placeholder and the list ['u1']. The form of measure comes
  // from the first detail that has one: its code or, when that is empty, the detail's text.
  return databaseService.executeSql<DefinitionRow>(
    `SELECT definition.id, definition.msemr_name AS description, definition.kvt_author_id AS authorId,
       definition.kvt_discriminativestimulus AS sdInstructions, definition.kvt_instructions AS instructions,
       definition.kvt_requiredmaterial AS requiredMaterial,
       (SELECT COALESCE(NULLIF(measure.msemr_code, ''), detail.kvtemr_detailtext) FROM ${DEFINITION_DETAIL} detail
        JOIN msemr_codeableconcept measure ON measure.id = detail.msemr_goalmeasure_id
        WHERE detail.kvtemr_goalid_id = definition.id AND ${formOfMeasureConceptSql('measure')}
        ORDER BY detail.kvt_sequence, detail.id LIMIT 1) AS formOfMeasure
     FROM ${DEFINITION} definition
     WHERE ${isLiveDefinitionSql('definition')}
       ${goalConceptId ? 'AND definition.kvt_careplandefinitionconcept_id = ?' : ''}
       ${authorId ? 'AND lower(definition.kvt_author_id) = lower(?)' : ''}
     ORDER BY definition.msemr_name COLLATE NOCASE, definition.id`,
    [goalConceptId, authorId].flatMap((value) => value || []),
  );
}

/**
 * In lower case, because `copiedFields` compares column names that way. Columns not named here are
 * copied, so one whose value must differ from row to row has to be added or overwritten.
 */
const OWN_FIELDS = new Set(['id', ...BOOKKEEPING_COLUMNS.map(([name]) => name.toLowerCase())]);

/** Everything but what belongs to the record itself. */
export const copiedFields = (row: SqlRow): RowFields =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !OWN_FIELDS.has(column.toLowerCase())));

/** The same on every device that makes this copy. */
function detailCopyId(definitionId: string, detail: SqlRow): string {
  // The first that isn't null, so 0 and an empty text count as values.
  const value =
    detail.kvtemr_detailtext ??
    detail.kvtemr_detailinteger ??
    detail.kvtemr_detailboolean ??
    detail.kvt_detailcode_id;
  // For definition d1, measure m1, sequence 2 and the integer 5 the key is 'd1|m1|2|5'; without a
  // sequence it is 'd1|m1||5', so the other parts keep their places. Other parts or another order
  // would give other ids, and devices that differ in this would store the same detail twice.
  const parts = [definitionId, detail.msemr_goalmeasure_id, detail.kvt_sequence, value];
  return generateIdFromValue(parts.map((part) => String(part ?? '')).join('|'));
}
