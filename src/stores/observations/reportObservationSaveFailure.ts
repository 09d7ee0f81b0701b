// Tells the user that a data point was not saved: on the settings screen until somebody dismisses it, and at once on
// whatever screen it was tapped.
import { MissingPerformerError } from '../../queries/observations/observations';
import { isRefusedForGood } from '../../services/observations/persistence/requireOpenRecord';
import { describeTiming } from '../../services/sessions/pulled/tellOfUnsavedTimings';
import type { UnsavedTiming } from '../../services/sessions/stopwatchStorage';
import { postSyncNotice } from '../../services/sync/status/syncNotices';
import { useSyncStore } from '../useSyncStore';

const NOT_SIGNED_IN_MESSAGE =
  'Failed to save observation: you are not signed in. Please sign in and try again.';
const NOT_SAVED_MESSAGE = 'Failed to save observation. Please check your device storage and try again.';
/** A full disk refuses every tap: a burst of them is told once. */
const BURST_MS = 10_000;

let lastNotice = { message: '', at: 0 };

/** A press can be repeated; what a stopwatch has timed can't: it stands in the notice. */
export function reportObservationSaveFailure(error: unknown, timing?: UnsavedTiming): void {
  const lost = timing ? ` Please write down what was timed: ${describeTiming(timing)}.` : '';
  reportNotSaved(messageOf(error) + lost);
}

function messageOf(error: unknown): string {
  if (isRefusedForGood(error)) return `Failed to save observation. ${error.message}`;
  return error instanceof MissingPerformerError ? NOT_SIGNED_IN_MESSAGE : NOT_SAVED_MESSAGE;
}

export function reportNotSaved(message: string): void {
  useSyncStore.getState().setSaveError(message);
  const now = Date.now();
  if (message === lastNotice.message && now - lastNotice.at <= BURST_MS) return;
  postSyncNotice(message);
  lastNotice = { message, at: now };
}
