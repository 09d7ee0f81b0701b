// Watches ended sessions until the server has validated them, and takes its verdicts over as they come. A session is left
// alone while it is changed here: the verdict must be about the session that the user sees.
import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { guardCurrentConnectionGeneration } from '../../../database/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { isDatabaseClosedError } from '../../../database/openFailures';
import type { SqlRunner } from '../../../database/types';
import { isGuid } from '../../../shared/ids';
import { parseValidationStatus } from '../../../shared/optionLabels';
import { SyncCancelledError } from '../../../shared/SyncCancelledError';
import { registerSessionServices } from '../../accounts/sessionServices';
import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { probeReachable } from '../../sync/probeReachable';
import { brevanPushOrgIdIfEnabled } from '../../sync/push/brevanPushRoute';
import { registerSyncCallbacks } from '../../sync/syncCallbacks';
import { DeclinedRecheck } from './DeclinedRecheck';
import { getValidationOutcome } from './getValidationOutcome';
import { ParkedSessions } from './ParkedSessions';
import { MAX_FRUITLESS_POLLS, PollHistory } from './PollHistory';
import { forgetEmptyAnswers, type LiveRead, readLiveStatuses } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';
import { isAwaitedStatus, listAwaitingSessions } from './validationStatuses';
import { withoutLocalChanges } from './withoutLocalChanges';
import {
  type LocalVerdict,
  readLocalVerdicts,
  writeVerdicts,
  writeVerdictsUnlessQueued,
} from './writeVerdicts';

/**
 * The first is the beat of the timer, not a promise of a request: a tick may find a poll running,
 * a backoff in force or the platform's longer interval not yet over.
 */
const POLL_EVERY_MS = 1_000;
const PLATFORM_POLL_EVERY_MS = 5_000;
const RESEED_EVERY_MS = 60_000;

const log = logger.child('OnlineValidationStatusService');

/**
 * Ids enter `queue` through `enqueue`, and a tick hands the whole queue to one poll. A session
 * leaves when its verdict is taken over or when it is parked after too many fruitless polls. The
 * poll timer lives only while there is something to watch, whereas the re-seed timer runs from
 * `start` to `stop` and refills an empty queue from the database.
 */
export class OnlineValidationStatusService {
  private readonly queue = new Set<string>();
  private readonly history = new PollHistory();
  private readonly parked = new ParkedSessions();
  private readonly declined = new DeclinedRecheck();
  /**
   * Not null means that polling is on; `startPolling` and `isRunning` go by this.
   */
  private timer: ReturnType<typeof setInterval> | null = null;
  private immediateTickTimer: ReturnType<typeof setTimeout> | undefined;
  private reseedTimer: ReturnType<typeof setInterval> | undefined;
  private lastBrevanPollAt = 0;
  /** The tick's poll that runs; a stop lets go of it. */
  private runningPoll: Promise<boolean> | null = null;
  /** Raised by every start and stop: sessions that were listed before are discarded. */
  private token = 0;
  private onUpdated: (() => void) | null = null;

  // --- Watching -----------------------------------------------------------------------------------

  /** The callback runs whenever a poll changed something that screens show. */
  start(onUpdated: () => void): void {
    // Raised before the seeding, which notes the token as it begins. A seeding left over from an
    // earlier start then finds another number and discards its list.
    this.token += 1;
    this.onUpdated = onUpdated;
    this.seedFromDatabase().catch((error: unknown) => {
      const message = '[OVSS] start: initial seed error:';
      if (isDatabaseClosedError(error)) log.info(message, error);
      else log.warn(message, error);
    });
    // A second start without a stop in between would otherwise leave two re-seed timers running.
    clearInterval(this.reseedTimer);
    this.reseedTimer = setInterval(() => {
      this.reseedWhenIdle().catch((error: unknown) => {
        log.warn('[OVSS] idle re-seed error:', error, BREADCRUMB_ONLY);
      });
    }, RESEED_EVERY_MS);
  }

  /**
   * A poll that is under way is not cancelled here. Letting go of `runningPoll` makes its tick
   * skip the callback when it returns, and lets a later start poll without waiting for it.
   */
  stop(): void {
    this.token += 1;
    this.stopPolling();
    clearInterval(this.reseedTimer);
    this.queue.clear();
    this.history.clear();
    this.parked.clear();
    forgetEmptyAnswers();
    this.runningPoll = null;
    this.onUpdated = null;
  }

  get isRunning(): boolean {
    return this.timer !== null;
  }

  get queueSize(): number {
    return this.queue.size;
  }

  isAwaitingServerStatus(id: string): boolean {
    return this.queue.has(id);
  }

  /**
   * Malformed ids are dropped and the rest still go in: of three ids with one malformed, two are
   * queued and the warning counts 1. An id that is already watched changes nothing, as the queue
   * is a set. Parked sessions are not filtered out here but in `listSeedable`.
   */
  enqueue(ids: string | readonly string[]): void {
    if (isE2eSyncDisabled()) return;
    const given = typeof ids === 'string' ? [ids] : ids;
    const valid = given.filter(isGuid);
    if (valid.length < given.length) {
      log.warn(`[OVSS] enqueue: ignored ${given.length - valid.length} malformed (non-GUID) ID(s)`);
    }
    for (const id of valid) this.queue.add(id);
    if (this.queue.size > 0) this.startPolling();
  }

  /** Watches every session that the local database shows as waiting for its verdict. */
  async seedFromDatabase(): Promise<void> {
    // Noted before the first await, so that a stop or start during the read is noticed afterwards.
    const { token } = this;
    const ids = await this.listSeedable();
    if (token === this.token && ids.length > 0) this.enqueue(ids);
  }

  /**
   * The server is probed after the listing, so nothing goes over the network when no session
   * waits. Both awaits leave time for an `enqueue` or a stop, hence the second look at the queue
   * and the token.
   */
  private async reseedWhenIdle(): Promise<void> {
    if (this.queue.size > 0) return;
    const { token } = this;
    const ids = await this.listSeedable();
    if (ids.length === 0 || !(await probeReachable())) return;
    if (token === this.token && this.queue.size === 0) this.enqueue(ids);
  }

  private async listSeedable(): Promise<string[]> {
    // The parked sessions must be loaded before the filter asks for them, or sessions given up in
    // an earlier run could be watched again at once.
    await this.parked.load();
    return (await listAwaitingSessions()).filter((id) => !this.parked.has(id));
  }

  // --- Polling ------------------------------------------------------------------------------------

  private startPolling(): void {
    if (this.timer !== null) return;
    const tick = (failure: string) => () => {
      this.tick().catch((error: unknown) => {
        if (error instanceof SyncCancelledError) {
          log.debug('[OVSS] tick ended: its database connection was let go');
        } else log.warn(failure, error);
      });
    };
    // Runs after the caller's synchronous work, so ids that are queued in the same go share the
    // first poll. Without it the first poll would wait for a full interval.
    this.immediateTickTimer = setTimeout(tick('[OVSS] immediate tick error:'), 0);
    this.timer = setInterval(tick('[OVSS] tick error:'), POLL_EVERY_MS);
  }

  /**
   * Ends the ticks but not a poll that is running. Setting `timer` to null is what allows
   * `startPolling` to begin again.
   */
  private stopPolling(): void {
    clearTimeout(this.immediateTickTimer);
    if (this.timer !== null) clearInterval(this.timer);
    this.timer = null;
  }

  private get isPolling(): boolean {
    return this.runningPoll !== null;
  }

  private async tick(): Promise<void> {
    // The interval doesn't wait for a slow poll; ticks that come meanwhile end here, so two ticks
    // never poll side by side.
    if (this.isPolling) return;
    if (this.queue.size === 0) {
      this.stopPolling();
      return;
    }
    // `takePlatformTurn` must stay last because it notes the time when it grants a turn. Asked
    // earlier, it would use up the turn on a tick that the database or the backoff then holds
    // back.
    if (!databaseService.isReady() || !this.history.mayPoll() || !this.takePlatformTurn()) return;
    // The poll gets a copy, since `enqueue` may add to the queue while it runs.
    const poll = this.updateLocalPendingValidationStatusSessions([...this.queue]);
    this.runningPoll = poll;
    try {
      const hasChanged = await poll;
      // A stop came meanwhile, perhaps with a new start and a poll of its own. This result belongs
      // to the earlier watch and must neither call back nor stop the timer.
      if (this.runningPoll !== poll) return;
      if (hasChanged) this.onUpdated?.();
      if (this.queue.size === 0) this.stopPolling();
    } finally {
      // Clears its own poll only; a newer one would otherwise lose its guard against a second
      // poll.
      if (this.runningPoll === poll) this.runningPoll = null;
    }
  }

  /**
   * Without the platform route every tick has its turn. With it, a turn taken at 10,000 ms refuses
   * ticks up to 14,999 and grants one from 15,000 on.
   */
  private takePlatformTurn(): boolean {
    if (brevanPushOrgIdIfEnabled() === null) return true;
    if (Date.now() < this.lastBrevanPollAt + PLATFORM_POLL_EVERY_MS) return false;
    this.lastBrevanPollAt = Date.now();
    return true;
  }

  /** Whether the poll changed something that screens show. */
  async updateLocalPendingValidationStatusSessions(ids: readonly string[]): Promise<boolean> {
    // Taken before the first await, so that the later checks refer to the connection with which
    // this poll began.
    const checkGeneration = guardCurrentConnectionGeneration();
    const pollable = (await withoutUnsent(ids)).filter((id) => !this.history.isBackedOff(id));
    if (pollable.length === 0) return false;
    const read = await readLiveStatuses(pollable, checkGeneration);
    // The bookkeeping comes before the early return, because an answer without statuses still
    // counts towards giving a session up.
    const hasParked = read.attempted && this.followPoll(pollable, read);
    if (read.statuses.length === 0) return hasParked;
    const usable = await withoutLocalChanges(read);
    if (usable.length === 0) return false;
    const locals = await readLocalVerdicts(usable.map(({ encounterServiceId }) => encounterServiceId));
    checkGeneration();

    // Statuses go three ways. One that is settled goes to `takeOver`. One still open over a local
    // Passed or Error is written back as a demotion. One still open over another local status
    // needs no write, and its session stays queued.
    const isOpen = (status: ServerStatus) => isStillOpen(status, locals.get(status.encounterServiceId));
    const demoted = usable.filter((status) => isOpen(status) && isDemotion(status, locals));
    for (const { encounterServiceId: id, validationStatus } of demoted) {
      log.warn(
        `[OVSS] poll: server re-armed validation on a locally settled row — demoting to ${validationStatus}`,
        { ...BREADCRUMB_ONLY, id },
      );
    }
    // Demoted sessions are not taken off the queue: they wait for a verdict again.
    const reopened = await writeVerdictsUnlessQueued(demoted, checkGeneration);
    const settled = usable.filter((status) => !isOpen(status));
    const hasSettled = await this.takeOver(settled, locals, checkGeneration);
    return hasSettled || reopened.size > 0 || hasParked;
  }

  /** Whether a session was parked. */
  private followPoll(ids: readonly string[], read: LiveRead): boolean {
    // Without a single successful query the sessions are not to blame: no poll is counted against
    // them, and the next one is merely put off.
    if (read.queriedOkIds.size === 0) {
      log.info(`[OVSS] poll: no answer — next poll in ${this.history.notePollFailed()}ms`);
      return false;
    }
    const given = this.history.notePollAnswered(ids, read);
    for (const id of given) {
      log.warn(
        `[OVSS] poll: id=${id} absent from server after ${MAX_FRUITLESS_POLLS} polls — dequeuing for 24h (record never pushed, or deleted server-side)`,
      );
      this.park(id);
    }
    // A session that the server returns after all is no longer parked. `remove` tells whether it
    // was, so the list is saved only when something changed.
    const returned = [...read.returnedIds].filter((id) => this.parked.remove(id));
    if (given.length + returned.length > 0) void this.parked.save();
    return given.length > 0;
  }

  /** Writes settled verdicts and ends the watch on their sessions. Whether anything came of it. */
  private async takeOver(
    settled: readonly ServerStatus[],
    locals: ReadonlyMap<string, LocalVerdict>,
    checkGeneration: () => void,
  ): Promise<boolean> {
    // The two lists differ on purpose. A decline still without its reason is written but not done,
    // and a verdict that the local row already shows is done without a write.
    const writes: ServerStatus[] = [];
    const done = new Set<string>();
    for (const status of settled) {
      const { encounterServiceId: id, validationStatus, declinedReason } = status;
      // On the first such answer `waits` is 1 and the decline is written. Later answers without a
      // reason write nothing until the limit is reached and the session is parked. If the reason
      // comes in between, the code below forgets the count, writes the reason and ends the watch.
      if (validationStatus === 'Failed' && declinedReason === null) {
        // The user sees at once that the session was declined; why follows.
        const waits = this.history.countReasonWait(id);
        if (waits === 1) writes.push(status);
        if (waits < MAX_FRUITLESS_POLLS) continue;
        log.warn(
          `[OVSS] poll: id=${id} Failed+null reason after ${MAX_FRUITLESS_POLLS} retries — dequeuing for 24h`,
        );
        this.history.forgetReasonWait(id);
        this.park(id);
        void this.parked.save();
        done.add(id);
        continue;
      }
      this.history.forgetReasonWait(id);
      // Passed over a local Passed without a reason needs no write. A decline gets here with its
      // reason and is always written, as is a status that carries a reason, since the comparison
      // covers the status alone.
      const isKnown =
        validationStatus !== 'Failed' &&
        declinedReason === null &&
        locals.get(id)?.kvt_validationstatus === validationStatus;
      if (!isKnown) writes.push(status);
      done.add(id);
    }
    const written = await writeVerdictsUnlessQueued(writes, checkGeneration);
    for (const { encounterServiceId: id } of writes) {
      // Staying out of `done` keeps the session in the queue, so a later poll asks for it again.
      if (written.has(id)) continue;
      // Changed here meanwhile: its next verdict counts.
      this.history.forgetReasonWait(id);
      done.delete(id);
    }
    for (const id of done) this.queue.delete(id);
    // True also when a watch ended without a write, since `isAwaitingServerStatus` then answers
    // differently.
    return written.size + done.size > 0;
  }

  /**
   * Leaves the saving to the callers, so that `followPoll` can park several sessions and save
   * once.
   */
  private park(id: string): void {
    this.parked.add(id);
    this.queue.delete(id);
  }

  // --- For screens and stores ---------------------------------------------------------------------

  /** Null when the server says nothing that can be used. */
  async getOnlineValidationStatuses(ids: readonly string[]): Promise<readonly ServerStatus[] | null> {
    const { statuses } = await readLiveStatuses(ids, guardCurrentConnectionGeneration());
    return statuses.length > 0 ? statuses : null;
  }

  readonly getOnlineValidationOutcome = getValidationOutcome;

  /** Writes verdicts into the local rows; nothing is queued. */
  updateLocalStatus(statuses: readonly ServerStatus[], db?: SqlRunner): Promise<void> {
    // Unlike the poll's writes, this one doesn't go through `writeVerdictsUnlessQueued`. A caller
    // may pass its own `db` to have the rows written through that.
    return writeVerdicts(statuses, db);
  }

  /** Whether a local row was corrected. */
  recheckDeclinedSessions(ids: readonly string[]): Promise<boolean> {
    return this.declined.run(ids);
  }
}

/** The server can't judge a session that it never got. */
async function withoutUnsent(ids: readonly string[]): Promise<readonly string[]> {
  try {
    const unsent = await databaseService.getEncounterAssignmentIdsNotYetOnServer(ids);
    return ids.filter((id) => !unsent.has(id));
  } catch (error) {
    // A cancelled run must end the poll, so it is passed on. After another failure, asking for a
    // few sessions too many is preferred to not polling.
    if (error instanceof SyncCancelledError) throw error;
    log.warn('[OVSS] poll: not-yet-on-server check failed — polling all queued IDs', error);
    return ids;
  }
}

/** A pending session that comes with a new reason is news as much as a verdict. */
function isStillOpen(
  { validationStatus, declinedReason }: ServerStatus,
  local: LocalVerdict | undefined,
): boolean {
  // Example: the server says Pending with reason "B" while the local row holds "A". The session
  // then counts as settled, so `takeOver` writes the reason and ends the watch. Without a local
  // row there is nothing to compare, and the status alone decides.
  const hasNewReason =
    validationStatus === 'Pending' &&
    declinedReason !== null &&
    local !== undefined &&
    local.kvt_form_reasondenied !== declinedReason;
  return isAwaitedStatus(validationStatus) && !hasNewReason;
}

function isDemotion(
  { encounterServiceId }: ServerStatus,
  locals: ReadonlyMap<string, LocalVerdict>,
): boolean {
  // A local Failed doesn't count here: an open status from the server over it is neither logged
  // nor written as a demotion.
  const local = parseValidationStatus(locals.get(encounterServiceId)?.kvt_validationstatus);
  return local === 'Passed' || local === 'Error';
}

/**
 * The one instance that the registrations below hand out. Queue, timers and parked sessions live
 * in it, so a second one would poll on its own.
 */
export const onlineValidationStatusService = new OnlineValidationStatusService();

registerSyncCallbacks({ enqueueValidationPolling: (id) => onlineValidationStatusService.enqueue(id) });
registerSessionServices({ onlineValidationStatusService });
