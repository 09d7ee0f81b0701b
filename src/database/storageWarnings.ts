// Warnings that device storage refused the database. Only the first of a run, whoever reports it, is an event for
// error reporting; the count tells a sign-in whether storage refused the database during its attempt.

import { logger } from '../services/logger/logger';
import { BREADCRUMB_ONLY } from '../services/logger/logRecord';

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

export const getDatabaseServiceWarnCount = (): number => warnCount;
