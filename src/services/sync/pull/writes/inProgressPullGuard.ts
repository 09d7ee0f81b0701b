// While a session runs on this device the server may still hold its status from before the start. The guard keeps
// the local status then, unless the session was ended on another device.

import type { SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { columnCoercersOf } from '../../../../database/tables/columnCoercers';
import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { logger } from '../../../../ground/logger/logger';
import { parseUtcMs } from '../../../../shared/time/dates';

const SESSION_TABLE = 'kvt_encounterassignment';
const TRACKED_SESSION_VARIABLE = 'InProgressSessionId';
const IN_PROGRESS = 'InProgress';
/**
 * Statuses from the server that give way to the local one. One that isn't listed is taken even
 * while the session runs here.
 */
const STATUSES_KEPT_IN_PROGRESS: readonly unknown[] = ['Scheduled', 'Incomplete', 'ReadytoSubmit'];
const ENDED_STATUSES: readonly unknown[] = ['Incomplete', 'ReadytoSubmit'];
/** Clocks of two devices may differ this much. */
const END_BEFORE_START_SECONDS = 900;

const log = logger.child('Sync');
/**
 * Brings codes and labels to one form, so that pulled and local statuses can be compared with the
 * names above.
 */
const statusLabel = columnCoercersOf(SESSION_TABLE)('statuscode');

/** In lower case; null when the pulled rows don't touch a session that runs here. */
export async function trackedInProgressSessionId(
  table: string,
  readRows: () => readonly ServerRecord[],
): Promise<string | null> {
  // The rows come as a function, so they are built only for this table and only when a session is
  // tracked.
  if (table !== SESSION_TABLE) return null;
  try {
    const tracked = (await databaseService.getLocalVariable(TRACKED_SESSION_VARIABLE))?.toLowerCase();
    const pulled = tracked ? readRows().find((row) => lowerId(row) === tracked) : undefined;
    if (!tracked || !pulled) return null;
    const [local] = await databaseService.executeSql(
      `SELECT "statuscode", "kvt_actualperiodstart", "kvt_actualperiodend" FROM ${SESSION_TABLE}
       WHERE "id" = ? COLLATE NOCASE`,
      [tracked],
    );
    // The stored id alone isn't enough: the local row must still be in progress.
    if (!local || !isInProgress(local)) return null;
    if (!wasEndedElsewhere(pulled, local)) return tracked;
    log.info('[sync] pull guard: tracked in-progress session was ended elsewhere — took the server status');
    return null;
  } catch {
    // A failed read counts as no guard, so the server's status goes in and the pull continues.
    return null;
  }
}

export const isInProgress = (local: SqlRow): boolean => statusLabel(local.statuscode) === IN_PROGRESS;

/** The row, or a copy that keeps the session in progress. */
export function guardInProgressStatus<Row extends ServerRecord>(row: Row, trackedId: string | null): Row {
  if (trackedId === null || lowerId(row) !== trackedId) return row;
  // The key as the row spells it, so that the copy below replaces the status instead of adding a
  // second one under another spelling.
  const key = keyOf(row, 'statuscode');
  const status = key && statusLabel(row[key]);
  // A row without a status stays without one.
  if (!key || !status || status === IN_PROGRESS) return row;
  const isKept = STATUSES_KEPT_IN_PROGRESS.includes(status);
  const outcome = isKept ? 'kept the local InProgress' : 'took the server status';
  log.info(`[sync] pull guard: tracked in-progress session, server sent ${status} — ${outcome}`);
  return isKept ? { ...row, [key]: IN_PROGRESS } : row;
}

function wasEndedElsewhere(pulled: ServerRecord, local: SqlRow): boolean {
  if (!ENDED_STATUSES.includes(statusLabel(fieldOf(pulled, 'statuscode')))) return false;
  const end = wholeSecondsOf(fieldOf(pulled, 'kvt_actualperiodend'));
  const start = wholeSecondsOf(local.kvt_actualperiodstart);
  // The start must match to the second, and the end must be new here. With a local start of
  // 14:00:00 and no local end, a pulled end of 15:00:00 counts. So does 13:45:00, exactly 900
  // seconds early, but 13:44:59 doesn't.
  return (
    end !== null &&
    start !== null &&
    wholeSecondsOf(fieldOf(pulled, 'kvt_actualperiodstart')) === start &&
    end !== wholeSecondsOf(local.kvt_actualperiodend) &&
    end >= start - END_BEFORE_START_SECONDS
  );
}

/**
 * Null for what isn't text or parses to 0. Fractions are cut off, so 14:00:00.000 and 14:00:00.650
 * are the same second.
 */
function wholeSecondsOf(stored: unknown): number | null {
  const ms = typeof stored === 'string' ? parseUtcMs(stored) : 0;
  return ms === 0 ? null : Math.floor(ms / 1000);
}

const lowerId = (row: ServerRecord): string => String(row.id ?? '').toLowerCase();

/**
 * Only the row's key is lowered: the column has to be given in lower case.
 */
const keyOf = (row: ServerRecord, column: string): string | undefined =>
  Object.keys(row).find((key) => !key.includes('@') && key.toLowerCase() === column);

function fieldOf(row: ServerRecord, column: string): unknown {
  const key = keyOf(row, column);
  return key && row[key];
}
