// The only open that lets the database service delete an unreadable copy, under its own rules of custody.

import { DATABASE_LOCKED, DATABASE_STORAGE, DATABASE_TIMEOUT } from '../../../database/base/openFailures';
import { describeUnsyncedWorkKept, isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { databaseService } from '../../../database/databaseService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import type { MismatchStage } from '../signIn/databaseKeyMismatch';
import { openFailureOf, openMarkersOf } from './openFailureOf';

export type TerminalOutcome =
  | 'opened'
  /** A fresh database has to be built. */
  | 'resync'
  | 'blocked-no-copy'
  | 'blocked-another-account'
  | 'blocked-reset-incomplete';

export interface TerminalOpen {
  result: TerminalOutcome;
  /** For the report of a wrong key; null: there is nothing to report. */
  stage: MismatchStage | null;
}

const log = logger.child('AuthStore');

/**
 * Settles every failure into an outcome and does not pass the error on. A preserved copy leads to
 * a blocked result, while a declined or removed one leads to 'resync'.
 */
export async function openAtTerminalRung(
  site: string,
  earlierFailure: string,
  holdsOnlyLegacyCopy: boolean,
): Promise<TerminalOpen> {
  try {
    await databaseService.initializeFromDownload({ allowDeleteOnFailure: true });
    return { result: 'opened', stage: 'opened-at-terminal-rung' };
  } catch (error) {
    const markers = openMarkersOf(error);
    // An old copy that is declined, or is the only one here and was not preserved, says nothing
    // about a wrong key, hence no stage. The preserved marker is excluded because kept data must
    // not be answered with a rebuild.
    if (markers.brevanLegacyDeclined || (holdsOnlyLegacyCopy && !markers.brevanDataPreserved)) {
      return { result: 'resync', stage: null };
    }
    if (markers.brevanDataPreserved) {
      return { result: keptResultOf(site, error), stage: 'kept-at-terminal-rung' };
    }
    // Reached only without the preserved marker, which is what tells a removed copy from a kept
    // one. The earlier failure is logged too, since it is the reason for coming this far.
    log.error(
      `${site}: the database would not open (${earlierFailure}) and was removed — building it again:`,
      errorMessage(error),
    );
    return { result: 'resync', stage: 'emailed-and-redownloaded' };
  }
}

/**
 * The two markers have outcomes of their own and are asked first. The causes after them differ
 * only in what is logged and share 'blocked-no-copy'.
 */
function keptResultOf(site: string, error: unknown): TerminalOutcome {
  const markers = openMarkersOf(error);
  if (markers.brevanAnotherAccountKept) return 'blocked-another-account';
  if (markers.brevanResetIncomplete) return 'blocked-reset-incomplete';
  const code = openFailureOf(error);
  if (isUnsyncedWorkKeptError(error)) {
    log.note(`${site}: ${describeUnsyncedWorkKept(error)}`);
  } else if (code === DATABASE_STORAGE) {
    log.note(`${site}: device storage refused the database — it was kept`);
  } else if (markers.brevanSupportCopyUnsent) {
    log.note(`${site}: the support copy could not be sent — the database was kept`);
  } else {
    log.error(`${site}: the database would not open — ${keptCause(code)}`);
  }
  return 'blocked-no-copy';
}

/**
 * A code without a sentence of its own is logged as it is, and an error without a code gives "it
 * was kept (no failure code)".
 */
function keptCause(code: string | undefined): string {
  if (code === DATABASE_LOCKED) return 'another connection held the file locked';
  if (code === DATABASE_TIMEOUT) return 'the open and its confirm timed out (no verdict on the key)';
  return `it was kept (${code ?? 'no failure code'})`;
}
