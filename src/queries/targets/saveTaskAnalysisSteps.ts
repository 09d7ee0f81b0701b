// Writes the steps of a task analysis and how they are chained. A step keeps its row when it is renamed or moved: the
// answers of earlier trials name the row.
import { GOALTARGET_MEASURE_TA_CHAINING } from '../../config/measures';
import { isTaChained, TA_CHAINING_LABELS } from '../../config/taskAnalysis';
import { combineGuidsStrict, generateId } from '../../ground/ids/ids';
import { changedFields } from '../../shared/edits/mergeEdit';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { STEP_MEASURE_CODE } from '../clinicalSql';
import { changeAndSend, deleteRow, insertRow, type QueuedWriter, sqlNow, updateRow } from '../queuedWrites';
import { findTargetLearnerId } from './findTargetLearnerId';
import { writeConditionChange } from './insertConditionChange';
import { requireTarget } from './requireTarget';
import { measureConceptId } from './saveTargetSettings';

export interface EditedStep {
  /** Null for a new step. */
  readonly id: string | null;
  readonly text: string;
}

export interface ChainingSettings {
  /** A chaining code. */
  readonly chaining: number;
  /** Counts only while the task is chained; null for all steps. */
  readonly stepsTaught: number | null;
}

export interface TaskAnalysisEdit {
  readonly steps: readonly EditedStep[];
  readonly chaining: ChainingSettings;
}

/**
 * Writes only how `edited` differs from what the user was shown: colleagues may have changed other steps meanwhile, and a
 * step rule what is taught. A new chaining also becomes an entry of the target's history, from which its scores count anew.
 */
export function saveTaskAnalysisSteps(
  targetId: string,
  { steps, chaining }: TaskAnalysisEdit,
  { steps: shownSteps, chaining: shownChaining }: TaskAnalysisEdit,
): Promise<void> {
  return changeAndSend(async (tx) => {
    // Must precede the steps and the chaining, which would otherwise be written for a target that
    // is gone.
    await requireTarget(tx, targetId);
    const now = sqlNow();
    await writeSteps(tx, targetId, steps, shownSteps, now);
    // Only the chaining fields that the user changed are passed on; `writeChaining` takes the
    // others from the database.
    await writeChaining(tx, targetId, changedFields(shownChaining, chaining), now);
  });
}

/** Colleagues may have recorded answers to it since the user looked. */
async function removeStep(tx: QueuedWriter, id: string): Promise<void> {
  // One answer is enough to keep the row, because the answer refers to it by id. The error ends
  // the whole save instead of skipping this step.
  const answers = await tx.executeSql(
    'SELECT 1 FROM kvt_goaltargetobservation WHERE kvt_goaltarget_id = ? LIMIT 1',
    [id],
  );
  if (answers.length > 0) throw new Error(`The step ${id} has recorded answers`);
  await deleteRow(tx, 'kvtemr_goaltarget', id);
}

/** The steps of a library target, on which nothing was recorded, as part of the caller's transaction. */
export async function writeLibrarySteps(
  tx: QueuedWriter,
  definitionId: string,
  names: readonly string[],
): Promise<void> {
  const table = 'msemr_plandefinitiongoaltarget';
  const measureId = await measureConceptId(tx, STEP_MEASURE_CODE);
  const stored = await tx.executeSql<StoredStep>(
    `SELECT step.id, step.kvtemr_detailtext AS text, step.kvt_sequence AS sequence FROM ${table} step
     JOIN msemr_codeableconcept measure ON measure.id = step.msemr_goalmeasure_id
     WHERE step.kvtemr_goalid_id = ? AND ${sqlLowerIn('measure.msemr_code', [STEP_MEASURE_CODE])}
     ORDER BY step.kvt_sequence, step.id`,
    [definitionId],
  );
  // Library steps are matched by position, not by id. With A, B, C stored and the names A, C
  // given, the third row is deleted and the second is renamed to C. This is possible only because
  // no answers refer to these rows.
  for (const { id } of stored.slice(names.length)) await deleteRow(tx, table, id);
  for (const [index, name] of names.entries()) {
    const known = stored[index];
    const fields = { kvtemr_detailtext: name, kvt_sequence: index + 1 };
    if (!known) {
      const owner = { kvtemr_goalid_id: definitionId, msemr_goalmeasure_id: measureId };
      await insertRow(tx, table, generateId(), { ...owner, kvtemr_detailtype: 'Text', ...fields });
    } else if (known.text !== name || known.sequence !== index + 1) {
      // Reached only when the text or the place differs, so saving the same names again updates no
      // row.
      await updateRow(tx, table, known.id, fields);
    }
  }
}

interface StoredStep {
  readonly id: string;
  readonly text: string | null;
  readonly sequence: number | null;
}

async function writeSteps(
  tx: QueuedWriter,
  targetId: string,
  steps: readonly EditedStep[],
  shownSteps: readonly EditedStep[],
  now: string,
): Promise<void> {
  const stored = await tx.executeSql<Omit<StoredStep, 'text'>>(
    `SELECT step.id, step.kvt_sequence AS sequence FROM kvtemr_goaltarget step
     JOIN msemr_codeableconcept measure ON measure.id = step.kvtemr_measure_id
     WHERE step.kvtemr_goalid_id = ? AND ${sqlLowerIn('measure.msemr_code', [STEP_MEASURE_CODE])}
     ORDER BY step.kvt_sequence, step.id`,
    [targetId],
  );
  // New steps get their id before anything is compared, so that the order and the membership below
  // can be worked out on ids alone.
  const edited = steps.map(({ id, text }) => ({ id: id ?? generateId(), text }));
  const editedIds = edited.map(({ id }) => id);
  const shownIds = shownSteps.flatMap(({ id }) => id ?? []);
  const storedIds = stored.map(({ id }) => id);
  // Compares the whole lists, so an added or removed step counts as a new order too. After a mere
  // renaming it is true, and the stored places stay as they are, even if a colleague has moved
  // steps since.
  const isSameOrder = editedIds.join() === shownIds.join();
  // Keeps new steps and those that are still stored. A step that was shown but has been removed by
  // a colleague since is dropped here, or it would be inserted again.
  const present = editedIds.filter((id) => !shownIds.includes(id) || storedIds.includes(id));
  const addedByOthers = storedIds.filter((id) => !shownIds.includes(id));
  // Steps that the user never saw go to the end. With A, B, C shown, A, B, C, D stored and C, A
  // and a new N edited, this gives C, A, N, D: B is removed, and the places run from 1 for C to 4
  // for D.
  const ids = [...present, ...addedByOthers];
  for (const id of storedIds) if (!ids.includes(id)) await removeStep(tx, id);
  const measureId = await measureConceptId(tx, STEP_MEASURE_CODE);
  for (const [index, id] of ids.entries()) {
    const sequence = index + 1;
    const known = stored.find((step) => step.id === id);
    const text = edited.find((step) => step.id === id)?.text;
    const shownText = shownSteps.find((step) => step.id === id)?.text;
    // Shown steps that are no longer stored were left out above, so what isn't known here is new
    // and has a text in `edited`.
    if (!known) {
      const owner = { kvtemr_goalid_id: targetId, kvtemr_measure_id: measureId, kvtemr_detailtype: 'Text' };
      const fields = { ...owner, kvtemr_detailtext: text, kvt_sequence: sequence };
      await insertRow(tx, 'kvtemr_goaltarget', id, fields, now);
      continue;
    }
    // A colleague's added step has neither an edited nor a shown text. Both are undefined and
    // therefore equal, so its text is left alone and at most its place changes. A step that the
    // user didn't rename likewise keeps whatever text is stored now.
    const fields = {
      ...(text !== shownText && { kvtemr_detailtext: text }),
      ...(!isSameOrder && known.sequence !== sequence && { kvt_sequence: sequence }),
    };
    if (Object.keys(fields).length > 0) await updateRow(tx, 'kvtemr_goaltarget', id, fields, now);
  }
}

async function writeChaining(
  tx: QueuedWriter,
  targetId: string,
  changes: Partial<ChainingSettings>,
  now: string,
): Promise<void> {
  // The user changed nothing about the chaining, so a colleague's newer setting stays.
  if (Object.keys(changes).length === 0) return;
  const [stored] = await tx.executeSql<{ id: string; chaining: number | null; taught: number | null }>(
    `SELECT id, kvtemr_detailinteger AS chaining, kvtemr_detailquantity AS taught FROM kvtemr_goaltarget
     WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ? ORDER BY kvt_sequence, id LIMIT 1`,
    [targetId, GOALTARGET_MEASURE_TA_CHAINING],
  );
  // A target without a chaining row counts as having code 0 and no number of steps, so choosing
  // just that creates no row.
  const before = { chaining: stored?.chaining ?? 0, stepsTaught: stored?.taught ?? null };
  // Changes are laid over what is stored now, not over what was shown. If the user sets the steps
  // from 2 to 3 while a colleague changes the chaining code, the result has the colleague's code
  // with 3 steps, or with null if that code isn't a chained one.
  const { chaining, stepsTaught } = { ...before, ...changes };
  const taught = isTaChained(chaining) ? stepsTaught : null;
  // A colleague may already have stored the same result. Leaving here avoids a second write and a
  // second history entry.
  if (chaining === before.chaining && taught === before.stepsTaught) return;
  const fields = { kvtemr_detailinteger: chaining, kvtemr_detailquantity: taught };
  if (stored) {
    await updateRow(tx, 'kvtemr_goaltarget', stored.id, fields, now);
  } else {
    const id = combineGuidsStrict(targetId, GOALTARGET_MEASURE_TA_CHAINING);
    const owner = { kvtemr_goalid_id: targetId, kvtemr_measure_id: GOALTARGET_MEASURE_TA_CHAINING };
    await insertRow(
      tx,
      'kvtemr_goaltarget',
      id,
      { ...owner, kvtemr_detailtype: 'WholeNumber', ...fields },
      now,
    );
  }
  // A different number of steps taught updates the row above but makes no history entry; only a
  // new chaining code does.
  if (chaining === before.chaining) return;
  await writeConditionChange(tx, {
    targetId,
    patientId: await findTargetLearnerId(targetId, tx),
    label: TA_CHAINING_LABELS[chaining] ?? '',
    dateIso: new Date().toISOString(),
  });
}
