// Several devices may record on the same target of a session. They share one summary, and each knows only a part of its
// entries until a sync has brought the others: afterwards the device of the session's provider puts the summary right.
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isSubmittedSessionSql } from '../../../database/repairs/observationRepairs';
import { combineGuids } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { holdsValueSql } from '../../../queries/clinicalSql';
import { deleteRow, inTransaction, type QueuedWriter } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { sqlLowerIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr, sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';
import { mayWrite } from '../../accounts/records/whoIsHere';
import { enqueueDataCollectionWrite } from '../../observations/persistence/dataCollectionWrites';
import { replaceSplitEntries } from '../../observations/persistence/replaceSplitEntries';
import {
  clearOrDeleteSummaryObservation,
  insertEntry,
} from '../../observations/persistence/summaryObservation';
import { isRecordedDataInPart, readHistoryBounds } from '../../sync/backfill/historyBounds';
import { markDroppedClinicalData } from '../../sync/status/droppedClinicalData';
import type { PulledRowIds } from '../../sync/syncParts';
import { findCollectedTargets, settleRates, settleSummaries } from '../ending/scoreCollectedTargets';
import {
  dropNotes,
  dropNotesOfSessions,
  HAS_ENTRIES_SQL,
  hasPulledData,
  noteChangedObservations,
  noteDeletedObservations,
  readPulledData,
} from './pulledDataNotes';

const ENDED = ['Incomplete', 'ReadytoSubmit'];
const OPEN = ['Scheduled', 'InProgress', ...ENDED];

const log = logger.child('SessionData');

/** By table, the column in which an observation names the row that it belongs to. */
const OWNER_COLUMNS: Readonly<Record<string, string>> = {
  msemr_goal: 'kvt_target_id',
  kvt_encounterassignment: 'kvt_encounterservice_id',
};

/** To be called for every table: of most rows nothing follows. */
export async function notePulledSessionData({ table, ids, isGoing }: PulledRowIds): Promise<void> {
  if (isGoing) await tellOfRemovedData(table, ids);
  if (isGoing && table === 'msemr_observation') await noteDeletedObservations(ids);
  await noteChangedObservations(table, ids);
  if (!isGoing && table === 'msemr_observationcomponent') await replaceSplitEntries(ids);
}

/**
 * With a target or a session that a colleague removes, what was recorded for it disappears from the lists. Whoever recorded
 * it here hears of it: the colleague may not have known. To be called while the rows are still there.
 */
async function tellOfRemovedData(table: string, ids: readonly string[]): Promise<void> {
  const column = OWNER_COLUMNS[table];
  if (!column) return;
  const recorded = await databaseService.executeSql(
    `SELECT 1 FROM ${table} removed JOIN msemr_observation o ON o.${column} = removed.id
     JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE removed.id ${IN_ID_LIST} AND lower(o.kvt_performer_id) = lower(?)
       AND NOT COALESCE(${isSubmittedSessionSql('ea')}, 0)
     LIMIT 1`,
    [idList(ids), signedInUserId() ?? ''],
  );
  if (recorded.length > 0) await markDroppedClinicalData(false);
}

/** The pull is over: does what follows from the data that were noted. Never rejects. */
export async function settlePulledSessionData(): Promise<void> {
  const userId = signedInUserId();
  // Scored by a part of its entries, a session would lose the score that another device has sent.
  if (!userId || !mayWrite() || isRecordedDataInPart()) return;
  const assertSameConnection = guardCurrentConnectionGeneration();
  try {
    // A write, even of nothing, has screens read their lists again.
    if (!(await hasPulledData())) return;
    // From data of other sessions nothing follows, and a download of history brings tens of thousands of them: recording
    // would wait.
    await dropNotesOfSessions(`NOT (${isOwnSessionSql(OPEN)})`, [userId]);
    const { observationIds, deletedRows, notes } = await readPulledData();
    if (notes.length === 0) return;
    // In turn with what is being recorded and corrected here.
    await enqueueDataCollectionWrite(async () => {
      assertSameConnection();
      await inTransaction(async (tx) => {
        await restoreSummaries(tx, deletedRows, userId);
        await dropEmptySummaries(tx, observationIds, userId);
        await keepOneAnswerToAStep(tx, observationIds, userId);
      });
      await scoreEndedSessions(observationIds, userId);
      await dropNotes(notes);
    });
  } catch (error) {
    // The account is being closed.
    if (error instanceof SyncCancelledError) return;
    log.warn('session data that a sync has changed could not be settled; the next sync tries again', error);
  }
}

/** A device that takes back all it has recorded deletes the summary, also from under the entries of others. */
async function restoreSummaries(tx: QueuedWriter, rows: readonly SqlRow[], userId: string): Promise<void> {
  for (const { id, version: _version, ...fields } of rows) {
    const [lost] = await tx.executeSql<{ targetId: string; sessionId: string }>(
      `SELECT o.kvt_target_id AS targetId, ea.id AS sessionId
       FROM (SELECT ? AS id, ? AS kvt_target_id) o JOIN kvt_encounterassignment ea ON ea.id = ?
       WHERE ${HAS_ENTRIES_SQL} AND NOT EXISTS (SELECT 1 FROM msemr_observation stored WHERE stored.id = o.id)
         AND ${isOwnSessionSql(OPEN)}`,
      [id, fields.kvt_target_id, fields.kvt_encounterservice_id, userId],
    );
    if (!lost || !idsEqual(String(id), combineGuids(lost.targetId, lost.sessionId))) continue;
    log.info('a summary that another device had deleted still has entries: it comes back', { id });
    await insertEntry(tx, 'msemr_observation', String(id), fields);
  }
}

/** Another device took back the last entry while this one still counted it. A confirmed zero never had entries. */
async function dropEmptySummaries(
  tx: QueuedWriter,
  observationIds: ReadonlySet<string>,
  userId: string,
): Promise<void> {
  const empty = await tx.executeSql<{ id: string }>(
    `SELECT o.id FROM msemr_observation o JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.id ${IN_ID_LIST} AND ${isOwnSessionSql(OPEN)} AND NOT ${HAS_ENTRIES_SQL}
       AND ${holdsValueSql('o')} AND COALESCE(o.msemr_valuetypequantityvalue, 1) <> 0`,
    [idList(observationIds), userId],
  );
  for (const { id } of empty) await clearOrDeleteSummaryObservation(tx, id);
}

/** Two devices that went on with the same trial may both have answered a step: the later answer counts. */
async function keepOneAnswerToAStep(
  tx: QueuedWriter,
  observationIds: ReadonlySet<string>,
  userId: string,
): Promise<void> {
  const answeredAt = (alias: string) => sqlNormalizedDateTimeExpr(`${alias}.kvt_datetime`);
  const outdated = await tx.executeSql<{ id: string }>(
    `SELECT answer.id FROM msemr_observation o
     JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
     WHERE o.id ${IN_ID_LIST} AND ${isOwnSessionSql(OPEN)} AND EXISTS (
       SELECT 1 FROM kvt_goaltargetobservation later
       WHERE later.kvt_observationcomponent_id = c.id AND later.kvt_goaltarget_id = answer.kvt_goaltarget_id
         AND (${answeredAt('later')}, later.id) > (${answeredAt('answer')}, answer.id))`,
    [idList(observationIds), userId],
  );
  for (const { id } of outdated) await deleteRow(tx, 'kvt_goaltargetobservation', id);
}

async function scoreEndedSessions(observationIds: ReadonlySet<string>, userId: string): Promise<void> {
  const rows = await databaseService.executeSql<{ sessionId: string; targetId: string }>(
    `SELECT o.kvt_encounterservice_id AS sessionId, o.kvt_target_id AS targetId FROM msemr_observation o
     JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.id ${IN_ID_LIST} AND ${isOwnSessionSql(ENDED)}`,
    [idList(observationIds), userId],
  );
  for (const sessionId of new Set(rows.map((row) => row.sessionId))) {
    const changed = new Set(
      rows.filter((row) => row.sessionId === sessionId).map(({ targetId }) => targetId),
    );
    const targets = (await findCollectedTargets(sessionId)).filter(({ targetId }) => changed.has(targetId));
    await settleSummaries(sessionId, targets, false);
    await settleRates(sessionId, targets);
  }
}

/**
 * Of a submitted session the server takes no changes. Earlier sessions may be here in part for as long as the history is being
 * downloaded: what still comes of them is noted then.
 */
function isOwnSessionSql(statuses: readonly string[]): string {
  const { from, downloading } = readHistoryBounds();
  const startedAt = sqlUtcDateTimeExpr('ea.kvt_periodstart');
  return `lower(ea.kvt_encounterpractitioner_id) = lower(?)
    AND ${sqlLowerIn('ea.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, statuses))}
    ${downloading ? `AND ${startedAt} >= '${toSqlUtcDateTime(from)}'` : ''}`;
}
