import type { ResultSetConnection } from '../base/types';
import type { ColumnName, TableName } from '../tables/schema/TABLES';

/** A table that is to be pulled whole, with the column that the pull exists to fetch, or null. */
export type Repulls = { readonly [Name in TableName]?: ColumnName<Name> | null };

/** One numbered step. It may run again over its own partial work: the number is recorded only after all of it. */
export interface Migration {
  version: number;
  run?: (connection: ResultSetConnection) => Promise<unknown>;
  /** Owed anew, also where an entry of the table waits already. */
  repull?: Repulls;
  /** Owed unless the table is owed already. */
  repullIfNotOwed?: Repulls;
}
