// Knows whether and when the app went to the background, so that a time limit that ran out, or a request that broke,
// only because the machine slept is not taken for a failure.
import { AppState } from 'react-native';
import { steadyNow } from '../../shared/time/steadyClock';
import { errorReporter } from '../reporting/errorReporter';

/** How often one running step may get a fresh time limit because the app was suspended. */
export const MAX_SUSPENSION_EXTENSIONS = 4;

/** A timer that fires this much too late was held up by a suspension. */
const LATE_TIMER_MS = 5_000;

export interface ArmedTimer {
  armedAt: number;
  delayMs: number;
}

let lastResumedAt = Date.now();
let backgroundedSinceResume = AppState.currentState === 'background';
/** Kept until the root navigator takes it. */
let unsettledBackgroundAt: number | null = null;

export const appSuspensionTracker = {
  wasSuspendedSince(timeMs: number): boolean {
    return backgroundedSinceResume || lastResumedAt > timeMs;
  },

  /** Whether the app is away, or came back after the time and no longer ago than the window. */
  absenceExplainsFailureSince(timeMs: number, windowMs: number): boolean {
    return backgroundedSinceResume || (lastResumedAt > timeMs && Date.now() - lastResumedAt <= windowMs);
  },

  /** For callers outside this program. */
  isAway(): boolean {
    return backgroundedSinceResume;
  },

  /** When the app first went to the background since the last `takeUnsettledBackground`, as `steadyNow` tells it. */
  unsettledBackgroundAt: (): number | null => unsettledBackgroundAt,

  takeUnsettledBackground(): number | null {
    const backgroundAt = unsettledBackgroundAt;
    unsettledBackgroundAt = null;
    return backgroundAt;
  },
};

export function wasSuspendedDuring(startedAtMs: number, timer?: ArmedTimer | null): boolean {
  if (timer && Date.now() - timer.armedAt >= timer.delayMs + LATE_TIMER_MS) return true;
  return appSuspensionTracker.wasSuspendedSince(startedAtMs);
}

AppState.addEventListener('change', (state) => {
  const now = Date.now();
  if (state === 'background') {
    backgroundedSinceResume = true;
    unsettledBackgroundAt ??= steadyNow();
    errorReporter.setTag('app_backgrounded_at', new Date(now).toISOString());
  } else if (state === 'active' && backgroundedSinceResume) {
    backgroundedSinceResume = false;
    lastResumedAt = now;
  }
});
