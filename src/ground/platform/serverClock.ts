// Watermarks are times of this device, and the server compares them with its own. Were they taken from a clock that runs
// ahead, the next pull would skip what the server changed meanwhile: the answers of pulls tell by how much it does.

import { SYNC_BUFFER_SECONDS } from '../../config/constants';
import { steadyNow } from '../../shared/time/steadyClock';

/** Clocks may differ this much: a watermark lies as far before the pull that it stands for. */
const TOLERANCE_MS = SYNC_BUFFER_SECONDS * 1000;

/** A clock that differs by less is as good as any. */
const WRONG_CLOCK_MS = 5 * 60_000;

/** As the last answer showed it; negative when this clock is behind. */
let aheadMs: number | null = null;
/** When it did, and by how much the time that the device shows was behind. */
let answer = { ticks: 0, time: 0, behindMs: 0 };

export function noteServerDate(headers: Headers): void {
  const serverNow = Date.parse(headers.get('Date') ?? '');
  if (Number.isNaN(serverNow)) return;
  aheadMs = steadyNow() - serverNow;
  answer = { ticks: performance.now(), time: Date.now(), behindMs: serverNow - Date.now() };
}

/** Null while no answer has named the time. */
export function serverNow(): number | null {
  if (aheadMs === null) return null;
  return isPutRight() ? Date.now() : steadyNow() - aheadMs;
}

/** Since the last answer the clock has leapt by as much as it was behind; any other leap is a time that the machine slept. */
function isPutRight(): boolean {
  const { ticks, time, behindMs } = answer;
  const leaptMs = Date.now() - time - (performance.now() - ticks);
  return behindMs > WRONG_CLOCK_MS && Math.abs(leaptMs - behindMs) < WRONG_CLOCK_MS;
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
