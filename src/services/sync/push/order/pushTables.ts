// The order of a push beyond the tables' own priorities, and the rules that hold for whole tables.

import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../../../config/constants';
import type { PendingChange } from '../../../../database/base/types';
import { NAV_PROPERTY_BINDINGS } from '../../../../database/tables/navPropertyBindings';
import { partsOf, type TablePart, tablesWhere } from '../../../../database/tables/schema/TABLES';
import type { SessionPart } from '../../../../database/tables/schema/table';
import { dependentTablesOf, PUSH_TABLE_PRIORITY } from '../../../../database/tables/syncedTables';

type Change = Pick<PendingChange, 'tableName' | 'operation'>;

const tablesOfSession = (...parts: readonly SessionPart[]): readonly string[] =>
  tablesWhere(({ push }) => push?.sessionPart && parts.includes(push.sessionPart));

/** What is recorded in a session. */
export const SESSION_OBSERVATION_TABLES = tablesOfSession('dataPoint', 'trial', 'response');

export const SESSION_SHELL_TABLES = tablesOfSession('frame');

/** Tables of which only the rows under an observation that waits are held, not all rows. */
export const TRIAL_TABLES = tablesOfSession('trial');

/** A row of these tables that couldn't be checked keeps submitted sessions back. Answers to steps name nothing that is checked. */
export const LOOKUP_SENSITIVE_SESSION_TABLES = tablesOfSession('frame', 'dataPoint', 'trial').filter(
  (table) => NAV_PROPERTY_BINDINGS[table],
);

/** A change in these tables that is given up is lost clinical data: the user hears of it. */
export const CLINICAL_DROP_TABLES = tablesOfSession('dataPoint', 'trial');

/** What is deleted together with a goal; owners stand before what they own. */
export const GOAL_DELETE_CASCADE: readonly TablePart[] = [
  ...partsOf('msemr_goal'),
  // The goal names its team, not the team its goal.
  { table: 'msemr_careteam', column: 'id', ownerTable: 'msemr_careteam' },
  ...partsOf('msemr_careteam'),
];

const UNLISTED_TABLE_PRIORITY = 99;
const GOAL_PRIORITY = tablePriority('msemr_goal');
const OTHER_CASCADE_TABLES = GOAL_DELETE_CASCADE.map(({ table }) => table).filter(
  (table) => table !== 'msemr_careplangoal',
);

/** A submitted session goes after every table of its data. */
export const HELD_SUBMITTED_ASSIGNMENT_PRIORITY =
  Math.max(...SESSION_OBSERVATION_TABLES.map(tablePriority)) + 0.5;
const CARE_PLAN_GOAL_AFTER_GOAL_DELETE =
  Math.max(...OTHER_CASCADE_TABLES.map((table) => afterGoal(tablePriority(table)))) + 0.1;
/** The same, once deletes of that data have waited for the delete of a goal. */
export const GOAL_DELETE_SESSION_PRIORITY =
  Math.max(...SESSION_OBSERVATION_TABLES.map((table) => afterGoal(tablePriority(table)))) + 0.25;

/** What was recorded on a goal that is new on this device goes after the goal, in the order of its own tables. */
export const AFTER_NEW_GOAL_PRIORITY: Readonly<Record<string, number>> = {
  msemr_observation: GOAL_PRIORITY + 0.5,
  msemr_observationcomponent: GOAL_PRIORITY + 0.6,
};

/** Lower goes first. */
export function tablePriority(table: string): number {
  return PUSH_TABLE_PRIORITY[table] ?? UNLISTED_TABLE_PRIORITY;
}

/** For a row that must not go before a goal's delete. */
export function priorityAfterGoalDelete(table: string): number {
  return table === 'msemr_careplangoal' ? CARE_PLAN_GOAL_AFTER_GOAL_DELETE : afterGoal(tablePriority(table));
}

export const isParked = ({ attempts }: Pick<PendingChange, 'attempts'>): boolean =>
  attempts >= PUSH_ATTEMPT_PARK_THRESHOLD;

/** A change of the care plan that the server may refuse to this user for good. */
export const isNotPermittedSettleable = ({ tableName, operation }: Change): boolean =>
  tableName === 'kvt_goallifecycleactivity' || (tableName === 'msemr_goal' && operation !== 'insert');

/**
 * The tables whose rows must wait while rows of the given ones are missing on the server. With `sparesTrials`, trials
 * don't wait for observations as a table: whoever asks holds back the trials of the missing ones.
 */
export function dependentTablesToDefer(tables: Iterable<string>, sparesTrials: boolean): Set<string> {
  const given = new Set(tables);
  const deferred = dependentTablesOf(given);
  if (!sparesTrials || !given.has('msemr_observation')) return deferred;
  const neededByOthers = dependentTablesOf([...given].filter((table) => table !== 'msemr_observation'));
  for (const table of TRIAL_TABLES) {
    if (!neededByOthers.has(table) && !given.has(table)) deferred.delete(table);
  }
  return deferred;
}

function afterGoal(priority: number): number {
  return priority <= GOAL_PRIORITY ? GOAL_PRIORITY + priority / 100 : priority;
}
