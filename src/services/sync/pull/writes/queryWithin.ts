// A read that gives up after a time limit. The statement itself runs on: neither engine can stop one.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';

/** The limit of reads that look through whole tables. */
export const TABLE_READ_TIMEOUT_MS = 120_000;

export function queryWithin<Row = SqlRow>(timeoutMs: number, sql: string): Promise<Row[]> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`SQL query timed out after ${timeoutMs}ms`)), timeoutMs);
    databaseService
      .executeSql<Row>(sql)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}
