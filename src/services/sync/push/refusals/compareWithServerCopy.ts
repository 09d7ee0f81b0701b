// Holds what a refused change of clinical data sent against the server's copy: the server may have it already, or lack
// nothing but an exclusion from analysis.

import type { SqlRow } from '../../../../database/base/types';
import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { logger } from '../../../../ground/logger/logger';
import {
  exclusionTransitionBetween,
  type ObservationState,
} from '../../../../queries/observations/exclusionStatus';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { parseExclusionEvents } from '../../../../shared/observations/observationNotes';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { localFormEquals } from '../../conflict/localFormEquals';
import { fieldValue, keyOf } from '../../conflict/rowFields';
import { isDeletedRow } from '../../pull/requests/fetchReferencedRows';
import { getColumnMap, getColumnTypes } from '../../pull/writes/columnMaps';
import { CLINICAL_DROP_TABLES } from '../order/pushTables';
import type { RowPush } from '../PushContext';
import { buildPushBody, type PushMethod } from '../rows/cleanRecordForPush';
import { pushVerdictOf } from './pushVerdict';
import { GONE_ON_SERVER, NO_SERVER_COPY, type RefusedCopy, readRefusedCopy, rowOf } from './serverCopies';

export interface CopyComparison {
  /** The server holds what was sent. */
  held: boolean;
  copy: RefusedCopy;
  /** Only the exclusion of a data point differs. */
  exclusionOnly: boolean;
  /** The server could not be asked just now: what it holds is open, so nothing may be dropped yet. */
  isUnread?: boolean;
}

const SYSTEM_ID_COLUMNS: readonly string[] = ['id', 'version'];

const log = logger.child('Sync');

/** Of a delete, and of a change of other data, it only gives the copy that is to come back. */
export async function compareWithServerCopy(
  { change, context }: RowPush,
  content: SqlRow | null,
  serverItem: ServerRecord | null,
  method: PushMethod,
): Promise<CopyComparison> {
  const { tableName: table, recordId, operation } = change;
  const differs = (copy: RefusedCopy): CopyComparison => ({ held: false, copy, exclusionOnly: false });
  const compared = operation !== 'delete' && CLINICAL_DROP_TABLES.includes(table) ? content : null;
  const sent = compared ? buildPushBody(change, compared, method) : {};
  const columns = sentColumns(sent);
  let copy: ServerRecord;
  try {
    const read = isWholeRow(serverItem, columns)
      ? serverItem
      : await readRefusedCopy(table, recordId, context.signal);
    if (read === NO_SERVER_COPY) return differs(serverItem ?? read);
    if (read === GONE_ON_SERVER) return differs(read);
    copy = read;
  } catch (error) {
    if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) throw error;
    rethrowIfCancelled(error, context.signal);
    log.note(`[sync] could not read the server's copy of refused ${table}/${recordId}`, error);
    if (pushVerdictOf(error) !== 'refused') return { ...differs(NO_SERVER_COPY), isUnread: true };
    return differs(serverItem ?? NO_SERVER_COPY);
  }
  if (!compared) return differs(copy);

  const differing = await columnsNotHeld(table, sent, copy);
  return {
    held: differing.length === 0,
    copy,
    exclusionOnly:
      table === 'msemr_observation' && differing.every((column) => isExclusionColumn(column, sent, copy)),
  };
}

/** The columns of a sent body that the server's copy holds with another value. It may leave out those that are empty. */
export async function columnsNotHeld(
  table: string,
  sent: ServerRecord,
  copy: ServerRecord,
): Promise<string[]> {
  await getColumnMap(table);
  const equals = localFormEquals(table, getColumnTypes(table));
  return sentColumns(sent).filter((column) => !equals(column, sent[column], fieldValue(copy, column)));
}

/** The kind of the user's exclusion or restore that the server's copy undoes; null when it undoes none. */
export function undoneExclusion(
  content: SqlRow | null,
  { exclusionOnly, copy }: CopyComparison,
): ReturnType<typeof exclusionTransitionBetween> {
  const row = rowOf(copy);
  return exclusionOnly && content && row
    ? exclusionTransitionBetween(observationStateOf(content), observationStateOf(row))
    : null;
}

const sentColumns = (sent: ServerRecord): string[] =>
  Object.keys(sent).filter((column) => !SYSTEM_ID_COLUMNS.includes(column.toLowerCase()));

const observationStateOf = (row: Readonly<Record<string, unknown>>): ObservationState => ({
  status: fieldValue(row, 'msemr_status'),
  valueText: fieldValue(row, 'kvtemr_valuetext'),
});

const isWholeRow = (row: ServerRecord | null, columns: readonly string[]): row is ServerRecord =>
  typeof row?.id === 'string' &&
  !isDeletedRow(row) &&
  columns.every((column) => keyOf(row, column) !== undefined);

function isExclusionColumn(column: string, sent: ServerRecord, copy: ServerRecord): boolean {
  const name = column.toLowerCase();
  const [ours, theirs] = [sent[column] ?? null, fieldValue(copy, column) ?? null];
  if (name === 'msemr_status' || (ours === null && theirs === null)) return true;
  return (
    name === 'kvtemr_valuetext' &&
    parseExclusionEvents(ours).originalText === parseExclusionEvents(theirs).originalText
  );
}
