// Finds, for chosen changes, the queued new records that they refer to and that the server must have first.

import type { PendingChange } from '../../../../database/base/types';
import type { TableName } from '../../../../database/tables/schema/TABLES';
import { dependentTablesOf, withParentTables } from '../../../../database/tables/syncedTables';
import { isParked, tablePriority } from './pushTables';
import { readLocalRows } from './readLocalRows';

/**
 * A parked parent can be in `owed` without being in `pushable`: the ids are collected before
 * parked changes are left out. Such a parent has its effect through `held` instead.
 */
export interface PushableChanges {
  /** In the order in which they are pushed. */
  pushable: PendingChange[];
  /** Ids of the changes that are taken along. */
  owed: ReadonlySet<string>;
  /** Tables whose rows wait because a parked parent is missing on the server. */
  held: ReadonlySet<string>;
}

/** Parents that are taken along go before everything else. */
export const OWED_PARENT_BOOST = 1000;

const SESSION_PARENTS = withParentTables('msemr_goal');
const PROMPT_PARENTS = withParentTables('kvt_promptlevel', 'kvtemr_goaltarget');
const CARE_PLAN_PARENTS = withParentTables('msemr_careplan', 'msemr_goal');
/** What ties a target to its care plan: observations of the target need it. */
const TARGET_LINK_TABLES: readonly string[] = [
  'msemr_goal',
  'msemr_careplangoal',
  'msemr_careplan',
  'msemr_careplancategory',
] satisfies TableName[];

/**
 * Looks for missing parents only among queued changes that weren't asked for, then treats both
 * groups alike: what isn't parked is pushed, and what is parked decides which tables must wait.
 */
export async function splitPushableChanges(
  requestedIds: ReadonlySet<string>,
  queue: readonly PendingChange[],
  withTargetLinks: boolean,
): Promise<PushableChanges> {
  const requested = queue.filter(({ id }) => requestedIds.has(id));
  const others = queue.filter(({ id }) => !requestedIds.has(id));
  const owedParents = await owedParentInserts(requested, others, withTargetLinks);
  const owed = new Set([...owedParents].map(({ id }) => id));
  const wanted = [...requested, ...owedParents];
  // The boost keeps the order of tables among the parents themselves. A parent in a table without
  // a listed priority gets 99 - 1000 = -901 and still goes before a requested row at 99.
  const priorityOf = ({ id, tableName }: PendingChange) =>
    tablePriority(tableName) - (owed.has(id) ? OWED_PARENT_BOOST : 0);
  return {
    pushable: wanted.filter((change) => !isParked(change)).sort((a, b) => priorityOf(a) - priorityOf(b)),
    owed,
    held: tablesHeldByParked(wanted.filter(isParked)),
  };
}

/** The tables whose rows may refer to these new records. */
export function tablesHeldByParked(changes: readonly PendingChange[]): Set<string> {
  // Only a parked insert counts. A parked update or delete holds no table back.
  const tables = new Set(
    changes.filter(({ operation }) => operation === 'insert').map(({ tableName }) => tableName),
  );
  const held = dependentTablesOf(tables);
  // Reads `held` as it stands at the time of the call. The question about prompts is therefore
  // asked before the observation tables are added below; asked later, it could also be answered by
  // those.
  const touches = (names: Iterable<string>) => [...names].some((name) => tables.has(name) || held.has(name));
  const touchesPrompts = touches(PROMPT_PARENTS);
  if (touches(TARGET_LINK_TABLES)) {
    for (const table of ['msemr_observation', ...dependentTablesOf(['msemr_observation'])]) held.add(table);
  }
  if (touchesPrompts) held.add('kvt_goaltargetobservation');
  return held;
}

/**
 * Goes from the narrowest need to the widest: parents of all requested rows, then prompt parents
 * of trials only, then links of the goals found so far. The last step needs the first, as it
 * starts from goals that are already in the set.
 */
async function owedParentInserts(
  requested: readonly PendingChange[],
  others: readonly PendingChange[],
  withTargetLinks: boolean,
): Promise<Set<PendingChange>> {
  const candidates = others.filter(({ operation }) => operation === 'insert');
  const owed = new Set<PendingChange>();
  if (candidates.length === 0 || requested.length === 0) return owed;
  await addReferredTo(owed, requested, candidates, SESSION_PARENTS);
  const trials = requested.filter(({ tableName }) => tableName === 'kvt_goaltargetobservation');
  await addReferredTo(owed, trials, candidates, PROMPT_PARENTS);
  if (withTargetLinks) await addTargetLinks(owed, candidates);
  return owed;
}

/** Follows the references from row to row through the given tables. */
async function addReferredTo(
  owed: Set<PendingChange>,
  start: readonly PendingChange[],
  candidates: readonly PendingChange[],
  tables: ReadonlySet<string>,
): Promise<void> {
  // Changes that are already owed are left out, so none is followed twice and the loop ends even
  // when records refer to each other.
  const open = new Set(candidates.filter((change) => tables.has(change.tableName) && !owed.has(change)));
  for (let from = start; from.length > 0 && open.size > 0; ) {
    // Any column value that equals the id of a waiting insert counts as a reference, so no list of
    // columns is needed. If a requested row names goal G and G's row names plan P, the first round
    // adds G and the second adds P, provided both tables are among the given ones.
    const values = new Set((await readLocalRows(from)).flatMap((row) => Object.values(row)));
    from = [...open].filter(({ recordId }) => values.has(recordId));
    for (const change of from) {
      owed.add(change);
      open.delete(change);
    }
  }
}

/**
 * Links point at the goal, not the goal at them, so following references from the goal can't find
 * them. This searches the other way round, and only for goals that are themselves taken along.
 */
async function addTargetLinks(owed: Set<PendingChange>, candidates: readonly PendingChange[]): Promise<void> {
  const goalIds = new Set([...owed].filter(isOf('msemr_goal')).map(({ recordId }) => recordId));
  if (goalIds.size === 0) return;
  // Gives the rows, for reading further ids from them, beside their changes, which are what gets
  // owed.
  const linkedBy = async (table: string, column: string, ids: ReadonlySet<unknown>) => {
    const changes = candidates.filter(isOf(table));
    const rows = (await readLocalRows(changes)).filter((row) => ids.has(row[column]));
    const rowIds = new Set(rows.map(({ id }) => id));
    return { rows, changes: changes.filter(({ recordId }) => rowIds.has(recordId)) };
  };
  const planGoals = await linkedBy('msemr_careplangoal', 'kvtemr_goal_id', goalIds);
  const goalTargets = await linkedBy('kvtemr_goaltarget', 'kvtemr_goalid_id', goalIds);
  // Without the filter, a link that has no plan would put null into the set, and each category
  // without a plan would then match it.
  const carePlanIds = new Set(planGoals.rows.map((row) => row.msemr_careplan_id).filter(Boolean));
  const categories = await linkedBy('msemr_careplancategory', 'msemr_careplan_id', carePlanIds);
  const links = [...planGoals.changes, ...goalTargets.changes, ...categories.changes];
  for (const change of links) owed.add(change);
  // The links serve as the starting rows here, which brings in new records that they name, such as
  // the care plan itself.
  await addReferredTo(owed, links, candidates, CARE_PLAN_PARENTS);
}

const isOf =
  (table: string) =>
  ({ tableName }: PendingChange): boolean =>
    tableName === table;
