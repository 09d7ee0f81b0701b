// Replaces the local row of a refused change with the server's copy; a row that the server has deleted goes. When that
// undoes an exclusion from analysis or a restore, the user is told which data point went back.

import type { PendingChange, SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { hasServerEtag } from '../../../../database/tables/pushColumns';
import { logger } from '../../../../ground/logger/logger';
import {
  exclusionTransitionBetween,
  isExcludedStatus,
  type ObservationState,
} from '../../../../queries/observations/exclusionStatus';
import { findValueTextKey } from '../../../../queries/observations/observationText';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { parseExclusionEvents } from '../../../../shared/observations/observationNotes';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { readRow } from '../../conflict/localForm';
import { editOf, keepOwnNarrative } from '../../conflict/sessionNarrative';
import { isDeletedRow } from '../../pull/requests/fetchReferencedRows';
import { getColumnMap, getColumnTypes } from '../../pull/writes/columnMaps';
import { markDroppedClinicalData } from '../../status/droppedClinicalData';
import {
  notifyDataPointChangeRefused,
  notifyDataPointReverted,
  postSyncNotice,
} from '../../status/syncNotices';
import type { RowPush } from '../PushContext';
import { lostTimesNotice } from './lostTimesNotice';
import {
  GONE_ON_SERVER,
  NO_SERVER_COPY,
  type RefusedCopy,
  readRefusedCopy,
  removeGoneRow,
  removeUnchangedRow,
  writeServerCopy,
} from './serverCopies';

const log = logger.child('Sync');

/**
 * The change leaves the queue in the transaction that puts the server's row in its place: should the app end in between, nothing
 * would ever bring that row. With `isNoticeHeld` the notice of dropped clinical data waits for what shows here.
 */
export async function takeServerCopy(
  { change, context }: RowPush,
  copy: RefusedCopy,
  isNoticeHeld = false,
): Promise<void> {
  const { tableName: table, recordId } = change;
  try {
    const row = copy ?? (await readRefusedCopy(table, recordId, context.signal));
    if (row === NO_SERVER_COPY) return;
    if (row === GONE_ON_SERVER || isDeletedRow(row)) {
      await followDeletion(change, context);
      return;
    }
    const columnMap = await getColumnMap(table);
    const states: (ObservationState | null)[] = [];
    let lostTimes: string | null = null;
    await databaseService.transaction(async (tx) => {
      context.beforeWrite();
      await removeUnchangedRow(tx, change);
      states.push(await readObservationState(tx, table, recordId));
      const local = await readRow(tx, table, recordId);
      await writeServerCopy(tx, table, recordId, row, columnMap, getColumnTypes(table));
      await keepOwnNarrative(tx, table, local, editOf(change));
      states.push(await readObservationState(tx, table, recordId));
      lostTimes = lostTimesNotice(table, local, await readRow(tx, table, recordId));
    });
    if (lostTimes) postSyncNotice(lostTimes);
    const [before, after] = states;
    const undone = before && after && exclusionTransitionBetween(before, after);
    if (undone) {
      notifyDataPointChangeRefused(recordId, undone);
      return;
    }
    if (isNoticeHeld && findValueTextKey(row) === undefined) await markDroppedClinicalData();
    if (before && after && hasExclusionChanged(before, after)) notifyDataPointReverted(recordId);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    rethrowIfCancelled(error, context.signal);
    log.warn(`[sync] could not take the server's copy of a refused ${table} change`, error);
    if (isNoticeHeld) await markDroppedClinicalData();
  }
}

/** A new row that was refused stays: this device is the only one that has it. */
async function followDeletion(change: PendingChange, { beforeWrite }: RowPush['context']): Promise<void> {
  const { tableName: table, recordId, operation } = change;
  await databaseService.transaction(async (tx) => {
    beforeWrite();
    const local = await readRow(tx, table, recordId);
    await removeUnchangedRow(tx, change);
    if (operation === 'insert' && !hasServerEtag(local?.version)) return;
    await removeGoneRow(tx, table, recordId);
    await keepOwnNarrative(tx, table, local, editOf(change));
  });
}

async function readObservationState(
  db: SqlRunner,
  table: string,
  id: string,
): Promise<ObservationState | null> {
  if (table !== 'msemr_observation') return null;
  const [row] = await db.executeSql<ObservationState>(
    'SELECT msemr_status AS status, kvtemr_valuetext AS valueText FROM msemr_observation WHERE id = ?',
    [id],
  );
  return row ?? null;
}

function hasExclusionChanged(before: ObservationState, after: ObservationState): boolean {
  const trail = ({ valueText }: ObservationState) => JSON.stringify(parseExclusionEvents(valueText).events);
  return isExcludedStatus(before.status) !== isExcludedStatus(after.status) || trail(before) !== trail(after);
}
