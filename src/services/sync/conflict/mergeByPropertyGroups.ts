// Merges a refused change with the server's row column by column and sends the result once.

import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRecordById, updateRecordVersion } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';
import { reportMerge } from '../conflictReports/reportMerge';
import { columnsKeptOverNull } from '../pull/owed/columnsKeptOverNull';
import { getColumnMap, getColumnTypes } from '../pull/writes/columnMaps';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { rebaseFor } from '../push/rows/rebaseFor';
import { changedColumnsOf, dirtyColumnsOf } from '../push/rows/rowChanges';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { applyPropertyGroups } from './applyPropertyGroups';
import { collectPropertyConflicts } from './collectPropertyConflicts';
import { hasAllComparableColumns, hasComparableColumn, type ValueEquals } from './compareValues';
import { serverRowToLocal } from './localForm';
import { localFormEquals } from './localFormEquals';
import type { Merge, MergeResult, VersionedRow } from './Merge';
import { mergeObservationState } from './mergeObservationState';
import { earlierSentValues, ownValuesIn } from './ownValues';
import type { PropertyConflict } from './PropertyConflict';
import { hasPropertyGroups } from './propertyGroups';
import { removeQueueRow } from './removeQueueRow';
import { lowerCased } from './rowFields';
import type { ConflictResolution } from './sendAgain';
import { sendMerged } from './sendMerged';
import { type MergedWrite, writeMergedRow } from './writeMergedRow';

const log = logger.child('Sync');

/** `mergedOnto`: the server's row that the last merge of this change took in, when the server had moved on by then. */
export async function mergeByPropertyGroups(
  attempt: RowAttempt,
  serverItem: VersionedRow,
  mergedOnto: ServerRecord | null,
): Promise<MergeResult> {
  const { tableName: table, recordId, operation, dirtyFields } = attempt.change;
  const local = await getRecordById(table, recordId);
  if (!local) {
    log.warn(
      `[sync] property-groups conflict: ${table}/${recordId} no longer exists locally — removing pending change`,
    );
    // Without a local row there is nothing to merge or send. The queued change goes, and true
    // reports the conflict as settled.
    await removeQueueRow(attempt);
    return true;
  }
  const isGrouped = hasPropertyGroups(table);
  // A result of null hands the refusal back undecided. Equal versions give no sign that the server
  // has moved on, which ends the matter for a table without property groups; a grouped table goes
  // on regardless.
  if (!isGrouped && local.version === serverItem.version) return null;

  // The merge works on the row as the attempt holds it, even if the user has saved since.
  // writeMergedRow later gets these same values as readRowBefore, to tell such a save from what
  // was merged.
  const localValues = attempt.content ?? local;
  let dirty = dirtyColumnsOf(dirtyFields);
  // The keys are compared with lower-cased names of the server's row further down, so they have to
  // be in lower case themselves.
  const columns = new Set((await getColumnMap(table)).keys());
  const equals = localFormEquals(table, getColumnTypes(table));
  const base = await readBaseRow(attempt, serverItem, equals, mergedOnto);
  if (!base) {
    conflictOutcomeTelemetry.noteNoBaseConflict(table, operation);
    // Another device has created the same row: what this one knows nothing of is the other's.
    if (!isGrouped && operation === 'insert') dirty ??= filledColumns(localValues);
    // With no base, no groups and no list of changed columns, nothing tells the user's changes
    // from somebody else's.
    if (!isGrouped && !dirty) return null;
  }
  if (!hasComparableColumn(serverItem, columns)) {
    log.info(
      `[sync] property-groups conflict: 412 body for ${table}/${recordId} carries no comparable field — falling through`,
    );
    return null;
  }
  // The answer may hold a part of the row: it says nothing about the columns that it leaves out.
  const only = new Set(Object.keys(lowerCased(serverItem)).filter((column) => columns.has(column)));
  const conflicts = collectPropertyConflicts(localValues, serverItem, { dirty, equals, only, base });
  if (!base && !isGrouped) keepWhatIsOpen(table, conflicts, dirty);
  // The text of an observation can be merged if its base is known or if the user changed the text
  // itself. Otherwise the conflicts stay as they were collected.
  if (base || dirty?.has(VALUE_TEXT_COLUMN)) {
    const sent = earlierSentValues(attempt.change);
    const state = mergeObservationState(table, { local: localValues, server: serverItem, base, sent });
    for (const conflict of conflicts) {
      const value = state[conflict.propertyName.toLowerCase()];
      // Null is a decision too, such as an empty text. Undefined means that the column wasn't
      // decided there, and its conflict is left alone.
      if (value !== undefined) conflict.updateValue(value);
    }
  }
  const flagsSource = base ? 'base' : dirty ? 'dirty_fields' : 'none';
  const merge: Merge = { attempt, serverItem, localValues, base, conflicts, equals, flagsSource };
  const changed = changedColumnsOf(attempt.change, localValues);
  // An empty list of conflicts isn't enough, since the answer may be a part of the row. If the
  // change touches two columns and the answer holds one of them with the same value, the other is
  // still unconfirmed and the change has to be sent.
  const isSame = conflicts.length === 0 && hasAllComparableColumns(serverItem, changed, columns);
  return isSame ? settleWithoutPush(merge) : resolveAndSend(merge);
}

/**
 * Without the row that the change began from nobody knows whether somebody else has changed what the user did; and a value
 * that the server lacks may never have reached it. Both stay as they are here.
 */
function keepWhatIsOpen(
  table: string,
  conflicts: readonly PropertyConflict[],
  dirty: ReadonlySet<string> | null,
): void {
  for (const conflict of conflicts) {
    const column = conflict.propertyName.toLowerCase();
    // Undefined and null both count as missing. The local value is kept for this reason only in
    // columns that the table lists; other columns are left to the later steps unless the user
    // changed them.
    const isMissingThere = (conflict.remoteValue ?? null) === null && columnsKeptOverNull(table).has(column);
    if (dirty?.has(column) || isMissingThere) conflict.takeLocal();
  }
}

/** The server's row as this device last knew it: when the local change began, or from what it has sent since. */
async function readBaseRow(
  { change }: RowAttempt,
  serverItem: ServerRecord,
  equals: ValueEquals,
  mergedOnto: ServerRecord | null,
): Promise<SqlRow | null> {
  const { tableName: table, recordId, operation } = change;
  const queued = await databaseService.getConflictBase(table, recordId);
  // A queued base without an id holds just some columns and can't stand for the server's row.
  const isWhole = queued !== null && 'id' in queued;
  // A new row has no base but what was sent of it before.
  const base = isWhole ? queued : operation === 'insert' ? earlierSentValues(change)[0] : undefined;
  if (!base) return null;
  const onto = mergedOnto ? await serverRowToLocal(table, mergedOnto) : {};
  // The order matters, as later parts win: the queued base, then the row that the last merge took
  // in, then this change's own values in the server's row, which must not pass for somebody
  // else's. With 1 in the base and 2 in the merged row, the column counts as 2.
  return { ...base, ...onto, ...ownValuesIn(serverItem, change, equals) };
}

async function settleWithoutPush({
  attempt,
  serverItem,
  localValues,
  base,
}: Merge): Promise<ConflictResolution> {
  const { tableName: table, recordId } = attempt.change;
  log.info(
    `[sync] property-groups conflict: nothing differs for ${table}/${recordId} — settling without a push`,
  );
  // The answer may leave columns out; these are filled from the base or, without one, from the
  // local values.
  const record = { ...(base ?? localValues), ...(await serverRowToLocal(table, serverItem)) };
  await removeQueueRow(attempt, rebaseFor(table, record, serverItem.version));
  return true;
}

async function resolveAndSend(merge: Merge): Promise<MergeResult> {
  const { attempt, serverItem, localValues, conflicts } = merge;
  const { change, context } = attempt;
  const { tableName: table, recordId } = change;
  const { version } = serverItem;
  // Has to run before the write, which reads the resolved value of each conflict.
  applyPropertyGroups(table, conflicts);
  const write = await writeResolution(merge);
  // The report comes before the outcomes are told apart, so a merge that wasn't written is
  // reported too, with null for the written values.
  await reportMerge(merge, write.outcome === 'written' ? write.written : null);
  if (write.outcome === 'rowTaken') return 'ROW_TAKEN';
  if (write.outcome === 'notWritten') return false;
  if (write.outcome === 'settledMeanwhile') {
    log.info(
      `[sync] property-groups conflict: ${table}/${recordId} was settled by a later push — nothing to resolve`,
    );
    return true;
  }
  try {
    await updateRecordVersion(table, recordId, version, context.beforeWrite);
  } catch (error) {
    // A cancelled sync has to stop here. Another failure is just logged, because the row sent
    // below carries the server's version anyway.
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] property-groups conflict: could not update version for ${table}/${recordId}:`, error);
  }
  // The row is read again because it may have been deleted during the awaits above; a merge for a
  // deleted row must not be sent.
  if (!(await getRecordById(table, recordId))) {
    log.warn(
      `[sync] property-groups conflict: ${table}/${recordId} missing after merge — removing pending change`,
    );
    await removeQueueRow(attempt);
    return true;
  }
  // What the user saved meanwhile is another change: it goes out with the next push.
  return sendMerged(merge, { ...localValues, ...write.savedMeanwhile, ...write.written, version });
}

async function writeResolution({ attempt, serverItem, localValues, conflicts }: Merge): Promise<MergedWrite> {
  const { tableName: table, recordId } = attempt.change;
  // An undefined result becomes null, so the column is written as empty.
  const resolved = conflicts.map(({ propertyName, resolvedValue }) => [propertyName, resolvedValue ?? null]);
  // Both sides are put in lower case so that a resolved value replaces the server's under one key.
  // 'Name' from the server and 'name' from a conflict would otherwise stand side by side.
  const merged = { ...lowerCased(serverItem), ...lowerCased(Object.fromEntries(resolved)) };
  try {
    // The id and the version are taken out of the values to write; resolveAndSend stores the
    // version in a step of its own.
    const { id: _id, version: _version, ...values } = await serverRowToLocal(table, merged);
    const server = await serverRowToLocal(table, serverItem);
    const write = await writeMergedRow(attempt, values, { readRowBefore: localValues, server });
    const saved = write.outcome === 'written' ? Object.keys(write.savedMeanwhile) : [];
    if (saved.length > 0) {
      log.note('[sync] property-groups merge left columns saved after the push read the row', {
        table,
        fields: saved,
      });
    }
    return write;
  } catch (error) {
    // Cancelling is passed on, while another error becomes 'notWritten', which resolveAndSend
    // turns into false without sending anything.
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] property-groups merge DB write failed for ${table}/${recordId}:`, errorMessage(error));
    return { outcome: 'notWritten' };
  }
}

/**
 * Takes the columns that hold a value as the changed ones of a new row: 5 in one column and null
 * in another gives just the first. Zero and an empty string count as values.
 */
const filledColumns = (row: SqlRow): ReadonlySet<string> =>
  new Set(Object.keys(row).flatMap((column) => ((row[column] ?? null) === null ? [] : column.toLowerCase())));
