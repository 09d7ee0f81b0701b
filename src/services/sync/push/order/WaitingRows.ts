// Which rows of a push wait for a later one, because a row that they depend on isn't on the server.

import type { PendingChange } from '../../../../database/base/types';
import { PUSH_PARENT_TABLES } from '../../../../database/tables/syncedTables';
import { logger } from '../../../../ground/logger/logger';
import type { RowPushResult } from '../pushTypes';
import { HeldRows } from './HeldRows';
import type { PushPlan } from './planPush';
import {
  dependentTablesToDefer,
  GOAL_DELETE_SESSION_PRIORITY,
  HELD_SUBMITTED_ASSIGNMENT_PRIORITY,
  isParked,
  SESSION_OBSERVATION_TABLES,
} from './pushTables';

export interface Tier {
  priority: number;
  rows: PendingChange[];
}

export interface Attempt {
  change: PendingChange;
  result: RowPushResult;
}

const log = logger.child('Sync');

export const isInsert = ({ operation }: PendingChange): boolean => operation === 'insert';

export const isOf =
  (...tables: readonly string[]) =>
  ({ tableName }: PendingChange): boolean =>
    tables.includes(tableName);

export class WaitingRows {
  private readonly deferredTables = new Set<string>();
  private readonly held: HeldRows;
  private initially: { deferredTables: ReadonlySet<string>; held: HeldRows };
  private hasDeferredLookup = false;

  /** `sweptIds` and `pushedIds` hold queue rows, and grow while the push goes on. */
  constructor(
    private readonly plan: PushPlan,
    private readonly sweptIds: ReadonlySet<string>,
    private readonly pushedIds: ReadonlySet<string>,
  ) {
    this.held = new HeldRows(plan.candidates);
    this.initially = { deferredTables: new Set(), held: this.held };
  }

  /** `unattempted`: rows that this push doesn't try. */
  async begin(unattempted: readonly PendingChange[]): Promise<void> {
    const inserts = unattempted.filter(isInsert);
    // A new row that isn't tried may wait for good. Only what belongs to it waits, too: one refused session would else keep all
    // data here.
    await this.holdBelowParked(inserts);
    this.defer(await this.held.holdOfPromptLevels(inserts.filter(isOf('kvt_promptlevel'))));
    this.defer(await this.held.holdUnderObservations(inserts.filter(isOf('msemr_observation'))));
    this.initially = { deferredTables: new Set(this.deferredTables), held: this.held.copy() };
  }

  isHeldFromTheStart(change: PendingChange): boolean {
    const { deferredTables, held } = this.initially;
    if (deferredTables.has(change.tableName) || held.has(change)) return true;
    return (
      this.plan.submittedIds.has(change.id) &&
      (held.isSessionMarked(change.recordId) ||
        SESSION_OBSERVATION_TABLES.some((table) => deferredTables.has(table)))
    );
  }

  waitsForParked(change: PendingChange): boolean {
    return this.held.waitsForParked(change);
  }

  async sendableRows({ priority, rows }: Tier): Promise<PendingChange[]> {
    const waitsForData =
      priority === HELD_SUBMITTED_ASSIGNMENT_PRIORITY || priority === GOAL_DELETE_SESSION_PRIORITY;
    if (waitsForData && SESSION_OBSERVATION_TABLES.some((table) => this.deferredTables.has(table))) return [];
    const sendable: PendingChange[] = [];
    const waiting: PendingChange[] = [];
    for (const change of rows) (this.isSendable(change) ? sendable : waiting).push(change);
    const inserts = waiting.filter(isInsert);
    this.defer(await this.held.holdOfPromptLevels(inserts.filter(isOf('kvt_promptlevel'))));
    this.defer(await this.held.holdUnderObservations(inserts.filter(isOf('msemr_observation'))));
    return sendable;
  }

  private isSendable(change: PendingChange): boolean {
    const { goalDeletes, newGoals, sessionDeletes, submittedIds } = this.plan;
    const { sweptIds, pushedIds } = this;
    if (this.deferredTables.has(change.tableName) || sweptIds.has(change.id) || this.held.has(change)) {
      return false;
    }
    if (submittedIds.has(change.id)) {
      if (this.hasDeferredLookup || this.held.isSessionMarked(change.recordId)) return false;
    }
    const newGoal = newGoals.get(change.id);
    if (newGoal !== undefined && !pushedIds.has(newGoal)) return false;
    const awaitedGoals = goalDeletes.get(change.id);
    const awaitedRows = sessionDeletes.get(change.id);
    return (
      (!awaitedGoals || [...awaitedGoals].every((id) => pushedIds.has(id))) &&
      (!awaitedRows || awaitedRows.every(({ id }) => pushedIds.has(id) || sweptIds.has(id)))
    );
  }

  /** A row of a session waits for what it refers to: no submitted session goes before it. */
  noteDeferredLookup(): void {
    this.hasDeferredLookup = true;
  }

  /** Rows that are new here, and parents that the server named, are missing there for whatever refers to them. */
  async deferDependentsOfMissing(priority: number, unsent: readonly Attempt[]): Promise<void> {
    const inserts = unsent.map(({ change }) => change).filter(isInsert);
    await this.holdBelowParked(inserts.filter(isParked));
    this.defer(await this.held.holdUnderObservations(inserts.filter(isOf('msemr_observation'))));
    // What failed for the first times may go with the next push, and the rest with it.
    const open = unsent.filter(({ change }) => !isParked(change));
    const missingParents = open.flatMap(({ result }) => result.missingParentTable ?? []);
    const missing = [
      ...open.flatMap(({ change }) => (isInsert(change) ? change.tableName : [])),
      ...missingParents,
    ];
    if (missing.length > 0) {
      const deferred = dependentTablesToDefer(missing, !missingParents.includes('msemr_observation'));
      this.defer(deferred);
      log.note(
        `[sync] tier ${priority} left ${missing.length} row(s) off the server — deferring ${deferred.size} dependent table(s) to the next sync cycle`,
        { deferredTables: [...deferred] },
      );
    }
    this.defer(await this.held.holdOfPromptLevels(inserts.filter(isOf('kvt_promptlevel'))));
  }

  /** `attemptedTables`: the tables of all rows that this push tries. */
  async deferAfterPassingFailures(
    priority: number,
    attempts: readonly Attempt[],
    attemptedTables: readonly string[],
  ): Promise<void> {
    const failed = attempts.map(({ change }) => change);
    const changed = failed.filter((change) => !isInsert(change));
    this.defer(await this.held.holdUnderObservations(changed.filter(isOf('msemr_observation'))));
    const failedTables = failed.map(({ tableName }) => tableName);
    const dependents = dependentTablesToDefer(failedTables, true);
    this.defer(failedTables);
    this.defer(dependents);
    const isOutOfScope = attempts.some(({ result }) => result.notPermitted);
    if (isOutOfScope) this.defer(attemptedTables.filter((table) => !(table in PUSH_PARENT_TABLES)));
    log.note(
      `[sync] tier ${priority} had ${attempts.length} transient${isOutOfScope ? ' or out-of-scope' : ''} failure(s) — deferring ${dependents.size} dependent table(s) to next sync cycle`,
      { deferredTables: [...dependents] },
    );
  }

  /** What was recorded on a new target waits with it, and all below. */
  private async holdBelowParked(parked: readonly PendingChange[]): Promise<void> {
    const { candidates, newGoals } = this.plan;
    const parkedIds = new Set(parked.map(({ id }) => id));
    const recorded = candidates.filter(({ id }) => parkedIds.has(newGoals.get(id) ?? ''));
    this.defer(await this.held.holdBelowParked([...parked, ...recorded]));
  }

  private defer(tables: Iterable<string>): void {
    for (const table of tables) this.deferredTables.add(table);
  }
}
