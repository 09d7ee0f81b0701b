import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';

const log = logger.child('SubmitEncounterService');

/** For a step without which the submit goes on. Only a cancellation passes. */
export async function attempt(failure: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (error instanceof SyncCancelledError) throw error;
    log.warn(failure, error);
  }
}
