// How many values one statement may bind, which depends on the engine's version.

import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';

const SINCE_VERSION_3_32 = 32_766;
const BEFORE_VERSION_3_32 = 999;

const log = logger.child('schema');
/**
 * Holds the promise, not the number, so callers that arrive during the first read share it. A
 * failed read resolves to 999, which then stays.
 */
let limit: Promise<number> | null = null;

export function maxBindParameters(): Promise<number> {
  limit ??= readLimit();
  return limit;
}

async function readLimit(): Promise<number> {
  try {
    const [row] = await databaseService.executeSql<{ version: string }>('SELECT sqlite_version() AS version');
    const [major = 0, minor = 0] = (row?.version ?? '').split('.').map(Number);
    // 3.39.2 gives 32766 and 3.31.1 gives 999. A missing or unreadable version fails both
    // comparisons and gets the lower limit.
    const found = major > 3 || (major === 3 && minor >= 32) ? SINCE_VERSION_3_32 : BEFORE_VERSION_3_32;
    log.info(`sqlite ${row?.version} -> max bind params ${found}`);
    return found;
  } catch (error) {
    log.warn('could not read sqlite_version; assuming 999 bind params', error);
    return BEFORE_VERSION_3_32;
  }
}
