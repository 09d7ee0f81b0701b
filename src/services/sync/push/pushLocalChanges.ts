// One push of the open account's queue: finish the work that holds changes back, choose and order the rows, send them,
// and tell how it went.

import { makeConnectionGenerationGuard } from '../../../database/base/connectionGeneration';
import type { PendingChange } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { isLevelLogged, logger } from '../../../ground/logger/logger';
import { sleep } from '../../../shared/time/waiting';
import { supportSessionId } from '../../accounts/records/supportSession';
import { repairBeforePush } from '../repair/repairBeforePush';
import { settleRestoredRows } from '../repair/settleRestoredRows';
import { prunePushRefusalReasons } from '../status/pushRefusalReasons';
import { checkPushIdentity } from './checkPushIdentity';
import { type PushPlan, planPush } from './order/planPush';
import { choosePushLanes, type PushLanes } from './order/pushLanes';
import type { PushRun } from './order/pushRuns';
import { isParked } from './order/pushTables';
import { TierPush } from './order/TierPush';
import { createPushContext, type PushContext } from './PushContext';
import { BREVAN_PUSH_CHUNK_SIZE, brevanPushAccessDeniedCount } from './platform/brevanPushClient';
import { readPushHolds } from './pushHeldWork';
import type { PushOutcome } from './pushTypes';
import { forgetFailingRowReports, reportFailingRows, summarizeQueueRows } from './refusals/reportFailingRows';

/**
 * Runs in a fixed order: finish or read what holds changes back, read the queue, plan it, check
 * the identity, choose lanes, send, then sum up. The queue is read after the repair and the held
 * work, since both may alter it. While the tiers are sent, `tiers.pushedIds` and
 * `context.sweptIds` fill up; the summary sorts the plan's candidates by these two sets, so it has
 * to come after the sending. The connection is checked again after long waits, because the
 * database may have been closed or replaced meanwhile.
 */
const NOTHING: PushOutcome = { total: 0, pushed: 0, parked: 0 };
const MAX_TRACED_GROUPS = 25;

const log = logger.child('Sync');

export async function pushLocalChanges(
  signal: AbortSignal,
  startedAt: number,
  generation: number,
  run: PushRun,
): Promise<PushOutcome> {
  // Comes before the repair and any read of the queue, so a support session neither changes nor
  // sends anything.
  if (supportSessionId()) {
    log.info('pushLocalChanges suppressed — support access is read-only; the queue is left intact');
    return NOTHING;
  }
  const checkGeneration = makeConnectionGenerationGuard(generation);
  await repairBeforePush(generation);
  checkGeneration();
  // With `true` the held work is sent first, and the test that comes back covers what is still
  // open after that.
  const isHeld = await readPushHolds({ signal, generation, checkGeneration }, true);
  const queue = await databaseService.getPendingChanges();
  // Takes the ids of the whole queue, held rows included, so a row that merely waits in this push
  // still counts as queued.
  prunePushRefusalReasons(
    queue.map(({ id }) => id),
    generation,
  );
  const plan = await planPush(queue, isHeld);
  if (plan.candidates.length === 0) {
    forgetFailingRowReports();
    return NOTHING;
  }
  await checkPushIdentity(signal);
  // Planning a long queue takes a while; the interface gets its turn before the first rows are sent.
  await sleep(0);
  // The sleep lets other work run, which may close the connection; without this check the push
  // would go on with a plan from the old one.
  checkGeneration();

  const lanes = choosePushLanes(plan);
  const stuckCount = reportFailingRows(lanes);
  log.info(`pushing ${lanes.attempted.length} pending change(s)`);
  // The empty list spares a long queue the building of lines that would not be logged.
  for (const { tableName, recordId, operation, attempts } of isLevelLogged('info') ? lanes.attempted : []) {
    log.info(`pending: table=${tableName}, record=${recordId}, op=${operation}, attempts=${attempts}`);
  }
  const context = createPushContext(signal, generation, startedAt, plan.candidates);
  await settleRestoredRows(context);
  const tiers = new TierPush(context, plan, lanes, run);
  // The counter isn't tied to one push, so only its change tells something: 3 before and 4 after
  // means that a request was denied meanwhile.
  const deniedBefore = brevanPushAccessDeniedCount();
  // A queue of exactly one chunk still counts as short.
  const isLong = lanes.attempted.length > BREVAN_PUSH_CHUNK_SIZE;
  await (isLong ? databaseService.copyLogAfter(() => tiers.pushAll()) : tiers.pushAll());
  const wasDenied = brevanPushAccessDeniedCount() !== deniedBefore;
  return summarizePush({ context, plan, lanes, tiers, stuckCount, wasDenied });
}

interface FinishedPush {
  context: PushContext;
  plan: PushPlan;
  lanes: PushLanes;
  tiers: TierPush;
  stuckCount: number;
  /** The write gate refused a request of this push. */
  wasDenied: boolean;
}

function summarizePush(push: FinishedPush): PushOutcome {
  const { context, plan, tiers } = push;
  // A row may be in both sets and must count once. With 10 candidates, 6 pushed and 2 swept, one
  // of them also pushed, `swept` is 1, `pushed` is 7 and 3 rows are unsent.
  const swept = plan.candidates.filter(({ id }) => context.sweptIds.has(id) && !tiers.pushedIds.has(id));
  const total = plan.candidates.length;
  const pushed = tiers.pushedIds.size + swept.length;
  const unsent = plan.candidates.filter(({ id }) => !tiers.pushedIds.has(id) && !context.sweptIds.has(id));
  const sweptSuffix = swept.length > 0 ? ` (+${swept.length} swept by a refused parent)` : '';
  log.info(`pushed ${tiers.pushedIds.size}/${total} changes${sweptSuffix}`);
  traceReconciliation(push, unsent, swept.length);
  // The two numbers don't overlap: the count of waiting rows leaves out those that are parked
  // themselves.
  const parked = unsent.filter(isParked).length + countWaitingForParked(push, unsent);
  const transientOnlySince = oldestTransientChange(push, unsent);
  return { total, pushed, parked, ...(transientOnlySince && { transientOnlySince }) };
}

/** Rows that can't go before another one that is parked. */
function countWaitingForParked({ plan, tiers }: FinishedPush, unsent: readonly PendingChange[]): number {
  const parkedIds = new Set(unsent.filter(isParked).map(({ id }) => id));
  const waitsForGoal = (id: string) =>
    [...(plan.goalDeletes.get(id) ?? [])].some((goalDelete) => parkedIds.has(goalDelete));
  // Looks two steps back: a row waits for a session delete, which may itself wait for a parked
  // goal delete. The row then counts although the session delete isn't parked.
  const waitsForSessionDelete = (id: string) =>
    (plan.sessionDeletes.get(id) ?? []).some((change) => parkedIds.has(change.id) || waitsForGoal(change.id));
  const waits = (change: PendingChange) =>
    waitsForGoal(change.id) ||
    waitsForSessionDelete(change.id) ||
    parkedIds.has(plan.newGoals.get(change.id) ?? '') ||
    tiers.waitsForParked(change);
  // A row that waits for several reasons is counted once.
  return unsent.filter((change) => !parkedIds.has(change.id) && waits(change)).length;
}

/** Nothing when some failure won't pass by itself. */
function oldestTransientChange(
  { tiers, wasDenied }: FinishedPush,
  unsent: readonly PendingChange[],
): string | undefined {
  // One failure of another kind, or a denied request, is enough to give no time, however many
  // transient ones there are.
  if (wasDenied || tiers.transientFailures === 0 || tiers.otherFailures > 0) return undefined;
  const open = unsent.filter((change) => !isParked(change));
  const isHeldBack = (change: PendingChange) => tiers.isHeldFromTheStart(change);
  // A row that was held from the start and never dispatched says nothing about passing trouble, so
  // it rules the answer out too. The check for an empty list also protects the `reduce` below,
  // which has no start value and would throw.
  if (open.length === 0 || tiers.undispatched(open).some(isHeldBack)) return undefined;
  return open.reduce((oldest, change) =>
    Date.parse(change.createdAt) < Date.parse(oldest.createdAt) ? change : oldest,
  ).createdAt;
}

function traceReconciliation(
  { plan, lanes, tiers, stuckCount }: FinishedPush,
  unsent: readonly PendingChange[],
  swept: number,
): void {
  // Compares the change objects themselves, not their ids. Rows that the lanes left out on purpose
  // are thus not reported as undispatched.
  const unattempted = new Set(lanes.unattempted);
  const undispatched = tiers.undispatched(unsent).filter((change) => !unattempted.has(change));
  const records = (rows: readonly PendingChange[]) =>
    summarizeQueueRows(rows).slice(0, MAX_TRACED_GROUPS).join('; ');
  // Here `pushed` includes the swept rows, unlike the first number in the log line of the summary.
  // Rows that remain or are stuck raise the level to a warning.
  dataTrace.lossEvent(
    'push_reconciliation',
    {
      total: plan.candidates.length,
      pushed: tiers.pushedIds.size + swept,
      swept,
      remaining: unsent.length,
      stuck: stuckCount,
      parked: lanes.parked.length,
      undispatched: undispatched.length,
      remaining_records: records(unsent),
      undispatched_records: records(undispatched),
    },
    unsent.length > 0 || stuckCount > 0 ? 'warn' : 'info',
  );
}
