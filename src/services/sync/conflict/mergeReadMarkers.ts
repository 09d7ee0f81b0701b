// A change that only marks a comment as read never conflicts with another reader's: the marks are put together.

import { databaseService } from '../../../database/databaseService';
import type { ServerRecord } from '../../../database/tables/serverRowWriter';
import { logger } from '../../../ground/logger/logger';
import {
  findValueTextKey,
  isValueTextOnlyObservationChange,
  mergeValueTextConflict,
} from '../../../queries/observations/observationText';
import { getRecordById } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { authFailureLogTags, rethrowIfCancelled } from '../../http/requestErrors';
import { handleServerLockedRecord } from '../push/refusals/handleServerLockedRecord';
import { takeServerCopy } from '../push/refusals/takeServerCopy';
import { assignedVersionOf } from '../push/rows/assignedVersionOf';
import { cleanRecordForPush } from '../push/rows/cleanRecordForPush';
import type { RowAttempt } from '../push/rows/RowAttempt';
import { dirtyColumnsOf } from '../push/rows/rowChanges';
import { readServerCopy } from '../push/rows/serverRows';
import { isSubmittedSessionRefusal } from '../push/rows/versionConflicts';
import { removeQueueRow } from './removeQueueRow';
import { type ConflictResolution, sendAgain } from './sendAgain';

const log = logger.child('Sync');

/** Null for a change of another kind. */
export async function mergeReadMarkers(
  attempt: RowAttempt,
  serverItem: ServerRecord | null,
): Promise<ConflictResolution | null> {
  const { change, context } = attempt;
  const { tableName: table, recordId, operation } = change;
  const { signal } = context;
  const dirtyFields = dirtyColumnsOf(change.dirtyFields);
  // Null here and at the two checks further down leaves the conflict to the caller undecided;
  // nothing has been written by then. A change that also touches another column, or that isn't an
  // update, ends here.
  if (operation !== 'update' || !isValueTextOnlyObservationChange(table, dirtyFields)) return null;
  // The merge compares three states: the text before the change, the device's text now and the
  // server's. Without the first two, a mark can't be told from an edit.
  const base = await databaseService.getConflictBase(table, recordId);
  const local = await getRecordById(table, recordId);
  if (!base || !local) return null;

  let server: ServerRecord | null;
  try {
    // The row from the refusal is used only if it has both a version and a text column, since both
    // are needed below; otherwise the row is read afresh.
    server = hasVersionAndText(serverItem) ? serverItem : await readServerCopy(table, recordId, signal);
  } catch (error) {
    // Cancelling has to end the whole push, so it must not turn into the plain "still queued"
    // below.
    if (error instanceof SyncCancelledError) throw error;
    rethrowIfCancelled(error, signal);
    log.warn(
      `[sync] read marker on ${table}/${recordId}: could not read the server's comment — keeping it queued`,
      error,
    );
    // False, unlike null, is a decision: the conflict counts as handled here, and the change waits
    // for a later push.
    return false;
  }
  if (!hasVersionAndText(server)) return null;
  const merged = mergeValueTextConflict({ tableName: table, dirtyFields, base }, local, server);
  if (!merged) return null;

  // The server's own spelling of the column, so that the merged text below replaces that key
  // instead of standing beside it under a second one.
  const textKey = findValueTextKey(server) ?? 'kvtemr_valuetext';
  // The server's text already holds every mark of the merge, so no request is needed.
  if (merged.text === (server[textKey] ?? null)) {
    log.info(
      `[sync] read marker on ${table}/${recordId}: nothing to add to the server's comment — taking its copy`,
    );
    await takeServerCopy(attempt, server);
    await removeQueueRow(attempt);
    return true;
  }

  // The version belongs to the very row that the text was merged from.
  const sent = { id: recordId, version: server.version, kvtemr_valuetext: merged.text };
  const body = cleanRecordForPush(sent, 'PATCH', table);
  const outcome = await sendAgain(attempt, body, local, async (answer) => {
    await removeQueueRow(attempt, { delivered: change });
    // The answer may not name a new version; the one that was merged from then stands.
    const version = assignedVersionOf(answer, server.version) ?? server.version;
    await takeServerCopy(attempt, {
      ...withoutEtag(server),
      [textKey]: merged.text,
      version,
    });
    log.info(`[sync] read marker on ${table}/${recordId}: carried onto the server's comment`);
  });
  if (outcome.kind === 'resolved') return outcome.resolution;
  if (outcome.kind === 'conflict' && isSubmittedSessionRefusal(outcome.conflict)) {
    log.note(`[sync] read marker on ${table}/${recordId}: refused as "Submitted Session" — settling`);
    const { serverItem: locked } = outcome.conflict;
    await handleServerLockedRecord(attempt, 'Submitted', locked, { version: locked?.version });
    return true;
  }
  const error = outcome.kind === 'conflict' ? outcome.conflict : outcome.error;
  log.warn(
    `[sync] read marker on ${table}/${recordId}: the merged retry failed — keeping it queued`,
    error,
    ...authFailureLogTags(error),
  );
  // A failure brings its own resolution along, while a second conflict keeps the change queued.
  return outcome.kind === 'failed' ? outcome.resolution : false;
}

/**
 * An empty version counts as none.
 */
const hasVersionAndText = (row: ServerRecord | null): row is ServerRecord & { version: string } =>
  typeof row?.version === 'string' && row.version !== '' && findValueTextKey(row) !== undefined;

/** An entity tag would count before the version. */
const withoutEtag = ({ '@odata.etag': _etag, ...row }: ServerRecord): ServerRecord => row;
