// The two lines with which an automatic change goes to the server, and the rows that they become here once the server
// has taken both.
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { LIFECYCLE_STATUS_OPTIONS } from '../../../config/optionSets';
import { noteDelivery } from '../../../database/base/deliveryWatch';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRow, SqlRunner, SqlTransaction, SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { parseDirtyFields } from '../../../database/queue/mergePendingChange';
import { sqlNow } from '../../../queries/queuedWrites';
import { normalizeEtag } from '../../../shared/ids/entityTags';
import { GOAL_STATUS_OPTIONS } from '../../../shared/targets/goalStatus';
import { codeOfLabel } from '../../../shared/text/optionLabels';
import type { PushResult } from '../../http/pushLines';
import { rowVersionFromEtag } from '../../sync/push/platform/brevanPushRoute';
import type { AutomaticStepChange } from '../steps/evaluateStepRules';
import type { AutomaticPhaseChange } from './evaluatePhaseRules';
import { readPhaseInForce } from './lifecycleActivities';
import type { PendingPhaseChange, UpsertLine } from './pendingPhaseChanges';

const TARGET_TABLE = 'msemr_goal';
const CHAINING_TABLE = 'kvtemr_goaltarget';
const HISTORY_TABLE = 'kvt_goallifecycleactivity';

/**
 * Builds the change without sending or storing it. An unknown phase, or one without a stored code,
 * throws before the target is read, so no half-filled line can come of it.
 */
export async function phaseChangeRecord(change: AutomaticPhaseChange): Promise<PendingPhaseChange> {
  const option = GOAL_STATUS_OPTIONS.find(({ value }) => value === change.to);
  const status = codeOfLabel(option?.dbValue, LIFECYCLE_STATUS_OPTIONS);
  if (!option || status === undefined) throw new Error(`phaseChangeRecord: no stored phase "${change.to}"`);
  const { achievementStatusId } = option;
  const target = await readRow(TARGET_TABLE, change.targetId);
  // The activity's id doubles as the id of the pending record, so storing the same change again
  // replaces its row instead of adding a second.
  return {
    id: change.historyRowId,
    targetId: change.targetId,
    goal: changedLine(TARGET_TABLE, change.targetId, target, {
      kvtemr_lifecyclestatus: status,
      kvtemr_achievementstatus_id: achievementStatusId,
    }),
    history: historyLine(change, status, { kvt_achievementstatus_id: achievementStatusId }),
    attempts: 0,
    restartPrompt: false,
  };
}

/** The target stays in its phase, which the activity repeats; null when it has none. */
export async function stepChangeRecord(change: AutomaticStepChange): Promise<PendingPhaseChange | null> {
  const chainingRow = await readRow(CHAINING_TABLE, change.chainingRowId);
  // The phase is asked of readPhaseInForce and not of the target's own row, which can hold another
  // one: with OnHold there, the activity may still have to say Active.
  const phase = await readPhaseInForce(change.targetId);
  const status = codeOfLabel(phase?.status, LIFECYCLE_STATUS_OPTIONS);
  if (status === undefined) return null;
  // With || an empty id becomes null too, and the spread below then leaves the column out of the
  // line.
  const achievementStatusId = phase?.achievementStatusId || null;
  return {
    id: change.historyRowId,
    targetId: change.targetId,
    goal: changedLine(CHAINING_TABLE, change.chainingRowId, chainingRow, {
      kvtemr_detailquantity: change.to,
    }),
    history: historyLine(change, status, {
      ...(achievementStatusId && { kvt_achievementstatus_id: achievementStatusId }),
      kvt_stepstaught: change.to,
    }),
    attempts: 0,
    restartPrompt: change.restartPrompt,
  };
}

/** Another device made the same change, and a pull has brought it. */
export async function isRecordedLocally({ id }: PendingPhaseChange): Promise<boolean> {
  return (await readRow(HISTORY_TABLE, id)) !== undefined;
}

/**
 * Takes the runner so that writeAcceptedChange can ask inside its own transaction, where a
 * deletion made during the push already shows.
 */
export async function isTargetHere(db: SqlRunner, { targetId }: PendingPhaseChange): Promise<boolean> {
  const ids = idInAnyCase(targetId);
  return (await db.executeSql(`SELECT 1 FROM ${TARGET_TABLE} WHERE id ${IN_ID_LIST}`, [ids])).length > 0;
}

/** The server has recorded a change that was not made. */
export const takeBackActivity = (tx: SqlTransaction, { history }: PendingPhaseChange): Promise<void> =>
  tx.enqueueChange(HISTORY_TABLE, history.id, 'delete');

/** Nothing is queued: the server holds both rows. */
export async function writeAcceptedChange(
  tx: SqlTransaction,
  change: PendingPhaseChange,
  goalAnswer: PushResult,
  historyAnswer: PushResult,
): Promise<void> {
  const { goal, history } = change;
  if (!(await isTargetHere(tx, change))) {
    // It was deleted while the change was on the wire, and its deletion doesn't know of this activity.
    await takeBackActivity(tx, change);
    return;
  }
  noteDelivery(goal.t, goal.id);
  const now = sqlNow();
  // The line carries the phase as a code while the local column holds its label; an unknown code
  // becomes null.
  const status = LIFECYCLE_STATUS_OPTIONS[Number(history.row.kvt_lifecyclestatus)] ?? null;
  const achievementStatusId = (history.row.kvt_achievementstatus_id as string | null) ?? null;
  // The table of the goal line tells the two kinds of change apart: a change of steps writes just
  // the quantity, a change of phase writes status and achievement together.
  const values: SqlRow =
    goal.t === CHAINING_TABLE
      ? { kvtemr_detailquantity: goal.row.kvtemr_detailquantity as number }
      : { kvtemr_lifecyclestatus: status, kvtemr_achievementstatus_id: achievementStatusId };
  const version = normalizeEtag(goalAnswer.version);
  // An unsent edit of one of these columns holds all of them back, yet the new version is still
  // stored, so that the waiting edit builds on the row as the server now has it. If the answer has
  // no version, the old one stays.
  await updateRow(tx, goal, {
    ...((await hasUnsentEdit(tx, goal, Object.keys(values))) ? {} : values),
    ...(version && { version }),
    UpdatedAt: now,
  });

  const activity: SqlRow = {
    id: history.id,
    kvt_goal_id: history.row.kvt_goal_id as string,
    kvt_lifecyclestatus: status,
    kvt_changedon: history.row.kvt_changedon as string,
    kvt_changedby_id: SYSTEM_CONTACT_ID,
    kvt_achievementstatus_id: achievementStatusId,
    kvt_phasechangecriteria_id: history.row.kvt_phasechangecriteria_id as string,
    kvt_stepstaught: (history.row.kvt_stepstaught as number | undefined) ?? null,
    version: normalizeEtag(historyAnswer.version),
    statecode: 'Active',
    Deleted: 0,
    CreatedAt: now,
    UpdatedAt: now,
  };
  // Names and values come from the same object, so their orders match. REPLACE lets an activity
  // that is here already be written again under its id.
  const columns = Object.keys(activity);
  await tx.executeSql(
    `INSERT OR REPLACE INTO ${HISTORY_TABLE} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(activity),
  );
  // An earlier refusal may still have it taken back.
  await tx.executeSql(`DELETE FROM __pending_changes WHERE tableName = ? AND recordId ${IN_ID_LIST}`, [
    HISTORY_TABLE,
    idInAnyCase(history.id),
  ]);
}

/**
 * The base is the version that the row had here when the change was built, which lets the server
 * notice that somebody changed the row since and answer with a conflict.
 */
const changedLine = (
  t: string,
  id: string,
  before: SqlRow | undefined,
  row: UpsertLine['row'],
): UpsertLine => ({ t, op: 'upsert', id, base: rowVersionFromEtag(before?.version), row });

function historyLine(
  { targetId, ruleId, changedOn, historyRowId }: AutomaticPhaseChange | AutomaticStepChange,
  status: number,
  more: UpsertLine['row'],
): UpsertLine {
  // The base is null because the activity goes out as a new row. The columns in more come last and
  // would override others of the same name.
  return {
    t: HISTORY_TABLE,
    op: 'upsert',
    id: historyRowId,
    base: null,
    row: {
      kvt_goal_id: targetId,
      kvt_lifecyclestatus: status,
      kvt_changedon: changedOn,
      kvt_changedby_id: SYSTEM_CONTACT_ID,
      kvt_phasechangecriteria_id: ruleId,
      ...more,
    },
  };
}

/**
 * The table goes into the SQL text as it is, so it has to be one of the constants above. The
 * result is undefined when no row matches.
 */
async function readRow(table: string, id: string): Promise<SqlRow | undefined> {
  const [row] = await databaseService.executeSql(`SELECT * FROM ${table} WHERE id ${IN_ID_LIST}`, [
    idInAnyCase(id),
  ]);
  return row;
}

/**
 * Placeholders are filled by position: the values in the order of their assignments, then the id.
 * Without a value the SET clause would be empty; the caller passes at least UpdatedAt.
 */
async function updateRow(tx: SqlTransaction, { t, id }: UpsertLine, values: SqlRow): Promise<void> {
  const assignments = Object.keys(values).map((column) => `${quoteIdentifier(column)} = ?`);
  const params: SqlValue[] = [...Object.values(values), idInAnyCase(id)];
  await tx.executeSql(`UPDATE ${t} SET ${assignments.join(', ')} WHERE id ${IN_ID_LIST}`, params);
}

/** What the user changed since, and has not sent, stays as it is. */
async function hasUnsentEdit(
  tx: SqlTransaction,
  { t, id }: UpsertLine,
  columns: readonly string[],
): Promise<boolean> {
  const queued = await tx.executeSql<{ dirtyFields: string | null }>(
    `SELECT dirtyFields FROM __pending_changes WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
    [t, idInAnyCase(id)],
  );
  return queued.some(({ dirtyFields }) => {
    const edited = parseDirtyFields(dirtyFields);
    // When parseDirtyFields gives no list, the queued change counts as touching these columns, so
    // in doubt the user's edit wins. A queued kvtemr_detailquantity holds a change of steps back;
    // a queued msemr_name doesn't hold back a change of phase.
    return !edited || edited.some((field) => columns.includes(field));
  });
}
