// The statements that write the rows of a pulled batch whose records have no queued change.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { SqlCommand } from '../../../../database/base/types';
import { columnCoercersOf } from '../../../../database/tables/columnCoercers';
import {
  buildColumnarUpsertBatches,
  buildServerRowUpsertBatches,
} from '../../../../database/tables/serverRowWriter';
import { recordOf, type TablePullState } from '../pullTypes';
import { guardInProgressStatus } from './inProgressPullGuard';
import { maxBindParameters } from './maxBindParameters';

export interface PulledWrites extends Pick<TablePullState, 'table' | 'columnMap' | 'columnTypes'> {
  columns: readonly string[];
  /** The values of the rows to write, by id. */
  rows: Map<string, readonly unknown[]>;
  deletedIds: Set<string>;
  /** The session in progress that the guard protects, in lower case. */
  inProgressGuard: string | null;
  /** In lower case, the columns in which a null takes nothing away. */
  keptOverNull: ReadonlySet<string>;
}

export async function buildPulledWrites(
  plan: PulledWrites,
  settledIds: ReadonlySet<string> = new Set(),
): Promise<SqlCommand[]> {
  const { table, rows, deletedIds } = plan;
  const free = [...rows].filter(([id]) => !settledIds.has(id));
  const writes = buildUpserts(plan, free, await maxBindParameters());
  const deleted = [...deletedIds].filter((id) => !settledIds.has(id));
  if (deleted.length === 0) return writes;
  const deletion = (name: string): SqlCommand => [
    `DELETE FROM ${quoteIdentifier(name)} WHERE "id" ${IN_ID_LIST}`,
    [idList(deleted)],
  ];
  // The server keeps a care team's note as an annotation of the same id.
  return [...writes, deletion(table), ...(table === 'kvt_careteamnote' ? [deletion('annotation')] : [])];
}

function buildUpserts(
  { table, columnMap, columnTypes, columns, inProgressGuard, keptOverNull }: PulledWrites,
  rows: readonly (readonly [id: string, values: readonly unknown[]])[],
  variableLimit: number,
): SqlCommand[] {
  // The guard and the version that comes as an entity tag need the row by its names.
  if (inProgressGuard !== null || columns.some((name) => name.startsWith('@'))) {
    const records = rows.map(([, values]) =>
      guardInProgressStatus(recordOf(columns, values), inProgressGuard),
    );
    return buildServerRowUpsertBatches(
      table,
      records,
      columnMap,
      variableLimit,
      undefined,
      columnTypes,
      keptOverNull,
    );
  }
  const mapped = columns.flatMap((name, index) => {
    const column = columnMap.get(name.toLowerCase());
    return column ? [{ column, index }] : [];
  });
  const localColumns = mapped.map(({ column }) => column);
  return buildColumnarUpsertBatches(
    table,
    localColumns,
    localColumns.map(columnCoercersOf(table, columnTypes)),
    rows.map(([, values]) => mapped.map(({ index }) => values[index])),
    variableLimit,
    undefined,
    undefined,
    keptOverNull,
  );
}
