// Tells the log which changes keep failing. What was told before is told again as a breadcrumb only, so that a queue that is
// stuck doesn't flood the error reports.

import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../../../config/constants';
import type { PendingChange } from '../../../../database/base/types';
import { isParkedRetryWithheld } from '../../../../database/tables/syncedTables';
import { dataTrace } from '../../../../ground/logger/dataTrace';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import type { PushLanes } from '../order/pushLanes';
import { isParked } from '../order/pushTables';
import { rowKeyOf } from '../pushTypes';

/**
 * Warns about queued changes that keep failing and returns how many are stuck, parked ones
 * included. Between runs the module remembers the last text of each summary and the keys of the
 * parked rows. A summary or parked row that was already told goes out as a breadcrumb, while a
 * failing row that isn't parked yet is told in full on each run.
 */
export const STUCK_ATTEMPTS = 5;

type ReportKind = 'parked' | 'stuck';

const log = logger.child('Sync');
const lastReports = new Map<ReportKind, string>();
let parkedBefore: ReadonlySet<string> = new Set();

/** For a run that finds nothing to push. */
export function forgetFailingRowReports(): void {
  // The next summary then counts as new, even if its text is the same as the last one.
  lastReports.clear();
}

/** Gives the number of changes that count as stuck. */
export function reportFailingRows({
  attempted,
  parked,
  isOnSubmittedLane,
  isOnRetryLane,
  isRetryDue,
}: PushLanes): number {
  if (parked.length > 0) {
    const records = summarizeQueueRows(parked);
    // A parked row can still be in this run's attempts, so the two lists overlap: with 5 parked
    // and 2 of them attempted, 3 are excluded.
    const stillAttempted = attempted.filter(isParked).length;
    log.warn(
      `[sync] ${parked.length} record(s) parked after ≥${PUSH_ATTEMPT_PARK_THRESHOLD} failed attempts`,
      { excluded: parked.length - stillAttempted, stillAttempted, scheduledRetry: isRetryDue, records },
      asNewReport('parked', records),
    );
  }
  // Parked rows on the submitted lane appear in the summary above but don't count as stuck.
  const leftParked = parked.filter((change) => !isOnSubmittedLane(change));
  const wasParked = parkedBefore;
  // Replaced before the early return below, so the set empties when no parked row is left, and a
  // row that parks again later is reported in full again. The old set has to be taken first, for
  // the comparison in the loop.
  parkedBefore = new Set(leftParked.map(rowKeyOf));

  // Parked rows are left out here because they come in through leftParked; otherwise an attempted
  // parked row would be counted twice.
  const failing = attempted.filter((change) => change.attempts >= STUCK_ATTEMPTS && !isParked(change));
  const stuck = [...failing, ...leftParked];
  if (stuck.length === 0) return 0;
  const records = summarizeQueueRows(stuck);
  log.warn(
    `[sync] ${stuck.length} record(s) have been failing for ≥${STUCK_ATTEMPTS} attempts — may be causing slow syncs or repeated push cycles:`,
    { records },
    asNewReport('stuck', records),
  );
  for (const change of stuck) {
    const { tableName, recordId, operation, attempts } = change;
    const isKnown = isParked(change) && wasParked.has(rowKeyOf(change));
    log.warn(
      `  stuck: table=${tableName}, op=${operation}, attempts=${attempts}${parkedSuffix(change)}`,
      isKnown ? BREADCRUMB_ONLY : {},
    );
    if (isKnown) continue;
    dataTrace.lossEvent(
      'change_stuck',
      {
        table: tableName,
        record_id: recordId,
        op: operation,
        attempts,
        parked: isParked(change),
        retry_lane: !isParked(change) || isOnRetryLane(change),
      },
      isParked(change) ? 'error' : 'warn',
    );
  }
  return stuck.length;
}

/** One text for each table and operation: how many changes, and how often they failed. */
export function summarizeQueueRows(rows: readonly PendingChange[]): string[] {
  const groups = new Map<string, PendingChange[]>();
  for (const change of rows) {
    const key = `${change.tableName} ${change.operation}`;
    const group = groups.get(key);
    if (group) group.push(change);
    else groups.set(key, [change]);
  }
  // Sorted by key so that the order of the queue can't change the text, which asNewReport
  // compares.
  return [...groups]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, group]) => {
      const attempts = group.map((change) => change.attempts);
      const [least, most] = [Math.min(...attempts), Math.max(...attempts)];
      const [first] = group;
      // The group shares one table and operation, so its first row answers for the others. A
      // single row below the threshold is enough to drop the note.
      const isWithheld =
        first !== undefined &&
        least >= PUSH_ATTEMPT_PARK_THRESHOLD &&
        isParkedRetryWithheld(first.tableName, first.operation);
      // Attempts of 5, 7 and 5 give '5-7'; three rows with 5 give '5'.
      const range = least === most ? `${least}` : `${least}-${most}`;
      return `${key} ×${group.length} (attempts ${range}${isWithheld ? ', retry withheld' : ''})`;
    });
}

function parkedSuffix(change: PendingChange): string {
  if (!isParked(change)) return '';
  return isParkedRetryWithheld(change.tableName, change.operation)
    ? ' (parked, retry withheld — Submitted-session swallow risk, needs support recovery)'
    : ' (parked, on scheduled retry only)';
}

function asNewReport(kind: ReportKind, records: readonly string[]): object {
  const report = records.join('\n');
  // Attempt counts are part of the text, so a group going from 'attempts 5' to 'attempts 6' is a
  // new report. The old text must be compared before it is overwritten.
  const isRepeated = lastReports.get(kind) === report;
  lastReports.set(kind, report);
  return isRepeated ? BREADCRUMB_ONLY : {};
}
