// Brings the rows that lead from sessions to their learners, where this device lacks some. One repair runs at a time, and
// none while a sync does; a session is tried again only after a while.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { isGuid } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { ChainWalk } from './ChainWalk';
import { idsJoiningPatient } from './patientChain';

const MAX_SESSIONS_PER_REPAIR = 20;
const RETRY_AFTER_MS = 15 * 60_000;
/** For sessions outside the period that the calendar shows. */
const OFF_SCREEN_RETRY_AFTER_MS = 60 * 60_000;

const log = logger.child('Sync');

const lastAttempts = new Map<string, number>();
/** The server has answered their whole chain, and it has no learner for them. */
const unrepairable = new Set<string>();
let running: Promise<unknown> | null = null;

export const isUnrepairable = (sessionId: string): boolean => unrepairable.has(sessionId);

/** Never rejects. */
export async function waitForRunningRepair(): Promise<void> {
  await Promise.allSettled([running]);
}

/** Gives how many of the sessions now lead to their learner. `now` in milliseconds since the epoch. */
export async function repairPatientChains(
  sessionIds: readonly string[],
  shouldStop: () => boolean = () => false,
  offScreenIds: ReadonlySet<string> = new Set(),
  now: number = Date.now(),
): Promise<number> {
  if (running) {
    await waitForRunningRepair();
    return 0;
  }
  if (shouldStop()) return 0;
  const isDue = (id: string) => {
    const waitMs = offScreenIds.has(id) ? OFF_SCREEN_RETRY_AFTER_MS : RETRY_AFTER_MS;
    return now - (lastAttempts.get(id) ?? Number.NEGATIVE_INFINITY) >= waitMs;
  };
  const candidates = sessionIds.filter((id) => isGuid(id) && isDue(id)).slice(0, MAX_SESSIONS_PER_REPAIR);
  if (candidates.length === 0) return 0;

  const repair = repairCandidates(candidates, shouldStop, now);
  running = repair;
  try {
    return await repair;
  } finally {
    running = null;
  }
}

async function repairCandidates(
  candidates: readonly string[],
  shouldStop: () => boolean,
  now: number,
): Promise<number> {
  const guard = guardCurrentConnectionGeneration();
  const walk = new ChainWalk(() => {
    guard();
    if (shouldStop()) throw new SyncCancelledError();
  });
  let handled: readonly string[] = candidates;
  for (const id of candidates) unrepairable.delete(id);
  try {
    const joined = new Set(await idsJoiningPatient(candidates));
    const dropped = candidates.filter((id) => !joined.has(id));
    if (dropped.length === 0) return 0;
    const answered = new Set<string>();
    handled = [...joined];
    for (const id of dropped) {
      if (await walk.walk(id)) answered.add(id);
      handled = [...handled, id];
    }
    guard();
    return await judge(dropped, answered, walk);
  } catch (error) {
    if (error instanceof SyncCancelledError) return 0;
    handled = candidates;
    throw error;
  } finally {
    for (const id of handled) lastAttempts.set(id, now);
  }
}

async function judge(
  dropped: readonly string[],
  answered: ReadonlySet<string>,
  walk: ChainWalk,
): Promise<number> {
  const joining = new Set(await idsJoiningPatient(dropped));
  const unrepaired = dropped.filter((id) => !joining.has(id));
  for (const id of unrepaired) if (answered.has(id)) unrepairable.add(id);

  const details = {
    unrepairedAssignmentIds: unrepaired.join(','),
    failedReads: walk.count('failed'),
    notServed: walk.count('notServed'),
    deletedOnServer: walk.count('deleted'),
  };
  const share = `${unrepaired.length} of ${dropped.length} dropped assignment(s)`;
  if (unrepaired.some((id) => !answered.has(id))) {
    log.warn(`patient chain repair: ${share} still do not join a patient`, details);
  } else if (unrepaired.length > 0) {
    log.note(`patient chain repair: ${share} have no live patient on the server`, details);
  } else {
    log.note(`patient chain repair: ${joining.size} dropped assignment(s) now join a patient`, details);
  }
  return joining.size;
}
