// Merges a refused change with the server's row column by column and sends the result once.

import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRecordById, updateRecordVersion } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';
import { recordMerge, reportMerge } from '../conflictReports/reportMerge';
import { getColumnMap, getColumnTypes } from '../pull/writes/columnMaps';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { rebaseFor } from '../push/rows/rebaseFor';
import { changedColumnsOf, dirtyColumnsOf } from '../push/rows/rowChanges';
import { conflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { applyPropertyGroups } from './applyPropertyGroups';
import { collectPropertyConflicts } from './collectPropertyConflicts';
import { hasAllComparableColumns, hasComparableColumn, type ValueEquals } from './compareValues';
import { isKeptWithoutBase } from './isKeptWithoutBase';
import { serverRowToLocal } from './localForm';
import { localFormEquals } from './localFormEquals';
import { type Merge, type MergeResult, removeQueueRow } from './Merge';
import { mergeObservationState } from './mergeObservationState';
import { earlierSentValues, ownValuesIn } from './ownValues';
import type { PropertyConflict } from './PropertyConflict';
import { hasPropertyGroups } from './propertyGroups';
import { lowerCased } from './rowFields';
import type { ConflictResolution } from './sendAgain';
import { sendMerged } from './sendMerged';
import { type MergedWrite, writeMergedRow } from './writeMergedRow';

export interface MergeOptions {
  /** The local row as the push sent it, when it isn't to be read again. */
  localValues?: SqlRow;
  /** Filled with what the merge made of the local row as it was sent. */
  mergedValues: SqlRow;
  /** The server's row that the last merge of this change took in, when the server had moved on before it arrived. */
  mergedOnto?: ServerRecord;
}

const log = logger.child('Sync');

export async function mergeByPropertyGroups(
  attempt: RowAttempt,
  serverItem: ServerRecord,
  { localValues: givenValues, mergedValues, mergedOnto }: MergeOptions,
): Promise<MergeResult> {
  const { tableName: table, recordId, operation, dirtyFields } = attempt.change;
  const local = await getRecordById(table, recordId);
  if (!local) {
    log.warn(
      `[sync] property-groups conflict: ${table}/${recordId} no longer exists locally — removing pending change`,
    );
    await removeQueueRow(attempt);
    return true;
  }
  const isGrouped = hasPropertyGroups(table);
  if (!isGrouped && local.version === serverItem.version) return null;

  const localValues = givenValues ? { ...givenValues, ...mergedValues } : local;
  let dirty = dirtyColumnsOf(dirtyFields) ?? (await databaseService.getDirtyFields(table, recordId));
  const columnMap = await getColumnMap(table);
  const equals = localFormEquals(table, getColumnTypes(table));
  const base = await readBaseRow(attempt, serverItem, equals, mergedOnto);
  if (!base) {
    conflictOutcomeTelemetry.noteNoBaseConflict(table, operation);
    // Another device has created the same row: what this one knows nothing of is the other's.
    if (!isGrouped && operation === 'insert') dirty ??= filledColumns(localValues);
    if (!isGrouped && !dirty) return null;
  }
  const only = new Set(columnMap.keys());
  if (!hasComparableColumn(serverItem, only)) {
    log.info(
      `[sync] property-groups conflict: 412 body for ${table}/${recordId} carries no comparable field — falling through`,
    );
    return null;
  }
  const conflicts = findConflicts(localValues, serverItem, { table, only, dirty, equals, base });
  if (base || dirty?.has(VALUE_TEXT_COLUMN)) {
    const sent = earlierSentValues(attempt.change);
    const state = mergeObservationState(table, { local: localValues, server: serverItem, base, sent });
    for (const conflict of conflicts) {
      const value = state[conflict.propertyName.toLowerCase()];
      if (value !== undefined) conflict.updateValue(value);
    }
  }
  const flagsSource = base ? 'base' : dirty ? 'dirtyFields' : 'none';
  const merge: Merge = { attempt, serverItem, localValues, base, conflicts, equals, flagsSource };
  const changed = changedColumnsOf(attempt.change, localValues);
  const isSame = conflicts.length === 0 && hasAllComparableColumns(serverItem, changed, only);
  return isSame ? settleWithoutPush(merge) : resolveAndSend(merge, mergedValues);
}

interface Comparison {
  table: string;
  /** The table's columns, in lower case like those that the user changed. */
  only: ReadonlySet<string>;
  dirty: ReadonlySet<string> | null;
  equals: ValueEquals;
  base: SqlRow | null;
}

function findConflicts(
  localValues: SqlRow,
  serverItem: ServerRecord,
  { table, only, dirty, equals, base }: Comparison,
): PropertyConflict[] {
  // The answer may hold a part of the row: it says nothing about the columns that it leaves out.
  const answered = new Set(Object.keys(lowerCased(serverItem)).filter((column) => only.has(column)));
  const conflicts = collectPropertyConflicts(localValues, serverItem, {
    dirtyFields: dirty,
    equals,
    only: answered,
    base,
  });
  if (base || hasPropertyGroups(table)) return conflicts;
  for (const conflict of conflicts) if (isKeptWithoutBase(table, conflict, dirty)) conflict.takeLocal();
  return conflicts;
}

/** The server's row as this device last knew it: when the local change began, or from what it has sent since. */
async function readBaseRow(
  { change }: RowAttempt,
  serverItem: ServerRecord,
  equals: ValueEquals,
  mergedOnto: ServerRecord | undefined,
): Promise<SqlRow | null> {
  const { tableName: table, recordId, operation } = change;
  const queued = await databaseService.getConflictBase(table, recordId);
  const isWhole = queued !== null && 'id' in queued;
  // A new row has no base but what was sent of it before.
  const base = isWhole ? queued : operation === 'insert' ? earlierSentValues(change)[0] : undefined;
  if (!base) return null;
  const onto = mergedOnto ? await serverRowToLocal(table, mergedOnto) : {};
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
  const version = versionOf(serverItem);
  if (version !== null) {
    await stampVersion(attempt, version, (error) =>
      log.debug(`[sync] property-groups conflict: could not stamp version for ${table}/${recordId}:`, error),
    );
  }
  const record = { ...(base ?? localValues), ...(await serverRowToLocal(table, serverItem)) };
  await removeQueueRow(attempt, rebaseFor(table, record, version));
  return true;
}

async function resolveAndSend(merge: Merge, mergedValues: SqlRow): Promise<MergeResult> {
  const { attempt, serverItem, localValues, conflicts } = merge;
  const { tableName: table, recordId } = attempt.change;
  applyPropertyGroups(table, conflicts);
  const write = await writeResolution(merge);
  reportMerge(merge);
  if (write.outcome === 'written') {
    Object.assign(mergedValues, write.savedMeanwhile, write.written);
    await recordMerge(merge, write.written);
  }
  if (write.outcome === 'rowTaken') return 'ROW_TAKEN';
  const version = versionOf(serverItem);
  if (version === null) {
    log.info(
      `[sync] property-groups: no server version for ${table}/${recordId} — falling through to generic resolution`,
    );
    return null;
  }
  if (write.outcome === 'notWritten') return false;
  if (write.outcome === 'settledMeanwhile') {
    log.info(
      `[sync] property-groups conflict: ${table}/${recordId} was settled by a later push — nothing to resolve`,
    );
    return true;
  }
  await stampVersion(attempt, version, (error) =>
    log.warn(`[sync] property-groups conflict: could not update version for ${table}/${recordId}:`, error),
  );
  mergedValues.version = version;
  if (!(await getRecordById(table, recordId))) {
    log.warn(
      `[sync] property-groups conflict: ${table}/${recordId} missing after merge — removing pending change`,
    );
    await removeQueueRow(attempt);
    return true;
  }
  // What the user saved meanwhile is another change: it goes out with the next push.
  return sendMerged(merge, { ...localValues, ...mergedValues }, version);
}

async function writeResolution({ attempt, serverItem, localValues, conflicts }: Merge): Promise<MergedWrite> {
  const { tableName: table, recordId } = attempt.change;
  const columnMap = await getColumnMap(table);
  if (columnMap.size === 0) {
    log.debug(`[sync] property-groups merge: no schema for ${table} — resolution not written locally`);
    return { outcome: 'written', written: {}, savedMeanwhile: {} };
  }
  const resolved = conflicts
    .filter(({ handled }) => handled)
    .map(({ propertyName, resolvedValue }) => [propertyName.toLowerCase(), resolvedValue ?? null]);
  const serverValues = Object.entries(serverItem).map(([key, value]) => [key.toLowerCase(), value]);
  const merged = Object.fromEntries([...serverValues, ...resolved]);
  const { id: _id, version: _version, ...values } = await serverRowToLocal(table, merged);
  try {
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
    if (error instanceof SyncCancelledError) throw error;
    log.warn(`[sync] property-groups merge DB write failed for ${table}/${recordId}:`, errorMessage(error));
    return { outcome: 'notWritten' };
  }
}

async function stampVersion(
  { change, context }: RowAttempt,
  version: string,
  onFailure: (error: unknown) => void,
): Promise<void> {
  try {
    await updateRecordVersion(change.tableName, change.recordId, version, context.beforeWrite);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    onFailure(error);
  }
}

const filledColumns = (row: SqlRow): ReadonlySet<string> =>
  new Set(Object.keys(row).flatMap((column) => ((row[column] ?? null) === null ? [] : column.toLowerCase())));

const versionOf = ({ version }: ServerRecord): string | null =>
  typeof version === 'string' ? version : null;
