// Creates the database that a build fills, and says what stands in the way when it can't: a file that is kept because it
// holds, or may hold, work that was never sent.

import { recordKeptCopyReason } from '../../../database/base/keptCopyReasons';
import {
  DATABASE_STORAGE,
  isStorageFullError,
  type OpenFailureMarkers,
} from '../../../database/base/openFailures';
import { isUnsyncedWorkKeptError, type UnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { withOpenKeyCause } from '../../auth/keys/openKeyFailure';
import { clientInitialSyncStageError } from './clientInitialSyncStage';

const log = logger.child('clientInitialSync');

/**
 * Rejects with a new error that carries the stage "buildFailed", the marks `explain` finds and the
 * cause of a failed key. Callers read those properties, not the message.
 */
export async function createBuildDatabase(): Promise<void> {
  try {
    await databaseService.initializeFreshForClientSync();
  } catch (error) {
    const message = error instanceof Error ? error.message : JSON.stringify(error);
    const failure = clientInitialSyncStageError(
      'buildFailed',
      `client initial sync: DB init failed — ${message}`,
    );
    // The marks have to be copied, because the new error does not inherit them from the old one.
    // `explain` also does the logging, so it must run exactly once per failure.
    throw withOpenKeyCause(Object.assign(failure, explain(error, message)), error);
  }
}

/** Logs the failure and gives the marks of a database that stays on the device. */
function explain(error: unknown, message: string): OpenFailureMarkers & { brevanResetIncomplete?: true } {
  const { brevanOpenFailure } = error as OpenFailureMarkers;
  // Tested first, so a refusal by storage is reported as such even if the error would also pass
  // one of the checks below.
  if (brevanOpenFailure === DATABASE_STORAGE) {
    warnKept(`client DB init failed: device storage refused the database — ${message}`);
    return { brevanOpenFailure, brevanDataPreserved: true };
  }
  if (isUnsyncedWorkKeptError(error)) {
    warnKept(`client DB init failed: ${describeKept(error)} — ${message}`);
    // Spreading an unset flag adds no property, so `brevanResetIncomplete` is either true or
    // absent.
    return {
      brevanOpenFailure: error.brevanOpenFailure,
      brevanDataPreserved: true,
      ...(error.brevanResetIncomplete && { brevanResetIncomplete: true }),
    };
  }
  // Reads like the first case in the log, but the error carries no mark of a kept database, so
  // none is claimed and no reason is recorded.
  if (isStorageFullError(error)) {
    log.note(`client DB init failed: device storage refused the database — ${message}`);
  } else {
    log.error(`client DB init failed: ${message}`);
  }
  return {};
}

/**
 * For a database that stays on the device: besides the log line it records why the copy was kept.
 */
function warnKept(message: string): void {
  log.note(message);
  recordKeptCopyReason('client-build-failed');
}

/**
 * The order decides. A reset that stopped part-way outranks the site, and the site outranks the
 * reason. A site with "park" in it but no detail falls through to the last two sentences.
 */
function describeKept({ brevanResetIncomplete, site, detail, reason }: UnsyncedWorkKeptError): string {
  if (brevanResetIncomplete) return 'a delete or park stopped part-way, so the database was kept';
  if (site === 'client-sync orphaned sidecar') {
    return 'a -wal or -journal with no base is on disk, so no base was built beside it';
  }
  if (site.includes('park') && detail) {
    return `the existing file could not be set aside (${detail}), so it was kept`;
  }
  return reason === 'work'
    ? 'the database holds unsynced work, so it was kept'
    : 'the database could not be proved free of unsynced work, so it was kept';
}
