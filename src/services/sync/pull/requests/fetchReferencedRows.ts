// Fetches single records by id and brings them in, unless a local change waits for them.

import { guardCurrentConnectionGeneration } from '../../../../database/base/connectionGeneration';
import { watchDeliveries } from '../../../../database/base/deliveryWatch';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import {
  type ColumnMap,
  NOT_PENDING_GUARD_SQL,
  type ServerRecord,
} from '../../../../database/tables/serverRowWriter';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../../ground/environment/brevanApi';
import { apiClient } from '../../../api/apiClient';
import type { BeforeWriteCheck } from '../../syncParts';
import { markReferenceDeleted } from '../writes/referenceMarks';
import { upsertServerRowWithFallback } from '../writes/upsertServerRowWithFallback';
import { fetchPullRecord } from './fetchPullRecord';

/**
 * 'not written' covers two cases: a delivery of the record was noted while the request ran, or the
 * row was still absent after the upsert.
 */
export type ReferencedRowOutcome = 'pulled' | 'deleted' | 'skipped: queued' | 'not written';

export interface ReferencedRow {
  recordId: string;
  outcome: ReferencedRowOutcome;
  served: ServerRecord;
}

/** Gives one entry for each row that the server served. */
export async function fetchReferencedRows(
  table: string,
  ids: readonly string[],
  columnMap: ColumnMap,
  signal?: AbortSignal,
  headers?: Record<string, string>,
  beforeWrite: BeforeWriteCheck = guardCurrentConnectionGeneration(),
): Promise<ReferencedRow[]> {
  if (ids.length === 0) return [];
  await databaseService.ensurePendingChangesTable();
  const rows: ReferencedRow[] = [];
  // The watch has to begin before the request. A delivery noted while the answer travels makes
  // that answer older than what the server has since taken, and a watch begun later would miss it.
  const deliveries = watchDeliveries();
  try {
    for (const served of await requestRows(table, ids, signal, headers)) {
      const recordId = served.id;
      // A served row without a text id can't be matched to a local one, so it gets no entry at
      // all.
      if (typeof recordId !== 'string') continue;
      let outcome: ReferencedRowOutcome = 'not written';
      await databaseService.transaction(async (tx) => {
        // Checked inside each row's own transaction, since the connection may change between two
        // rows. A throw here ends the call before this row is touched; rows stored in earlier
        // turns stay.
        beforeWrite();
        // Leaving here keeps the outcome at 'not written', and the row is still listed with what
        // the server served.
        if (deliveries.wasDelivered(table, recordId)) return;
        outcome = await storeRow(tx, table, recordId, served, columnMap);
      });
      rows.push({ recordId, outcome, served });
    }
  } finally {
    deliveries.end();
  }
  return rows;
}

/** Also for rows of the record API, which names its bookkeeping fields as it likes. */
export function isDeletedRow(row: ServerRecord): boolean {
  // The capitalised field wins unless it is null or missing: Deleted 0 beside deleted true counts
  // as not deleted.
  const mark = row.Deleted ?? row.deleted;
  return mark === 1 || mark === true || mark === '1' || mark === 'true';
}

async function requestRows(
  table: string,
  ids: readonly string[],
  signal?: AbortSignal,
  headers?: Record<string, string>,
): Promise<ServerRecord[]> {
  const orgId = getBrevanApiBaseUrl() ? getBrevanPullOrgId() : undefined;
  if (orgId) {
    // One request for each id, all at once. A record that answers 404 comes back as null and drops
    // out, while any other failure rejects the whole batch.
    const records = await Promise.all(ids.map((id) => fetchPullRecord(table, id, orgId, { signal })));
    return records.filter((record) => record !== null);
  }
  return readTableRows(table, ids, { signal, headers });
}

/** From the record API, deleted ones included. An answer without a list says nothing of the rows. */
export async function readTableRows(
  table: string,
  ids: readonly string[],
  options: { signal?: AbortSignal; timeout?: number; headers?: Record<string, string> },
): Promise<ServerRecord[]> {
  // For the ids a and b the filter reads "id eq a or id eq b" before it is encoded.
  const filter = encodeURIComponent(ids.map((id) => `id eq ${id}`).join(' or '));
  const { data } = await apiClient.get<{ value?: ServerRecord[] } | ServerRecord[] | null>(
    `/tables/${table}?$filter=${filter}&__includeDeleted=true`,
    options,
  );
  const rows = Array.isArray(data) ? data : data?.value;
  if (!Array.isArray(rows)) throw new Error(`asked for rows of ${table}, got no list`);
  return rows;
}

async function storeRow(
  db: SqlRunner,
  table: string,
  id: string,
  served: ServerRecord,
  columnMap: ColumnMap,
): Promise<ReferencedRowOutcome> {
  const name = quoteIdentifier(table);
  const isDeleted = isDeletedRow(served);
  if (isDeleted) {
    // The first value picks the row; the table and the second id fill the placeholders of the
    // guard.
    await db.executeSql(`DELETE FROM ${name} WHERE "id" = ? AND ${NOT_PENDING_GUARD_SQL}`, [id, table, id]);
    markReferenceDeleted(table, id);
  } else {
    await upsertServerRowWithFallback(table, served, columnMap, { table, id }, db);
  }
  // The outcome is read back from the tables in the same transaction, because neither write above
  // reports whether the row was really changed.
  const [state] = await db.executeSql<{ queued: number; present: number }>(
    `SELECT EXISTS (SELECT 1 FROM __pending_changes WHERE tableName = ? AND recordId = ?) AS queued,
            EXISTS (SELECT 1 FROM ${name} WHERE "id" = ?) AS present`,
    [table, id, id],
  );
  // The queue is asked first: a deleted row with a queued change gives 'skipped: queued', not
  // 'deleted'.
  if (state?.queued) return 'skipped: queued';
  if (isDeleted) return 'deleted';
  return state?.present ? 'pulled' : 'not written';
}
