import { selectRows } from '../base/schemaProbes';
import type { ResultSetConnection, SqlResultRows } from '../base/types';

/** How many rows the statement changed that ran last; not every connection says so in its result. */
export async function changedRowCount(
  connection: ResultSetConnection,
  results: readonly SqlResultRows<unknown>[],
): Promise<number> {
  const [row] = await selectRows<{ n: number }>(connection, 'SELECT changes() AS n');
  return Math.max(results[0]?.rowsAffected ?? 0, row?.n ?? 0);
}
