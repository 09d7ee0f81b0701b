// Configuration of targets that was written on a device and never reached the server. A full re-pull shows which
// rows the server holds without it; those that still have it here are queued for push again.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { OwedRepull } from '../../../database/base/owedRepulls';
import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { byTable } from '../../../database/tables/schema/TABLES';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { mayWrite } from '../../accounts/records/whoIsHere';

export const STRANDED_CONFIG_COLUMNS: Readonly<Record<string, readonly string[]>> = byTable(
  ({ strandedConfig }) => strandedConfig,
);

/** A row that the server sent without some of its table's configuration. */
export interface ConfigRepairNomination {
  id: string;
  nullColumns: readonly string[];
}

const log = logger.child('ConfigRepair');

/** Tables whose rows could not be queued during their current re-pull. */
const configRepairFailures = new Set<string>();

/** Says whether the repair of the table failed since the last time this was asked. */
export function takeConfigRepairFailure(table: string): boolean {
  return configRepairFailures.delete(table);
}

/** Once for each account: a later re-pull would take what colleagues have emptied for what never reached the server. */
export const repairsStrandedConfig = ({ table, repairsConfig }: OwedRepull): boolean =>
  table in STRANDED_CONFIG_COLUMNS && repairsConfig !== false;

export const isConfigRepairSwitchedOff = (owed: OwedRepull): boolean =>
  repairsStrandedConfig(owed) && !featureFlagService.isEnabled('enableStrandedConfigRepair');

/** Gives the number of rows queued; a failure is remembered for the re-pull that nominated them. */
export async function queueStrandedConfigRows(
  table: string,
  nominations: readonly ConfigRepairNomination[],
): Promise<number> {
  const columns = STRANDED_CONFIG_COLUMNS[table];
  if (!columns || nominations.length === 0 || !mayWrite()) return 0;
  let queued = 0;
  try {
    const nullColumnsOf = new Map(nominations.map(({ id, nullColumns }) => [id, nullColumns]));
    for (const row of await readConfiguredRows(table, columns, [...nullColumnsOf.keys()])) {
      const id = String(row.id);
      const stranded = nullColumnsOf.get(id)?.filter((column) => row[column] !== null) ?? [];
      if (stranded.length === 0) continue;
      // The whole row is sent, but what somebody else changes until then is not taken back with it.
      const onServer = { ...row, ...Object.fromEntries(stranded.map((column) => [column, null])) };
      await databaseService.enqueueChange(table, id, 'update', stranded, JSON.stringify(onServer));
      queued += 1;
    }
    if (queued > 0) {
      log.note(`queued ${queued} stranded ${table} configuration row(s) for push`, { table, count: queued });
    }
  } catch (error) {
    log.warn(`could not queue stranded ${table} configuration rows`, error);
    configRepairFailures.add(table);
  }
  return queued;
}

function readConfiguredRows(
  table: string,
  columns: readonly string[],
  ids: readonly string[],
): Promise<SqlRow[]> {
  const name = quoteIdentifier(table);
  return databaseService.executeSql(
    `SELECT * FROM ${name}
     WHERE id ${IN_ID_LIST} AND (${columns.map((column) => `${quoteIdentifier(column)} IS NOT NULL`).join(' OR ')})
       AND NOT EXISTS (SELECT 1 FROM __pending_changes WHERE tableName = ? AND recordId = ${name}.id)`,
    [idList(ids), table],
  );
}
