// Watermarks are times of this device, and the server compares them with its own. Were they taken from a clock that runs
// ahead, the next pull would skip what the server changed meanwhile: the answers of pulls tell by how much it does.

import { SYNC_BUFFER_SECONDS } from '../../config/constants';
import { noteTrueTime, steadyNow, stopwatchNow, WRONG_CLOCK_MS } from '../../shared/time/steadyClock';

/** Clocks may differ this much: a watermark lies as far before the pull that it stands for. */
const TOLERANCE_MS = SYNC_BUFFER_SECONDS * 1000;

/** As the last answer showed it, and as `steadyNow` tells the time; negative when this clock is behind. */
let aheadMs: number | null = null;
/** What `stopwatchNow` lacks to the server's time. */
let lackingMs = 0;

/** The `Date` of an answer. */
export function noteServerDate(date: string | null): void {
  const serverTime = Date.parse(date ?? '');
  if (Number.isNaN(serverTime)) return;
  aheadMs = steadyNow() - serverTime;
  lackingMs = serverTime - stopwatchNow();
  noteTrueTime(serverTime);
}

/** Null while no answer has named the time. */
export const serverNow = (): number | null => (aheadMs === null ? null : stopwatchNow() + lackingMs);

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
