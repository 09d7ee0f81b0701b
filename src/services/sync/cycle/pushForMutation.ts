import { SyncCancelledError } from '../../../shared/SyncCancelledError';
import { authFailureLogTags } from '../../api/requestErrors';
import { SlotIdentityMismatchError } from '../../auth/identityErrors';
import { logger } from '../../logger/logger';
import { BREADCRUMB_ONLY } from '../../logger/logRecord';
import { startPush } from '../push/startPush';

const log = logger.child('Sync');

/** The push after a local write. True when nothing is left but parked changes; never rejects. */
export async function pushForMutation(): Promise<boolean> {
  log.info('pushAfterMutation called');
  try {
    const { total, pushed, parked } = await startPush(new AbortController().signal);
    return pushed + parked >= total;
  } catch (error) {
    if (error instanceof SyncCancelledError) {
      log.info('pushAfterMutation cancelled — stopping without retry');
    } else if (error instanceof SlotIdentityMismatchError) {
      log.warn(
        'pushAfterMutation refused — the credential slot holds another identity; changes remain queued',
        BREADCRUMB_ONLY,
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
