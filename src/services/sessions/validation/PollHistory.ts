// How the polls of validation verdicts went so far, and what follows from it: a server that doesn't answer is asked less
// often, as is one that doesn't know a session.
import { steadyNow } from '../../../shared/time/steadyClock';
import type { LiveRead } from './readLiveStatuses';

const FIRST_PAUSE_MS = 2_000;
const LONGEST_PAUSE_MS = 30_000;
const MISSES_BEFORE_BACKOFF = 10;
const MISS_BACKOFF_MS = 5_000;
/** After so many answers without the session, or without its reason, it is parked. */
export const MAX_FRUITLESS_POLLS = 60;

export class PollHistory {
  /** By session: answered polls that did not contain it. */
  private readonly serverMissCounts = new Map<string, number>();
  private readonly missBackoffUntil = new Map<string, number>();
  /** By session: polls that called it failed without a reason. */
  private readonly reasonWaitRetries = new Map<string, number>();
  private consecutiveFailedPolls = 0;
  private nextPollNotBefore = 0;

  mayPoll(): boolean {
    return steadyNow() >= this.nextPollNotBefore;
  }

  isBackedOff(id: string): boolean {
    return (this.missBackoffUntil.get(id) ?? 0) > steadyNow();
  }

  /** The server answered nothing at all. Gives the pause until the next poll. */
  notePollFailed(): number {
    const pauseMs = Math.min(FIRST_PAUSE_MS * 2 ** this.consecutiveFailedPolls, LONGEST_PAUSE_MS);
    this.consecutiveFailedPolls += 1;
    this.nextPollNotBefore = steadyNow() + pauseMs;
    return pauseMs;
  }

  /** Gives the sessions that the server has not known for too long. */
  notePollAnswered(ids: readonly string[], { queriedOkIds, returnedIds }: LiveRead): string[] {
    this.consecutiveFailedPolls = 0;
    this.nextPollNotBefore = 0;
    const given: string[] = [];
    for (const id of ids) {
      if (returnedIds.has(id)) this.forgetMisses(id);
      else if (queriedOkIds.has(id) && this.countMiss(id) >= MAX_FRUITLESS_POLLS) {
        this.forgetMisses(id);
        given.push(id);
      }
    }
    return given;
  }

  /** How often the session was failed without a reason by now. */
  countReasonWait(id: string): number {
    const count = (this.reasonWaitRetries.get(id) ?? 0) + 1;
    this.reasonWaitRetries.set(id, count);
    return count;
  }

  forgetReasonWait(id: string): void {
    this.reasonWaitRetries.delete(id);
  }

  clear(): void {
    this.serverMissCounts.clear();
    this.missBackoffUntil.clear();
    this.reasonWaitRetries.clear();
    this.consecutiveFailedPolls = 0;
    this.nextPollNotBefore = 0;
  }

  private countMiss(id: string): number {
    const misses = (this.serverMissCounts.get(id) ?? 0) + 1;
    this.serverMissCounts.set(id, misses);
    if (misses >= MISSES_BEFORE_BACKOFF) this.missBackoffUntil.set(id, steadyNow() + MISS_BACKOFF_MS);
    return misses;
  }

  private forgetMisses(id: string): void {
    this.serverMissCounts.delete(id);
    this.missBackoffUntil.delete(id);
  }
}
