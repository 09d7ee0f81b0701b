// Tells the user that a data point was not saved.
import { MissingPerformerError } from '../../queries/observations/observations';
import { useSyncStore } from '../useSyncStore';

const NOT_SIGNED_IN_MESSAGE =
  'Failed to save observation: you are not signed in. Please sign in and try again.';
const NOT_SAVED_MESSAGE = 'Failed to save observation. Please check your device storage and try again.';

export function reportObservationSaveFailure(error: unknown): void {
  const isSignedOut = error instanceof MissingPerformerError;
  useSyncStore.getState().setSaveError(isSignedOut ? NOT_SIGNED_IN_MESSAGE : NOT_SAVED_MESSAGE);
}
