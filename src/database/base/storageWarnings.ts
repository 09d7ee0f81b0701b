// Warnings that device storage refused the database. Only the first of a run, whoever reports it, is an event for
// error reporting; the count tells a sign-in whether storage refused the database during its attempt.

import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { recordKeptCopyReason } from './keptCopyReasons';
import { DATABASE_STORAGE, type OpenFailureMarkers } from './openFailures';

const log = logger.child('DatabaseService');

let warnCount = 0;
let isFirstClaimed = false;

/** True for the first caller of the run. */
export function claimFirstStorageWarning(): boolean {
  if (isFirstClaimed) return false;
  isFirstClaimed = true;
  return true;
}

export function warnDatabaseService(message: string, context: Record<string, unknown> = {}): void {
  warnCount += 1;
  log.warn(message, context, ...(claimFirstStorageWarning() ? [] : [BREADCRUMB_ONLY]));
}

/** Device storage refused the account's file at an open; gives the markers of that failure. */
export function noteRefusedFile(site: string, message: string): OpenFailureMarkers {
  recordKeptCopyReason('storage-full');
  warnDatabaseService('database refused by device storage (full or unreadable)', {
    site,
    detail: `${message} kept the database file, no verdict on the key`,
  });
  return { brevanOpenFailure: DATABASE_STORAGE, brevanDataPreserved: true };
}

export const getDatabaseServiceWarnCount = (): number => warnCount;
