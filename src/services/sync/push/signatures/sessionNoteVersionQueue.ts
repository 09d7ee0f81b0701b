// Sessions whose signed note the server still has to keep a version of. Until it has, later changes of their data stay
// on this device: the kept version would contain them already.

import type { PendingChange, SqlRunner } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import type { QueuedChange } from '../../status/pendingChangeTexts';

export type NoteVersionReason = 'submit' | 'cosign';

const TABLE = 'session_note_version_pending';

/** The session that a queued change belongs to; a deleted row has left its session's id behind. */
const SESSION_OF_CHANGE = `CASE
  WHEN pc.operation = 'delete' AND pc.deletedFromSessionId IS NOT NULL THEN pc.deletedFromSessionId
  WHEN pc.tableName = 'kvt_encounterassignment' THEN pc.recordId
  WHEN pc.tableName = 'msemr_observation' THEN
    (SELECT kvt_encounterservice_id FROM msemr_observation WHERE id = pc.recordId)
  WHEN pc.tableName = 'msemr_observationcomponent' THEN
    (SELECT o.kvt_encounterservice_id FROM msemr_observationcomponent c
     JOIN msemr_observation o ON o.id = c.msemr_observation_id WHERE c.id = pc.recordId)
  WHEN pc.tableName = 'kvt_goaltargetobservation' THEN
    (SELECT o.kvt_encounterservice_id FROM kvt_goaltargetobservation a
     JOIN msemr_observationcomponent c ON c.id = a.kvt_observationcomponent_id
     JOIN msemr_observation o ON o.id = c.msemr_observation_id WHERE a.id = pc.recordId)
END`;

const log = logger.child('SessionNoteVersion');

export const isNoteVersionKeepingOn = (): boolean =>
  featureFlagService.isEnabled('enablePreserveSignedNotes');

/** Queues the session, or makes it due again. What a submit still owes stays a submit's. */
export async function queueSessionNoteVersionFetch(
  assignmentId: string,
  executor: SqlRunner = databaseService,
  reason: NoteVersionReason = 'submit',
): Promise<void> {
  await executor.executeSql(
    `INSERT OR REPLACE INTO ${TABLE} (assignmentId, submittedAt, attempts, nextAttemptAt, reason)
     SELECT COALESCE(queued.assignmentId, ?), ?, 0, NULL,
       CASE WHEN ? = 'cosign' AND (queued.assignmentId IS NULL OR queued.reason IS NOT NULL) THEN 'cosign' END
     FROM (SELECT 1) LEFT JOIN ${TABLE} queued ON lower(queued.assignmentId) = lower(?)`,
    [assignmentId, new Date().toISOString(), reason, assignmentId],
  );
}

/** 0 where the database doesn't have the queue yet, and for the time that the server keeps no versions. */
export const countOwedNoteVersions = async (): Promise<number> =>
  isNoteVersionKeepingOn() ? countQueued() : 0;

async function countQueued(): Promise<number> {
  const tables = await databaseService.executeSql(
    "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?",
    [TABLE],
  );
  if (tables.length === 0) return 0;
  const [row] = await databaseService.executeSql<{ n: number }>(`SELECT COUNT(*) AS n FROM ${TABLE}`);
  return row?.n ?? 0;
}

/** As changes of their sessions; the oldest first. */
export async function listOwedNoteVersions(): Promise<QueuedChange[]> {
  if ((await countOwedNoteVersions()) === 0) return [];
  return databaseService.executeSql<QueuedChange>(
    `SELECT '' AS id, 'kvt_encounterassignment' AS tableName, assignmentId AS recordId, attempts,
       submittedAt AS createdAt FROM ${TABLE} ORDER BY submittedAt`,
  );
}

/** For the time that the server keeps no versions: nothing waits for them. */
export async function emptyNoteVersionQueue(): Promise<void> {
  if ((await countQueued()) > 0) await databaseService.executeSql(`DELETE FROM ${TABLE}`);
}

export async function hasOwedSessionNoteVersion(assignmentId: string): Promise<boolean> {
  if ((await countOwedNoteVersions()) === 0) return false;
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM ${TABLE} WHERE lower(assignmentId) = lower(?)`,
    [assignmentId],
  );
  return rows.length > 0;
}

/** Gives the test whether a queued change waits for its session's note version. */
export async function sessionNoteVersionHeldWrites(): Promise<
  (change: Pick<PendingChange, 'id'>) => boolean
> {
  const holdsNothing = () => false;
  try {
    if (!isNoteVersionKeepingOn()) {
      await emptyNoteVersionQueue();
      return holdsNothing;
    }
    if ((await countOwedNoteVersions()) === 0) return holdsNothing;
    const rows = await databaseService.executeSql<{ id: string }>(
      `SELECT pc.id FROM __pending_changes pc
       WHERE lower(${SESSION_OF_CHANGE}) IN (SELECT lower(assignmentId) FROM ${TABLE})`,
    );
    const held = new Set(rows.map(({ id }) => id));
    return ({ id }) => held.has(id);
  } catch (error) {
    log.note('session note version: could not read which writes wait — holding none', error);
    return holdsNothing;
  }
}
