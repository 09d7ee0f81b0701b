// The server's present verdict on one session, for a submit that must not rest on an old one.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { type DirtyColumns, isDirty, readDirtyColumnsNow } from './localSessionRows';
import { readLiveStatuses } from './readLiveStatuses';
import type { ServerStatus, SkippedSession } from './SessionComparison';
import { SESSIONS, VERDICT_COLUMNS } from './validationFields';

/**
 * Absent is a definite answer, while failed leaves open whether the server has the session.
 */
export type ValidationOutcome =
  | { readonly kind: 'not-attempted' }
  | { readonly kind: 'status'; readonly status: ServerStatus }
  | ({ readonly kind: 'skipped' } & SkippedSession)
  /** The server answered and has no such session. */
  | { readonly kind: 'absent' }
  | { readonly kind: 'failed'; readonly noAnswer?: true };

const log = logger.child('OnlineValidationStatusService');

/**
 * Looks at the most telling result first: a verdict, then the reason for skipping it, then whether
 * the query for this id succeeded. Only what is left counts as failed.
 */
export async function getValidationOutcome(id: string): Promise<ValidationOutcome> {
  const read = await readLiveStatuses([id], guardCurrentConnectionGeneration());
  if (!read.attempted) return { kind: 'not-attempted' };
  const [status] = read.statuses;
  if (status) {
    // A verdict is held back while this device has its own unpushed change to a verdict column,
    // and is reported as skipped with those columns.
    const fields = await dirtyVerdictColumns(id, read.assignmentsDirtyAtRead);
    return fields.length > 0
      ? { kind: 'skipped', reason: 'unequal', fields, pendingLocal: true }
      : { kind: 'status', status };
  }
  const skipped = read.skipped.get(id);
  if (skipped) return { kind: 'skipped', ...skipped };
  // Tested after the skipped sessions: those were found too, but their answer couldn't be used.
  if (read.queriedOkIds.has(id)) return { kind: 'absent' };
  return read.assignmentReadUnanswered ? { kind: 'failed', noAnswer: true } : { kind: 'failed' };
}

async function dirtyVerdictColumns(id: string, dirtyAtRead: DirtyColumns): Promise<string[]> {
  let dirtyNow: DirtyColumns;
  try {
    dirtyNow = await readDirtyColumnsNow(SESSIONS, id);
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.note('[OVSS] dirty-verdict lookup failed — treating the live verdict as not yet applicable', error);
    // When the lookup fails, every verdict column counts as changed, so the caller gets no verdict
    // that might not apply.
    return [...VERDICT_COLUMNS];
  }
  // Both moments count: a change pushed since the read shows only in the first set, and one made
  // since then only in the second.
  return VERDICT_COLUMNS.filter(
    (column) => isDirty(dirtyAtRead, id, column) || isDirty(dirtyNow, id, column),
  );
}
