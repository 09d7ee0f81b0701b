// Writes the statements of a pulled batch together. When one of them fails, each is tried alone: what can be written
// is, and the table is held for the next sync.

import { databaseService } from '../../../database/databaseService';
import { isDatabaseClosedError, isStorageFullError } from '../../../database/openFailures';
import type { SqlCommand } from '../../../database/types';
import { SyncCancelledError } from '../../../shared/SyncCancelledError';
import { isReadonlyDatabase } from '../../logger/failureShapes';
import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import type { BeforeWriteCheck } from '../syncCallbacks';

const log = logger.child('incrementalPull');

export async function writeBatchWithRetry(
  statements: SqlCommand[],
  beforeWrite: BeforeWriteCheck,
): Promise<void> {
  beforeWrite();
  try {
    await databaseService.executeBatch(statements);
  } catch (batchError) {
    // The database may be another one by now.
    if (batchError instanceof SyncCancelledError) throw batchError;
    log.warn('batch write failed — retrying statements individually', batchError, BREADCRUMB_ONLY);
    if (!(await writeEach(statements, batchError, beforeWrite))) throw batchError;
  }
}

/** False when a statement failed; throws when trying the others makes no sense. */
async function writeEach(
  statements: readonly SqlCommand[],
  batchError: unknown,
  beforeWrite: BeforeWriteCheck,
): Promise<boolean> {
  let isWhole = true;
  for (const [sql, params] of statements) {
    beforeWrite();
    try {
      await databaseService.executeSql(sql, params);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      isWhole = false;
      if (isStorageFullError(error)) {
        log.warn('device storage refused the retry — holding the table', error, BREADCRUMB_ONLY);
        throw error;
      }
      if (isDatabaseClosedError(error)) {
        log.warn('the database closed under the retry — holding the table', error, BREADCRUMB_ONLY);
        throw batchError;
      }
      if (isReadonlyDatabase(error)) {
        log.warn('the database is read-only — holding the table', error);
        throw batchError;
      }
      log.warn('a statement failed on individual retry — holding the table', error);
    }
  }
  return isWhole;
}
