// Warns about the tables that a pull could not finish. What the server keeps saying, and what passes by itself, is not
// reported again and again.

import { isStorageFullError } from '../../../database/base/openFailures';
import { claimFirstStorageWarning } from '../../../database/base/storageWarnings';
import type { Logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY, type LogContext } from '../../../ground/logger/logRecord';
import { countConnectionFaults, isConnectionFault, REPORTED_FAULT_STREAK } from './connectionFaultStreaks';

/** Lines in which a server names the one request: they differ each time. */
const REQUEST_DETAIL = /^\s*(?:RequestId|Time):/;

/**
 * Filled by `reportServerTableFailure` and read by `reportPullFailures`, which takes a failure
 * that is not in here for one of this device. The stream's error lines must therefore be noted
 * before the pull is reported.
 */
const serverFailureTexts = new Set<string>();
/**
 * Sets of failures that already had an event of their own, kept as long as the module is loaded.
 */
const reportedSignatures = new Set<string>();

/** For an error line of a pull stream. */
export function reportServerTableFailure(log: Logger, table: string, text: string): void {
  const { reason, requestDetails } = splitFailureText(text);
  serverFailureTexts.add(failureKey(table, text));
  log.note(`server reported failure for ${table}: ${reason}`, {
    ...(requestDetails && { serverRequest: requestDetails }),
  });
}

/** Once for each pull, also when nothing failed. */
export function reportPullFailures(
  log: Logger,
  failures: ReadonlyMap<string, string>,
  attemptedCount: number,
  cutBySuspension = false,
  completedTables: ReadonlySet<string> = new Set(),
): void {
  const entries = [...failures];
  const keys = entries.map(([table, text]) => failureKey(table, text));
  // One failure that the server did not report is enough to make this false, and then the pull is
  // neither treated as cut nor silenced as a known signature.
  const isServerReported = keys.every((key) => serverFailureTexts.has(key));
  const wasCut = cutBySuspension && isServerReported;

  const isFaulted = ([, text]: [string, string]) => isConnectionFault(text);
  // Faults in a cut pull are in neither list, so the cut neither lengthens nor ends their streaks.
  const faulted = wasCut ? [] : entries.filter(isFaulted).map(([table]) => table);
  const others = entries.filter((entry) => !isFaulted(entry)).map(([table]) => table);
  // Comes before the return for a pull without failures, because completed tables must end their
  // streaks then too.
  const streak = countConnectionFaults(faulted, [...completedTables, ...others]);

  const [first] = entries;
  if (!first) return;
  // Sorted, so that the same failures in another order give the same signature. One more failed
  // table makes a new one.
  const signature = keys.sort().join('\n');
  // With a threshold of 3, the first two pulls in a row stay quiet and the third is reported. Any
  // other failure beside the faults ends the quiet.
  const isQuietFault =
    isServerReported && faulted.length === entries.length && streak < REPORTED_FAULT_STREAK;
  // The storage warning is claimed only when all failures are a full storage, so that other
  // failures don't use it up.
  const isRepeated =
    (isServerReported && reportedSignatures.has(signature)) ||
    (entries.every(([, text]) => isStorageFullError(text)) && !claimFirstStorageWarning());
  // Must follow `isRepeated`, or a first report would pass for its own repetition. Cut and quiet
  // pulls are left out, so that a later real report still gets through.
  if (isServerReported && !wasCut && !isQuietFault) reportedSignatures.add(signature);

  const [table, text] = first;
  log.warn(
    `[sync] pull FAILED for ${entries.length} of ${attemptedCount} attempted table(s) — ` +
      `sample [${table}]: ${splitFailureText(text).reason}`,
    contextOf(),
  );

  function contextOf(): LogContext {
    if (wasCut) return { ...BREADCRUMB_ONLY, lastAttemptCutBySuspension: true };
    if (isQuietFault) return { ...BREADCRUMB_ONLY, connectionFaultStreak: streak };
    return isRepeated ? BREADCRUMB_ONLY : {};
  }
}

/**
 * Leaves out the request lines; with them no failure would ever match an earlier one.
 */
const failureKey = (table: string, text: string): string => `${table}\n${splitFailureText(text).reason}`;

/**
 * "Login failed" followed by a line "RequestId:7" gives the first line as reason and the second as
 * details.
 */
function splitFailureText(text: string): { reason: string; requestDetails: string } {
  const lines = text.split(/\r?\n/);
  const join = (isDetail: boolean) =>
    lines
      .filter((line) => REQUEST_DETAIL.test(line) === isDetail)
      .join('\n')
      .trim();
  return { reason: join(false), requestDetails: join(true) };
}
