// Opens the open account's database once, with a key that the sign-in has proved. It never tries harder: the caller
// rebuilds the database or tells the user that it was kept.

import { clearDbOpenTimeoutStreak } from '../../../database/base/dbOpenTimeoutStreak';
import { DATABASE_STORAGE, DATABASE_TIMEOUT } from '../../../database/base/openFailures';
import type { OpenOptions } from '../../../database/connection/DatabaseOpener';
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { settleOwedWipeLocked } from '../deviceJobs/settleOwedWipe';
import { reportDatabaseKeyMismatch } from '../signIn/databaseKeyMismatch';
import { keptDatabaseOutcome } from '../signIn/initialSyncFailures';
import { isDatabaseKeyMismatch, openFailureOf, openMarkersOf } from './openFailureOf';

const log = logger.child('AuthStore');

/** True when the database is open. Rejects only when the account was removed or waits to be. */
export async function tryOpenDb(site: string, options: OpenOptions = {}): Promise<boolean> {
  await settleOwedWipeLocked(getAccountKey());
  try {
    await databaseService.initializeFromDownload(options);
    clearDbOpenTimeoutStreak();
    return true;
  } catch (error) {
    reportNotOpened(site, error);
    return false;
  }
}

function reportNotOpened(site: string, error: unknown): void {
  const message = errorMessage(error, '');
  const isKeyMismatch = isDatabaseKeyMismatch(message);
  const markers = openMarkersOf(error);
  const kept = keptDatabaseOutcome(error);
  if (kept) {
    log.note(`${site}: DB open stopped — ${kept.log}; will reopen`);
  } else if (openFailureOf(error) === DATABASE_TIMEOUT) {
    log.note(`${site}: DB open timed out, kept — will reopen:`, message);
  } else {
    const isExpected =
      isKeyMismatch ||
      openFailureOf(error) === DATABASE_STORAGE ||
      isUnsyncedWorkKeptError(error) ||
      markers.brevanLegacyDeclined;
    log.warn(`${site}: DB open failed, will re-sync:`, message, ...(isExpected ? [BREADCRUMB_ONLY] : []));
  }
  if (!isKeyMismatch) return;
  const stage = kept || markers.brevanDataPreserved ? 'kept-at-open' : 'destructive-open';
  void reportDatabaseKeyMismatch(site, stage, openFailureOf(error, message));
}
