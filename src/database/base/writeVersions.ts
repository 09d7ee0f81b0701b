// Takes over the versions that the server gave to rows of one table, in one statement.
import { quoteIdentifier } from './quoteIdentifier';
import type { SqlRunner } from './types';

export async function writeVersions(
  db: SqlRunner,
  tableName: string,
  versions: Iterable<readonly [recordId: string, version: string | null]>,
): Promise<void> {
  const table = quoteIdentifier(tableName);
  await db.executeSql(
    `UPDATE ${table} SET version = given.value ->> 1 FROM json_each(?) AS given
     WHERE ${table}.id = given.value ->> 0`,
    [JSON.stringify([...versions])],
  );
}
