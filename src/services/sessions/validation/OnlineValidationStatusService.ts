// Watches ended sessions until the server has validated them, and takes its verdicts over as they come. A session is left
// alone while it is changed here: the verdict must be about the session that the user sees.
import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { isDatabaseClosedError } from '../../../database/base/openFailures';
import type { SqlRunner } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isGuid } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { steadyNow } from '../../../shared/time/steadyClock';
import { probeReachable } from '../../http/probeReachable';
import { brevanPushOrgIdIfEnabled } from '../../sync/push/platform/brevanPushRoute';
import { DeclinedRecheck } from './DeclinedRecheck';
import { getValidationOutcome } from './getValidationOutcome';
import { ParkedSessions } from './ParkedSessions';
import { PollHistory } from './PollHistory';
import { forgetEmptyAnswers, readLiveStatuses } from './readLiveStatuses';
import type { ServerStatus } from './SessionComparison';
import { ValidationPoll } from './ValidationPoll';
import { listAwaitingSessions } from './validationStatuses';
import { writeVerdicts } from './writeVerdicts';

/**
 * A tick is only a chance to poll: it passes while an earlier poll runs, while the database isn't
 * ready or while the history asks for a pause.
 */
const POLL_EVERY_MS = 1_000;
const PLATFORM_POLL_EVERY_MS = 5_000;
const RESEED_EVERY_MS = 60_000;

const log = logger.child('OnlineValidationStatusService');

export class OnlineValidationStatusService {
  /**
   * The poll gets this same Set and deletes from it, so it must be cleared in place and never
   * replaced. The same goes for the history and the parked list, and all three must be initialised
   * above the poll.
   */
  private readonly queue = new Set<string>();
  private readonly history = new PollHistory();
  private readonly parked = new ParkedSessions();
  private readonly poll = new ValidationPoll(this.queue, this.history, this.parked);
  private readonly declined = new DeclinedRecheck();
  private timer: ReturnType<typeof setInterval> | null = null;
  private immediateTickTimer: ReturnType<typeof setTimeout> | undefined;
  private reseedTimer: ReturnType<typeof setInterval> | undefined;
  /**
   * A stop doesn't reset this, so a quick restart still keeps the platform's pause.
   */
  private lastBrevanPollAt = 0;
  /** The tick's poll that runs; a stop lets go of it. */
  private runningPoll: Promise<boolean> | null = null;
  /** Raised by every start and stop: sessions that were listed before are discarded. */
  private token = 0;
  private onUpdated: (() => void) | null = null;

  // --- Watching -----------------------------------------------------------------------------------

  /** The callback runs whenever a poll changed something that screens show. */
  start(onUpdated: () => void): void {
    this.token += 1;
    this.onUpdated = onUpdated;
    // Not awaited: start returns at once, and sessions join the queue when the database has
    // answered.
    this.seedFromDatabase().catch((error: unknown) => {
      const message = '[OVSS] start: initial seed error:';
      if (isDatabaseClosedError(error)) log.info(message, error);
      else log.warn(message, error);
    });
    // A second start without a stop would otherwise leave the earlier interval running beside the
    // new one.
    clearInterval(this.reseedTimer);
    this.reseedTimer = setInterval(() => {
      this.reseedWhenIdle().catch((error: unknown) => {
        log.note('[OVSS] idle re-seed error:', error);
      });
    }, RESEED_EVERY_MS);
  }

  /**
   * Empties what is held in memory only. The parked sessions stay in device storage, and the next
   * seed loads them again.
   */
  stop(): void {
    this.token += 1;
    this.stopPolling();
    clearInterval(this.reseedTimer);
    this.queue.clear();
    this.history.clear();
    this.parked.clear();
    forgetEmptyAnswers();
    // The poll isn't cancelled by this. Its tick sees that it is no longer the current one and
    // reports nothing, and a restart can poll without waiting for it.
    this.runningPoll = null;
    this.onUpdated = null;
  }

  /**
   * Tells whether ticks are scheduled, not whether start was called: an empty queue ends the ticks
   * until the next enqueue.
   */
  get isRunning(): boolean {
    return this.timer !== null;
  }

  /** For callers outside this program. */
  get queueSize(): number {
    return this.queue.size;
  }

  isAwaitingServerStatus(id: string): boolean {
    return this.queue.has(id);
  }

  /**
   * Parked sessions are accepted here, as only the seeds filter them out. Malformed ids are
   * dropped and the rest is still queued: of three ids with one malformed, two are watched.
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
    // Taken before the read. If a start or stop comes while the database is read, the tokens
    // differ and the list is dropped.
    const { token } = this;
    const ids = await this.listSeedable();
    if (token === this.token && ids.length > 0) this.enqueue(ids);
  }

  /**
   * The local list comes first, so the network is probed only when there is something to watch.
   * Both steps take time, so the token and the empty queue are checked again before anything is
   * queued.
   */
  private async reseedWhenIdle(): Promise<void> {
    if (this.queue.size > 0) return;
    const { token } = this;
    const ids = await this.listSeedable();
    if (ids.length === 0 || !(await probeReachable())) return;
    if (token === this.token && this.queue.size === 0) this.enqueue(ids);
  }

  private async listSeedable(): Promise<string[]> {
    // Must come before the filter: it brings in sessions parked before a restart and releases
    // those whose day is over.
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
    // The interval first fires after a full second. This tick comes sooner, yet after the running
    // code, so ids queued together are polled together.
    this.immediateTickTimer = setTimeout(tick('[OVSS] immediate tick error:'), 0);
    this.timer = setInterval(tick('[OVSS] tick error:'), POLL_EVERY_MS);
  }

  private stopPolling(): void {
    clearTimeout(this.immediateTickTimer);
    if (this.timer !== null) clearInterval(this.timer);
    // Null is what lets the next enqueue start the timers again.
    this.timer = null;
  }

  private get isPolling(): boolean {
    return this.runningPoll !== null;
  }

  private async tick(): Promise<void> {
    if (this.isPolling) return;
    if (this.queue.size === 0) {
      this.stopPolling();
      return;
    }
    // The platform's turn must be asked for last because asking uses it up. Asked earlier, a tick
    // that then fails another check would cost five seconds.
    if (!databaseService.isReady() || !this.history.mayPoll() || !this.takePlatformTurn()) return;
    // Polls a copy, since the poll deletes from the queue. Ids queued meanwhile wait for a later
    // tick.
    const poll = this.updateLocalPendingValidationStatusSessions([...this.queue]);
    this.runningPoll = poll;
    try {
      const hasChanged = await poll;
      // A stop came during the poll, perhaps with a new start: the callback and the timers are no
      // longer this tick's business.
      if (this.runningPoll !== poll) return;
      if (hasChanged) this.onUpdated?.();
      if (this.queue.size === 0) this.stopPolling();
    } finally {
      // Without the comparison, a poll from before a restart would clear the newer one's mark and
      // let two polls run at once.
      if (this.runningPoll === poll) this.runningPoll = null;
    }
  }

  /**
   * Without an org id there is no limit beyond the tick. With one, a poll at 10,000 ms refuses
   * turns up to 14,999 and grants the next from 15,000.
   */
  private takePlatformTurn(): boolean {
    if (brevanPushOrgIdIfEnabled() === null) return true;
    if (steadyNow() < this.lastBrevanPollAt + PLATFORM_POLL_EVERY_MS) return false;
    this.lastBrevanPollAt = steadyNow();
    return true;
  }

  /** Whether the poll changed something that screens show. */
  updateLocalPendingValidationStatusSessions(ids: readonly string[]): Promise<boolean> {
    return this.poll.run(ids);
  }

  // --- For screens and stores ---------------------------------------------------------------------

  /** Null when the server says nothing that can be used. For callers outside this program. */
  async getOnlineValidationStatuses(ids: readonly string[]): Promise<readonly ServerStatus[] | null> {
    const { statuses } = await readLiveStatuses(ids, guardCurrentConnectionGeneration());
    return statuses.length > 0 ? statuses : null;
  }

  readonly getOnlineValidationOutcome = getValidationOutcome;

  /** Writes verdicts into the local rows; nothing is queued. */
  updateLocalStatus(statuses: readonly ServerStatus[], db?: SqlRunner): Promise<void> {
    return writeVerdicts(statuses, db);
  }

  /** Whether a local row was corrected. */
  recheckDeclinedSessions(ids: readonly string[]): Promise<boolean> {
    return this.declined.run(ids);
  }
}

export const onlineValidationStatusService = new OnlineValidationStatusService();
