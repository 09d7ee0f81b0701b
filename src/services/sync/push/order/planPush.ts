// Chooses the rows that a push may send and puts them in order: parents before children, a submitted session after its
// data, and what was deleted with a goal after the goal.

import { IN_ID_LIST, idList } from '../../../../database/base/idList';
import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import type { HoldTest } from '../pushHeldWork';
import { sessionStatusLabel } from '../refusals/sessionStatus';
import { type GoalDeleteWaits, goalDeleteWaits } from './goalDeletes';
import {
  AFTER_NEW_GOAL_PRIORITY,
  GOAL_DELETE_SESSION_PRIORITY,
  HELD_SUBMITTED_ASSIGNMENT_PRIORITY,
  isParked,
  priorityAfterGoalDelete,
  SESSION_OBSERVATION_TABLES,
  tablePriority,
} from './pushTables';

export interface PushPlan {
  /** In the order in which they are sent. */
  candidates: PendingChange[];
  /** By change id. */
  priorities: ReadonlyMap<string, number>;
  /** Ids of the updates of sessions that are submitted on this device. */
  submittedIds: ReadonlySet<string>;
  goalDeletes: GoalDeleteWaits;
  /** For what was recorded on a new goal, the change that creates the goal. */
  newGoals: ReadonlyMap<string, string>;
  /** For such an update, the deletes of its session's data that have to go first. */
  sessionDeletes: ReadonlyMap<string, readonly PendingChange[]>;
}

const log = logger.child('Sync');

export async function planPush(queue: readonly PendingChange[], isHeld: HoldTest): Promise<PushPlan> {
  const goalDeletes = goalDeleteWaits(queue);
  const candidates = queue.filter((change) => !isHeld(change));
  const submittedIds = await probeSubmittedAssignments(candidates);
  const newGoals = await findNewGoals(candidates);
  const priorities = new Map<string, number>();
  const sessionDeletes = new Map<string, PendingChange[]>();
  for (const change of candidates) {
    const { id, tableName } = change;
    if (goalDeletes.has(id)) {
      priorities.set(id, priorityAfterGoalDelete(tableName));
    } else if (submittedIds.has(id) && (await waitsForSessionData(change))) {
      const deletes = candidates.filter(
        (other) => isDeleteOfSession(other, change) && goalDeletes.has(other.id),
      );
      if (deletes.length > 0) sessionDeletes.set(id, deletes);
      priorities.set(
        id,
        deletes.length > 0 ? GOAL_DELETE_SESSION_PRIORITY : HELD_SUBMITTED_ASSIGNMENT_PRIORITY,
      );
    } else {
      const afterGoal = newGoals.has(id) ? AFTER_NEW_GOAL_PRIORITY[tableName] : undefined;
      priorities.set(id, afterGoal ?? tablePriority(tableName));
    }
  }
  // The sort is stable: rows of one priority stay in the order in which they were queued.
  const priorityOf = ({ id }: PendingChange) => priorities.get(id) ?? 0;
  candidates.sort((a, b) => priorityOf(a) - priorityOf(b));
  return { candidates, priorities, submittedIds, goalDeletes, newGoals, sessionDeletes };
}

/**
 * Observations usually go before goals, which the server has long held by then. It would refuse those of a goal that waits
 * in the same queue, and the refusals would keep the goal itself back.
 */
async function findNewGoals(candidates: readonly PendingChange[]): Promise<Map<string, string>> {
  const inserts = candidates.filter(({ operation }) => operation === 'insert');
  const goals = new Map(
    inserts
      .filter(({ tableName }) => tableName === 'msemr_goal')
      .map(({ id, recordId }) => [recordId.toLowerCase(), id]),
  );
  const recorded = inserts.filter(({ tableName }) => tableName in AFTER_NEW_GOAL_PRIORITY);
  if (goals.size === 0 || recorded.length === 0) return new Map();
  const goalIds = idList([...goals.keys()]);
  const rows = await databaseService.executeSql<{ id: string; goalId: string }>(
    `SELECT id, kvt_target_id AS goalId FROM msemr_observation WHERE lower(kvt_target_id) ${IN_ID_LIST}
     UNION ALL
     SELECT c.id, o.kvt_target_id FROM msemr_observationcomponent c
       JOIN msemr_observation o ON o.id = c.msemr_observation_id WHERE lower(o.kvt_target_id) ${IN_ID_LIST}`,
    [goalIds, goalIds],
  );
  const goalOf = new Map(rows.map(({ id, goalId }) => [id, goals.get(goalId.toLowerCase())]));
  return new Map(
    recorded.flatMap(({ id, recordId }): [string, string][] => {
      const goalChange = goalOf.get(recordId);
      return goalChange === undefined ? [] : [[id, goalChange]];
    }),
  );
}

/** The server takes a session as finished once it is submitted: that matters while data of it wait, or when it fails. */
function probeSubmittedAssignments(candidates: readonly PendingChange[]): Promise<Set<string>> {
  const hasSessionData = candidates.some(
    ({ tableName }) => tableName === 'msemr_encounter' || SESSION_OBSERVATION_TABLES.includes(tableName),
  );
  return findSubmits(hasSessionData ? candidates : candidates.filter(isParked));
}

/** Ids of those of the changes that submit a session whose data still wait in the queue. */
export async function findSubmitsAheadOfData(changes: readonly PendingChange[]): Promise<Set<string>> {
  const submits = await findSubmits(changes);
  const ahead = new Set<string>();
  for (const change of changes) {
    if (submits.has(change.id) && (await waitsForSessionData(change))) ahead.add(change.id);
  }
  return ahead;
}

async function findSubmits(changes: readonly PendingChange[]): Promise<Set<string>> {
  const probed = changes.filter(
    ({ tableName, operation }) => tableName === 'kvt_encounterassignment' && operation === 'update',
  );
  if (probed.length === 0) return new Set();
  try {
    const rows = await databaseService.executeSql<{ id: string; statuscode: unknown }>(
      `SELECT id, statuscode FROM kvt_encounterassignment WHERE id ${IN_ID_LIST}`,
      [idList(probed.map(({ recordId }) => recordId))],
    );
    const submitted = new Set(
      rows.filter(({ statuscode }) => sessionStatusLabel(statuscode) === 'Submitted').map(({ id }) => id),
    );
    return new Set(probed.filter(({ recordId }) => submitted.has(recordId)).map(({ id }) => id));
  } catch (error) {
    for (const { recordId } of probed) {
      log.warn(`[sync] submitted-status probe failed for kvt_encounterassignment/${recordId}:`, error);
    }
    // Any of them may be a submit, which must not go before its data.
    return new Set(probed.map(({ id }) => id));
  }
}

async function waitsForSessionData({ recordId }: PendingChange): Promise<boolean> {
  try {
    if (!(await databaseService.hasPendingObservationChangesForSession(recordId))) return false;
  } catch (error) {
    log.warn(`[sync] push-priority probe failed for kvt_encounterassignment/${recordId}:`, error);
    return true;
  }
  log.info(
    `[sync] holding Submitted kvt_encounterassignment/${recordId} behind its unpushed session data — the server would discard the data as accepted`,
  );
  return true;
}

const isDeleteOfSession = (change: PendingChange, { recordId }: PendingChange): boolean =>
  SESSION_OBSERVATION_TABLES.includes(change.tableName) &&
  change.deletedFromSessionId?.toLowerCase() === recordId.toLowerCase();
