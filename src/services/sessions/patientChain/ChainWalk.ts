// Reads from the server, row by row, what leads from a session to its learner, and writes it to this device. A row that
// one walk has read is not read again by the next walk of the same repair.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import { databaseService } from '../../../database/databaseService';
import { type ColumnMap, NOT_PENDING_GUARD_SQL } from '../../../database/tables/serverRowWriter';
import { isGuid } from '../../../ground/ids/ids';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { landedPullCount } from '../../sync/cycle/pullCounters';
import { fetchReferencedRows, type ReferencedRow } from '../../sync/pull/requests/fetchReferencedRows';
import { pullScopeHeaders } from '../../sync/pull/requests/pullScope';
import { getColumnMap } from '../../sync/pull/writes/columnMaps';
import { PATIENT_CHAIN_TABLES } from './patientChain';

type RowOutcome = 'pulled' | 'deleted' | 'notServed' | 'notWritten' | 'failed' | 'unread';

/** The server has answered all there is to know of the row. */
const SETTLED_OUTCOMES: readonly (RowOutcome | undefined)[] = ['pulled', 'deleted'];

const log = logger.child('Sync');

export class ChainWalk {
  private readonly outcomes = new Map<string, RowOutcome>();
  private readonly abort = new AbortController();

  /** `check` throws `SyncCancelledError` once the repair must stop. */
  constructor(private readonly check: () => void) {}

  /** Gives whether the server answered every row. Rejects with `SyncCancelledError` when the repair must stop. */
  async walk(sessionId: string): Promise<boolean> {
    const toVisit = new Map([['kvt_encounterassignment', new Set([sessionId])]]);
    const visited: string[] = [];
    for (const { table, links } of PATIENT_CHAIN_TABLES) {
      const ids = [...(toVisit.get(table) ?? [])];
      if (ids.length === 0) continue;
      visited.push(...ids.map((id) => keyOf(table, id)));
      for (const [target, id] of await this.readTable(table, ids, links)) {
        toVisit.set(target, (toVisit.get(target) ?? new Set()).add(id));
      }
    }
    return visited.every((key) => SETTLED_OUTCOMES.includes(this.outcomes.get(key)));
  }

  count(outcome: RowOutcome): number {
    return [...this.outcomes.values()].filter((known) => known === outcome).length;
  }

  /** Gives the rows to which these lead. */
  private async readTable(
    table: string,
    ids: readonly string[],
    links: Readonly<Record<string, string>>,
  ): Promise<[table: string, id: string][]> {
    const columns = await getColumnMap(table);
    const readable = columns.size > 0 ? ids.filter(isGuid) : [];
    try {
      for (const id of readable) await this.readOnce(table, id, columns, Object.keys(links));
      this.check();
    } catch (error) {
      this.abort.abort();
      const reason = 'connection changed, or a sync started or ran';
      log.note(`patient chain repair: stopped at ${table} (${reason})`);
      throw error;
    }
    return readLinks(table, readable, columns, links);
  }

  /** Rejects only when the repair must stop. */
  private async readOnce(
    table: string,
    id: string,
    columns: ColumnMap,
    linkColumns: readonly string[],
  ): Promise<void> {
    const key = keyOf(table, id);
    if (this.outcomes.has(key)) return;
    this.check();
    this.outcomes.set(key, 'failed');
    const pulls = landedPullCount();
    const check = () => {
      this.check();
      if (landedPullCount() !== pulls) throw new SyncCancelledError();
    };
    try {
      const { signal } = this.abort;
      const rows = await fetchReferencedRows(table, [id], columns, signal, pullScopeHeaders(), check);
      for (const row of rows) {
        if (row.outcome === 'pulled') await clearServedNullLinks(table, row, columns, linkColumns, check);
      }
      this.outcomes.set(key, outcomeOf(rows));
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.note(`patient chain repair: reading ${table} ${id} failed`, { message: errorMessage(error) });
    }
  }
}

const keyOf = (table: string, id: string): string => `${table}|${id.toLowerCase()}`;

function outcomeOf(rows: readonly ReferencedRow[]): RowOutcome {
  if (rows.length === 0) return 'notServed';
  if (rows.some(({ outcome }) => outcome !== 'pulled' && outcome !== 'deleted')) return 'notWritten';
  return rows.every(({ outcome }) => outcome === 'pulled') ? 'pulled' : 'deleted';
}

/** Writing a row keeps what the server leaves empty: a link that was removed there is removed here too. */
async function clearServedNullLinks(
  table: string,
  { recordId, served }: ReferencedRow,
  columns: ColumnMap,
  linkColumns: readonly string[],
  check: () => void,
): Promise<void> {
  const servedNulls = new Set(
    Object.entries(served).flatMap(([column, value]) => (value === null ? [column.toLowerCase()] : [])),
  );
  const cleared = linkColumns.flatMap((link) => (servedNulls.has(link) ? (columns.get(link) ?? []) : []));
  if (cleared.length === 0) return;
  const assignments = cleared.map((column) => `${quoteIdentifier(column)} = NULL`).join(', ');
  await databaseService.transaction(async (tx) => {
    check();
    await tx.executeSql(
      `UPDATE ${quoteIdentifier(table)} SET ${assignments} WHERE "id" = ? AND ${NOT_PENDING_GUARD_SQL}`,
      [recordId, table, recordId],
    );
  });
}

/** Gives each linked row's table and id, as the rows name them on this device now. */
async function readLinks(
  table: string,
  ids: readonly string[],
  columns: ColumnMap,
  links: Readonly<Record<string, string>>,
): Promise<[table: string, id: string][]> {
  const present = Object.entries(links).flatMap(([link, target]) => {
    const column = columns.get(link);
    return column ? [{ column, target }] : [];
  });
  if (ids.length === 0 || present.length === 0) return [];
  const rows = await databaseService.executeSql(
    `SELECT ${present.map(({ column }) => quoteIdentifier(column)).join(', ')}
     FROM ${quoteIdentifier(table)} WHERE id ${IN_ID_LIST}`,
    [idList(ids)],
  );
  return rows.flatMap((row) =>
    present.flatMap(({ column, target }): [string, string][] => {
      const id = row[column];
      return typeof id === 'string' && id !== '' ? [[target, id]] : [];
    }),
  );
}
