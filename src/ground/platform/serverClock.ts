// Watermarks are times of this device, and the server compares them with its own. Were they taken from a clock that runs
// ahead, the next pull would skip what the server changed meanwhile: the answers of pulls tell by how much it does.

import { SYNC_BUFFER_SECONDS } from '../../config/constants';
import { noteTrueTime, steadyNow, WRONG_CLOCK_MS } from '../../shared/time/steadyClock';

/** Clocks may differ this much: a watermark lies as far before the pull that it stands for. */
const TOLERANCE_MS = SYNC_BUFFER_SECONDS * 1000;

/** As the last answer showed it, and as `steadyNow` tells the time; negative when this clock is behind. */
let aheadMs: number | null = null;
/** The last answer, and what the clocks of this device showed as it came. */
let told = { serverTime: 0, time: 0, ticks: 0 };

/** The `Date` of an answer. */
export function noteServerDate(date: string | null): void {
  const serverTime = Date.parse(date ?? '');
  if (Number.isNaN(serverTime)) return;
  aheadMs = steadyNow() - serverTime;
  told = { serverTime, time: Date.now(), ticks: performance.now() };
  noteTrueTime(serverTime);
}

/** Of an answer that may come from the engine's memory: later on it could be hours old. */
export function noteFirstServerDate(date: string | null): void {
  if (aheadMs === null) noteServerDate(date);
}

/** Null while no answer has named the time since the program started, the machine slept or the clock was set ahead. */
export function serverNow(): number | null {
  if (aheadMs === null) return null;
  const passedMs = performance.now() - told.ticks;
  const shownMs = Date.now() - told.time;
  return shownMs - passedMs > WRONG_CLOCK_MS
    ? null
    : Math.round(told.serverTime + Math.max(passedMs, shownMs));
}

/**
 * Now, for the times of a session, which are evidence: they go by the server's clock when this device's is plainly wrong, or is
 * put right while the session runs.
 */
export function presentTime(): Date {
  const now = Date.now();
  const server = serverNow();
  return new Date(server !== null && Math.abs(now - server) > WRONG_CLOCK_MS ? server : now);
}

/** Up to when a pull has brought everything that began then, as `steadyNow` tells it: the clock may be set meanwhile. */
export function watermarkOfPull(startedAt: number): string {
  // Where answers name no time, this device's clock is trusted as it is set now.
  const knownAheadMs = aheadMs ?? steadyNow() - Date.now();
  const excessMs = knownAheadMs > TOLERANCE_MS ? knownAheadMs : 0;
  return new Date(startedAt - excessMs - TOLERANCE_MS).toISOString();
}

/** No pull can have reached a time that the server has yet to see. */
export function isAheadOfServer(watermark: string | null): boolean {
  return watermark !== null && aheadMs !== null && Date.parse(watermark) > steadyNow() - aheadMs;
}
