/*
 * Runs one push on its own, without sync phases or a pull, and turns each way it can end into a
 * boolean; cancellation, a foreign credential slot and other failures differ only in what gets
 * logged.
 */
import { logger } from '../../../ground/logger/logger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { authFailureLogTags } from '../../http/requestErrors';
import { startPush } from '../push/startPush';

const log = logger.child('Sync');

/** The push after a local write. True when nothing is left but parked changes; never rejects. */
export async function pushForMutation(): Promise<boolean> {
  log.info('pushAfterMutation called');
  try {
    const { total, pushed, parked } = await startPush(new AbortController().signal);
    // With 5 queued, 3 pushed and 2 parked this is true; with 1 parked it is false. An empty queue
    // gives true.
    return pushed + parked >= total;
  } catch (error) {
    if (error instanceof SyncCancelledError) {
      log.info('pushAfterMutation cancelled — stopping without retry');
    } else if (error instanceof SlotIdentityMismatchError) {
      log.note(
        'pushAfterMutation refused — the credential slot holds another identity; changes remain queued',
      );
    } else {
      log.warn(
        'pushAfterMutation failed — push incomplete, changes remain queued:',
        error,
        ...authFailureLogTags(error),
      );
    }
    return false;
  }
}
