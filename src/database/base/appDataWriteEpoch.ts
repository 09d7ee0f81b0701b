// A counter that moves whenever a statement may have changed app data. Readers remember it when they load
// and load again when it has moved; writes of the pending-changes queue alone leave it where it is.

import { isDataWrite } from './statementClasses';

let epoch = 0;
let writeCount = 0;

export const getAppDataWriteEpoch = (): number => epoch;

/** For readers who also tell what waits to be sent: writes of the queue move this one too. */
export const getWriteCount = (): number => writeCount;

/** Also for what is no write of its own: another database, or a transaction that was taken back. */
export function bumpAppDataWriteEpoch(): void {
  epoch += 1;
  writeCount += 1;
}

export function countIfAppDataWrite(sql: string): void {
  if (isRead(sql) || isControl(sql)) return;
  if (touchesOnlyQueue(sql)) writeCount += 1;
  else bumpAppDataWriteEpoch();
}

const isRead = (sql: string) =>
  /^\s*(SELECT|PRAGMA)\b/i.test(sql) || (/^\s*WITH\b/i.test(sql) && !isDataWrite(sql));

/** A table that has just been made holds nothing to read. */
const isControl = (sql: string) =>
  /^\s*(BEGIN|COMMIT|ROLLBACK|END|SAVEPOINT|RELEASE|ANALYZE|VACUUM|CREATE (TABLE|INDEX) IF NOT EXISTS)\b/i.test(
    sql,
  );

const NAMED_TABLE =
  /\b(?:INSERT\s+(?:OR\s+\w+\s+)?INTO|REPLACE\s+INTO|DELETE\s+FROM|UPDATE|FROM|JOIN)\s+"?([A-Za-z_]\w*)"?/gi;
const NOT_A_TABLE = new Set(['set', 'select', 'values', 'where', 'json_each']);

function touchesOnlyQueue(sql: string): boolean {
  const tables = [...sql.matchAll(NAMED_TABLE)]
    .map((match) => match[1]?.toLowerCase() ?? '')
    .filter((name) => !NOT_A_TABLE.has(name));
  return tables.length > 0 && tables.every((name) => name === '__pending_changes');
}
