// Questions to the pending-changes queue, and the steps of a push that sends many rows at once. Each runs on the
// database service or on the executor it is given, a transaction for instance.

import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../config/constants';
import { noteDelivery } from '../database/base/deliveryWatch';
import { IN_ID_LIST, idList } from '../database/base/idList';
import type { PendingChange, SqlRow, SqlRunner } from '../database/base/types';
import { databaseService } from '../database/databaseService';
import type { BeforeWrite } from '../database/queue/settlePendingChange';

type QueueColumns<Columns extends keyof PendingChange> = Pick<PendingChange, Columns>;

/** A queued change as it stood when a push claimed it, with its local row; null when that is gone, and for a delete. */
export interface ClaimedPendingChange extends PendingChange {
  record: SqlRow | null;
}

export interface SessionChangeOptions {
  /** Also the session's signatures. */
  withAttestations?: boolean;
  /** Also the answers to its task-analysis steps. */
  withAnswers?: boolean;
}

export function listPendingChangeSummaries(): Promise<
  QueueColumns<'operation' | 'tableName' | 'recordId'>[]
> {
  return databaseService.executeSql(
    'SELECT operation, tableName, recordId FROM __pending_changes ORDER BY createdAt ASC',
  );
}

export async function getPendingRevisions(
  tableName: string,
  recordIds: readonly string[],
  db: SqlRunner = databaseService,
): Promise<QueueColumns<'operation' | 'tableName' | 'recordId' | 'revision'>[]> {
  if (recordIds.length === 0) return [];
  return db.executeSql(
    `SELECT operation, tableName, recordId, revision FROM __pending_changes
     WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
    [tableName, idList(recordIds)],
  );
}

/** Those of the records that are queued, by their ids. An earlier claim of a row stays. */
export async function markPendingChangesInFlight(
  tableName: string,
  recordIds: readonly string[],
  beforeWrite?: BeforeWrite,
): Promise<ClaimedPendingChange[]> {
  if (recordIds.length === 0) return [];
  const changes = await databaseService.executeSql<PendingChange>(
    `SELECT * FROM __pending_changes WHERE tableName = ? AND recordId ${IN_ID_LIST} ORDER BY recordId`,
    [tableName, idList(recordIds)],
  );
  const ids = changes.map(({ id }) => id);
  const claims = await databaseService.claimPendingChanges(tableName, ids, {
    beforeWrite,
    keepsEarlier: true,
  });
  return changes.flatMap((change) => {
    const claim = claims.get(change.id);
    return claim ? { ...change, ...claim } : [];
  });
}

/** Rows that changed since the acknowledged revision stay. */
export async function deleteAcknowledgedPendingChanges(
  tableName: string,
  acknowledged: readonly QueueColumns<'recordId' | 'revision'>[],
  db: SqlRunner = databaseService,
): Promise<void> {
  if (acknowledged.length === 0) return;
  await db.executeSql(
    `DELETE FROM __pending_changes WHERE tableName = ? AND (recordId, revision) IN
       (SELECT json_extract(value, '$[0]'), json_extract(value, '$[1]') FROM json_each(?))`,
    [tableName, JSON.stringify(acknowledged.map(({ recordId, revision }) => [recordId, revision]))],
  );
  for (const { recordId } of acknowledged) noteDelivery(tableName, recordId);
}

/** For records that the server holds by now: what they still owe is an update of the whole row. */
export async function demotePendingInsertsToUpdates(
  tableName: string,
  recordIds: readonly string[],
  db: SqlRunner = databaseService,
  { moveRevision = false }: { moveRevision?: boolean } = {},
): Promise<void> {
  if (recordIds.length === 0) return;
  await db.executeSql(
    `UPDATE __pending_changes SET operation = 'update', dirtyFields = NULL, revision = revision + ?
     WHERE tableName = ? AND operation = 'insert' AND recordId ${IN_ID_LIST}`,
    [Number(moveRevision), tableName, idList(recordIds)],
  );
}

/** For records that the server has taken after all: a change that was given up is tried again. */
export async function forgetFailedAttempts(
  tableName: string,
  recordIds: readonly string[],
  beforeWrite: BeforeWrite,
): Promise<void> {
  if (recordIds.length === 0) return;
  await databaseService.transaction(async (tx) => {
    beforeWrite();
    await tx.executeSql(
      `UPDATE __pending_changes SET attempts = 0 WHERE tableName = ? AND recordId ${IN_ID_LIST}`,
      [tableName, idList(recordIds)],
    );
  });
}

export async function getSessionPendingChangeIds(
  sessionId: string,
  options: SessionChangeOptions = {},
): Promise<string[]> {
  const changes = await sessionChanges(sessionId, options);
  return changes.map((change) => change.id);
}

export async function sessionHasParkedChanges(
  sessionId: string,
  { withAttestations = false }: Pick<SessionChangeOptions, 'withAttestations'> = {},
): Promise<boolean> {
  const changes = await sessionChanges(sessionId, { withAttestations });
  return changes.some((change) => change.attempts >= PUSH_ATTEMPT_PARK_THRESHOLD);
}

/**
 * Kinds of queued changes that the session's submit doesn't send itself. Deletions that the server refuses for good, or
 * that wait for such a deletion of a target, aren't among them.
 */
export async function changesBesideSubmit(sessionId: string): Promise<Set<'answer' | 'deletion'>> {
  const changes = await sessionChanges(sessionId, { withAnswers: true });
  const [parkedGoal] = await databaseService.executeSql(
    "SELECT 1 FROM __pending_changes WHERE tableName = 'msemr_goal' AND operation = 'delete' AND attempts >= ? LIMIT 1",
    [PUSH_ATTEMPT_PARK_THRESHOLD],
  );
  const kinds = new Set<'answer' | 'deletion'>();
  for (const { operation, tableName, attempts } of changes) {
    if (attempts >= PUSH_ATTEMPT_PARK_THRESHOLD) continue;
    if (operation !== 'delete' && tableName === 'kvt_goaltargetobservation') kinds.add('answer');
    if (operation === 'delete' && !parkedGoal) kinds.add('deletion');
  }
  return kinds;
}

const SESSION_OF_CHANGE = `
     (pc.tableName = 'kvt_encounterassignment' AND pc.recordId = ea.id)
  OR (pc.tableName = 'msemr_encounter' AND pc.recordId = ea.kvt_encounter_id)
  OR (pc.tableName = 'msemr_observation' AND ea.id =
       (SELECT kvt_encounterservice_id FROM msemr_observation WHERE id = pc.recordId))
  OR (pc.tableName = 'msemr_observationcomponent' AND ea.id =
       (SELECT o.kvt_encounterservice_id FROM msemr_observationcomponent c
        JOIN msemr_observation o ON o.id = c.msemr_observation_id WHERE c.id = pc.recordId))
  OR (pc.operation = 'delete' AND pc.deletedFromSessionId = ea.id)`;

const SESSION_OF_ATTESTATION = `
  OR (pc.tableName = 'kvt_attestation' AND LOWER(ea.id) =
       (SELECT LOWER(kvt_regardingobjectid) FROM kvt_attestation WHERE id = pc.recordId))`;

const SESSION_OF_ANSWER = `
  OR (pc.tableName = 'kvt_goaltargetobservation' AND ea.id =
       (SELECT o.kvt_encounterservice_id FROM kvt_goaltargetobservation a
        JOIN msemr_observationcomponent c ON c.id = a.kvt_observationcomponent_id
        JOIN msemr_observation o ON o.id = c.msemr_observation_id WHERE a.id = pc.recordId))`;

function sessionChanges(
  sessionId: string,
  { withAttestations, withAnswers }: SessionChangeOptions,
): Promise<QueueColumns<'id' | 'attempts' | 'operation' | 'tableName'>[]> {
  return databaseService.executeSql(
    `SELECT pc.id, pc.attempts, pc.operation, pc.tableName FROM __pending_changes pc JOIN kvt_encounterassignment ea ON ea.id = ?
     WHERE ${SESSION_OF_CHANGE}${withAttestations ? SESSION_OF_ATTESTATION : ''}${withAnswers ? SESSION_OF_ANSWER : ''}`,
    [sessionId],
  );
}
