// The stopwatches that run on the target rows of one session. Every change is stored at once, so that a stopwatch outlives
// the screen and the app and shows on the target's own screen too. What the clinician did last on this screen wins over
// what the device has stored. A stopped stopwatch becomes one recording of its target.
import { logger } from '../../../../ground/logger/logger';
import {
  afterStopwatchWrites,
  removeStopwatchState,
  saveStopwatchState,
  warnStopwatchSaveFailed,
} from '../../../../services/sessions/stopwatchStorage';
import { hasWholeSecond, isAtLeastOneSecond, meetsMinimumSeconds } from '../../../../shared/time/durations';
import { stopwatchNow } from '../../../../shared/time/steadyClock';
import {
  parseStopwatch,
  serializeStopwatch,
  stopwatchCountKey,
  stopwatchKey,
} from '../../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { readStoredStopwatches } from './readStoredStopwatches';
import { elapsedMs, isStopwatchActive, type Stopwatch } from './Stopwatch';

/** What is known of the target when its stopwatch changes. */
export interface TimedTarget {
  readonly id: string;
  readonly name?: string;
  /** Recordings so far. */
  readonly totalTrials?: number;
  /**
   * Zero, null and undefined all mean a period without an end: stopPeriod then cuts nothing off,
   * and advance lets the stopwatch run on.
   */
  readonly observationPeriodSeconds?: number | null;
}

const log = logger.child('SessionDetailsScreen');

/**
 * Each change puts a new Stopwatch object into the map instead of altering the old one. The rows
 * read through useSyncExternalStore, which compares by identity, so a stopwatch altered in place
 * would not be drawn anew. Memory changes first, then the write is started without waiting for it,
 * then the listeners are told.
 */
export class SessionStopwatches {
  /** Advances while a stopwatch runs. */
  tick = 0;
  /**
   * Completed stopwatches live only here: their stored entry is removed when they complete, so a
   * restart of the app doesn't bring them back.
   */
  private readonly timers = new Map<string, Stopwatch>();
  /**
   * A target without an entry counts as zero.
   */
  private readonly counts = new Map<string, number>();
  /** Rises with every change made here: a restore that has read before it reads again. */
  private changes = 0;
  /** Keys whose last write failed. What the device holds of them is out of date. */
  private readonly outdatedKeys = new Set<string>();
  private readonly listeners = new Set<() => void>();

  constructor(private readonly sessionId: string) {}

  /**
   * An arrow property, as are timerOf and countOf, because useTargetStopwatch takes the three off
   * the object and calls them without it.
   */
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  timerOf = (targetId: string): Stopwatch | undefined => this.timers.get(targetId);

  countOf = (targetId: string): number => this.counts.get(targetId) ?? 0;

  /** Running or paused, by target. */
  active(): [targetId: string, stopwatch: Stopwatch][] {
    return [...this.timers].filter(([, stopwatch]) => isStopwatchActive(stopwatch));
  }

  // --- Running ----------------------------------------------------------------------------------------

  /** Goes on from a paused time. */
  start({ id, name }: TimedTarget): void {
    const paused = this.timers.get(id)?.status === 'paused' ? this.timers.get(id) : undefined;
    log.info(paused ? 'Resuming inline timer' : 'Starting inline timer', this.contextOf(id, { name }));
    // Only a paused time is carried on. In every other state `paused` is undefined, elapsedMs
    // gives 0, and the time begins at zero.
    this.run(id, elapsedMs(paused), name ?? paused?.targetName);
  }

  pause(targetId: string): void {
    const stopwatch = this.timers.get(targetId);
    if (stopwatch?.status !== 'running') return;
    log.info('Pausing inline timer', this.contextOf(targetId));
    this.hold(targetId, elapsedMs(stopwatch), stopwatch.targetName);
  }

  resume(targetId: string): void {
    const stopwatch = this.timers.get(targetId);
    if (stopwatch?.status !== 'paused') return;
    log.info('Resuming inline timer', this.contextOf(targetId));
    this.run(targetId, stopwatch.accumulatedMs, stopwatch.targetName);
  }

  stopDuration({ id, totalTrials = 0 }: TimedTarget): void {
    const stopwatch = this.timers.get(id);
    if (!isStopwatchActive(stopwatch)) return;
    log.info('Stopping duration timer', this.contextOf(id));
    // Read once, so that the time that is tested, recorded and, on a refusal, kept is the same
    // one.
    const elapsed = elapsedMs(stopwatch);
    if (!hasWholeSecond(elapsed)) {
      this.forget(id);
    } else if (useDataCollectionStore.getState().addInlineDurationObservation(id, elapsed)) {
      // `totalTrials` was taken before this recording, hence the one more. With 2 recordings
      // before, 3 is noted, and the row shows the stopped time only while the target has exactly
      // 3.
      this.complete(id, elapsed, { trialsAtCompletion: totalTrials + 1 });
    } else {
      // The store has refused the recording. The time is kept as paused at the moment of the stop,
      // so that it can be stopped again or resumed.
      this.hold(id, elapsed, stopwatch?.targetName);
    }
  }

  // --- Observation periods of rates ---------------------------------------------------------------------

  startPeriod(target: TimedTarget): void {
    // The count goes first, so that events of an earlier period don't enter the new one.
    this.clearCount(target.id);
    this.start(target);
  }

  count(targetId: string): void {
    const count = this.countOf(targetId) + 1;
    // Set in memory before the write is done: two quick presses give 1 and 2, even if the device
    // has answered neither.
    this.counts.set(targetId, count);
    this.save(stopwatchCountKey(this.sessionId, targetId), String(count));
    this.changed();
  }

  stopPeriod({ id, observationPeriodSeconds }: TimedTarget): void {
    const stopwatch = this.timers.get(id);
    if (!isStopwatchActive(stopwatch)) return;
    log.info('Stopping rate-OP timer', this.contextOf(id));
    // Without a period the limit is infinite, and Math.min below leaves the time as it is. A
    // period of 10 seconds gives 10 000 ms, so a stop noticed at 10 060 ms records 10 000.
    const periodMs = (observationPeriodSeconds || Number.POSITIVE_INFINITY) * 1000;
    // Nothing was counted after the end, however late it is noticed.
    const elapsed = Math.min(elapsedMs(stopwatch), periodMs);
    const { addInlineRateOpObservation } = useDataCollectionStore.getState();
    // The length is tested first: a period under one second never reaches the store and is dropped
    // below like a finished one. The count has to be read here, before clearCount removes it.
    if (isAtLeastOneSecond(elapsed) && !addInlineRateOpObservation(id, this.countOf(id), elapsed)) {
      // After a refusal the count stays beside the paused time, so that a later stop can record
      // both.
      this.hold(id, elapsed, stopwatch?.targetName);
      return;
    }
    this.clearCount(id);
    // The two are equal only if the time was cut at the limit or met it exactly. An infinite limit
    // never equals a measured time, so a period without an end is never marked as over.
    this.complete(id, 0, { isPeriodOver: elapsed === periodMs });
  }

  /** To be called ten times a second. Ends the periods of the given targets that are over. */
  advance(rateTargets: readonly TimedTarget[]): void {
    // With nothing running the tick stands still and no listener is called, although the interval
    // goes on.
    if (!this.active().some(([, { status }]) => status === 'running')) return;
    for (const target of rateTargets) {
      const stopwatch = this.timers.get(target.id);
      const { observationPeriodSeconds: seconds } = target;
      // A paused period can't run out, and one without a length ends only by stopPeriod from
      // elsewhere.
      if (stopwatch?.status !== 'running' || !seconds) continue;
      if (meetsMinimumSeconds(elapsedMs(stopwatch), seconds)) this.stopPeriod(target);
    }
    // Raises `tick` but not `changes`: otherwise a restore under way would find a change at every
    // tick and read again and again.
    this.tick += 1;
    this.notify();
  }

  // --- Forgetting ---------------------------------------------------------------------------------------

  /** Shows the target as begun, without a time. */
  reset(targetId: string): void {
    this.clearCount(targetId);
    // Completed with a time of 0 and no trial count. The row then shows the target's score if
    // there is one, and the entry isn't dropped when recordings are added.
    this.complete(targetId, 0);
  }

  /** Drops the time and the count without a recording. */
  forget(targetId: string): void {
    this.timers.delete(targetId);
    this.clearCount(targetId);
    this.removeStored(targetId);
    this.changed();
  }

  // --- What the device has stored -------------------------------------------------------------------------

  /** Takes over what other screens and earlier runs of the app have left. Never rejects. */
  async restore(isCancelled: () => boolean): Promise<void> {
    // Only stopwatches that were active before the reading may be dropped for lack of a stored
    // entry. Completed ones have no entry by design and must survive.
    const held = this.active().map(([targetId]) => targetId);
    const { changes } = this;
    try {
      const stored = await afterStopwatchWrites(() => readStoredStopwatches(this.sessionId));
      if (isCancelled()) return;
      // Something was pressed while the device was reading, so the texts may be older than memory.
      // Everything is read anew, with a new list of held stopwatches.
      if (changes !== this.changes) return await this.restore(isCancelled);
      // From here to the end of the loops nothing is awaited, so no press can come between the
      // check above and the taking over.
      for (const [targetId, count] of stored.counts) this.takeCount(targetId, count);
      for (const [targetId, text] of stored.stopwatches) this.takeStopwatch(targetId, text);
      // Active here but no longer stored means that it was ended elsewhere. If the last write of
      // its key failed, the missing entry proves nothing and the stopwatch stays.
      for (const targetId of held.filter((id) => !stored.stopwatches.has(id))) {
        if (!this.isOutdated(targetId)) this.timers.delete(targetId);
      }
    } catch (error) {
      log.warn('Failed to load stopwatch state from storage', error);
    }
    // Tells the listeners without raising `changes`, since taking over stored values is no press.
    // It runs after a failed reading too.
    if (!isCancelled()) this.notify();
  }

  private takeCount(targetId: string, text: string): void {
    if (this.outdatedKeys.has(stopwatchCountKey(this.sessionId, targetId))) return;
    // Text that doesn't begin with a number gives NaN, which becomes 0.
    this.counts.set(targetId, Number.parseInt(text, 10) || 0);
  }

  private takeStopwatch(targetId: string, text: string): void {
    if (this.isOutdated(targetId)) return;
    try {
      const { status, elapsedMs: accumulatedMs, targetName } = parseStopwatch(text);
      if (status === 'notStarted') {
        this.timers.delete(targetId);
        return;
      }
      // The parsed time becomes the time before this run, and a running one starts its run at this
      // very moment. Time up to now is therefore in `accumulatedMs`, and only what follows is
      // measured by the steady clock. A name already held wins over the stored one.
      this.timers.set(targetId, {
        status,
        accumulatedMs,
        ...(status === 'running' && { startedAtMs: stopwatchNow() }),
        targetName: this.timers.get(targetId)?.targetName ?? targetName,
      });
    } catch (error) {
      // Memory keeps what it had for this target, and the other entries are still taken over.
      log.warn('Skipping corrupt stopwatch entry', this.contextOf(targetId), error);
    }
  }

  private isOutdated(targetId: string): boolean {
    return this.outdatedKeys.has(stopwatchKey(this.sessionId, targetId));
  }

  // --- Changes ---------------------------------------------------------------------------------------------

  private run(targetId: string, accumulatedMs: number, targetName: string | undefined): void {
    this.timers.set(targetId, { status: 'running', accumulatedMs, startedAtMs: stopwatchNow(), targetName });
    this.store(targetId, 'running', accumulatedMs, targetName);
  }

  private hold(targetId: string, accumulatedMs: number, targetName: string | undefined): void {
    // Without `startedAtMs`, as elapsedMs returns the accumulated time alone for anything that
    // doesn't run.
    this.timers.set(targetId, { status: 'paused', accumulatedMs, targetName });
    this.store(targetId, 'paused', accumulatedMs, targetName);
  }

  private complete(
    targetId: string,
    accumulatedMs: number,
    how?: Pick<Stopwatch, 'trialsAtCompletion' | 'isPeriodOver'>,
  ): void {
    // Replaces the whole entry, so marks of an earlier completion don't linger.
    this.timers.set(targetId, { status: 'completed', accumulatedMs, ...how });
    this.removeStored(targetId);
    this.changed();
  }

  private clearCount(targetId: string): void {
    // Without a count in memory no write is made.
    if (!this.counts.delete(targetId)) return;
    this.remove(stopwatchCountKey(this.sessionId, targetId));
  }

  private store(targetId: string, status: 'running' | 'paused', elapsed: number, name?: string): void {
    this.save(stopwatchKey(this.sessionId, targetId), serializeStopwatch(status, elapsed, name));
    this.changed();
  }

  private save(key: string, value: string): void {
    this.write(key, saveStopwatchState(key, value), (error) => warnStopwatchSaveFailed(log, error, { key }));
  }

  private removeStored(targetId: string): void {
    log.info('Removing stopwatch', this.contextOf(targetId));
    this.remove(stopwatchKey(this.sessionId, targetId));
  }

  private remove(key: string): void {
    this.write(key, removeStopwatchState(key), (error) =>
      log.warn('Failed to remove timer from storage', { key }, error),
    );
  }

  /**
   * Nobody waits for the result, so both outcomes are handled here and no rejection is left
   * unhandled. An answer of `false` marks the key just as an error does, only without a report.
   * The mark stays until a later write of the same key succeeds, and until then restore ignores
   * what is stored under it.
   */
  private write(key: string, done: Promise<unknown>, report: (error: unknown) => void): void {
    done.then(
      (answer) => {
        if (answer === false) this.outdatedKeys.add(key);
        else this.outdatedKeys.delete(key);
      },
      (error) => {
        this.outdatedKeys.add(key);
        report(error);
      },
    );
  }

  private changed(): void {
    this.changes += 1;
    this.notify();
  }

  private notify(): void {
    // Goes over a copy: a listener added during the round is first called in the next one.
    for (const listener of [...this.listeners]) listener();
  }

  private contextOf(targetId: string, more: object = {}): Record<string, unknown> {
    return { sessionId: this.sessionId, targetId, ...more };
  }
}
