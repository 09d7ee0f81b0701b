// A session may be ended on another device, which doesn't know that a target is still being timed here. Nothing shows that time
// once the session is over: whoever measured it has to hear of it.
import { formatTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { formatDurationMs, hasWholeSecond } from '../../../shared/time/durations';
import { postSyncNotice } from '../../sync/status/syncNotices';
import { takeUnsavedTimings, type UnsavedTiming } from '../stopwatchStorage';

const log = logger.child('Stopwatches');

/** Of a session that has ended. Never rejects. */
export async function tellOfUnsavedTimings(sessionId: string): Promise<void> {
  try {
    const timings = (await takeUnsavedTimings(sessionId)).filter(({ elapsedMs }) =>
      hasWholeSecond(elapsedMs),
    );
    if (timings.length === 0) return;
    postSyncNotice(
      'Your session ended while targets were still being timed on this device. These times were not saved: ' +
        `${timings.map(describeTiming).join('; ')}. Please add what belongs to the session before it is submitted, or ask your agency to.`,
    );
  } catch (error) {
    log.warn(
      'could not look for times that were not recorded before their session ended',
      { sessionId },
      error,
    );
  }
}

export function describeTiming({ targetName = 'a target', elapsedMs, status, count }: UnsavedTiming): string {
  const counted = count > 0 ? `${count} in ` : '';
  const until = status === 'running' ? ` until ${formatTime(presentTime().toISOString())}` : '';
  return `${targetName}, ${counted}${formatDurationMs(elapsedMs)}${until}`;
}
