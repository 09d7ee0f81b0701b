// The texts of the card for today's session.
import { countLabel } from '../todos/homeTodoRows';
import type { TodaySession } from './pickTodaySession';

/**
 * Turns times and counts into the card's short texts; the present time is a parameter, so the
 * caller's clock decides when a text changes.
 */
const MINUTE_MS = 60_000;
const SECONDS_PER_HOUR = 3600;

/** "in 1h 5m", "now", "10 min late". */
export function formatCountdown(start: Date, now: Date): string {
  // Rounding up makes 30 seconds before the start "in 1 min", while 30 seconds after it is still
  // "now"; lateness begins at a full minute.
  const minutes = Math.ceil((start.getTime() - now.getTime()) / MINUTE_MS);
  const total = Math.abs(minutes);
  if (total === 0) return 'now';
  const length = total < 60 ? `${total} min` : `${Math.floor(total / 60)}h ${total % 60}m`;
  return minutes > 0 ? `in ${length}` : `${length} late`;
}

/** "1:05:09". */
export function formatElapsed(since: Date, now: Date): string {
  const seconds = Math.max(0, Math.floor((now.getTime() - since.getTime()) / 1000));
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  const minutes = Math.floor(seconds / 60) % 60;
  return `${Math.floor(seconds / SECONDS_PER_HOUR)}:${twoDigits(minutes)}:${twoDigits(seconds % 60)}`;
}

export function scheduleMeta({ session, restCount }: TodaySession): string {
  // A session on the card with none besides it needs no remark, so the text is empty and the
  // link's label leaves it out.
  if (restCount === 0) return session ? '' : 'No more sessions today';
  return countLabel(restCount, session ? 'more session' : 'session');
}
