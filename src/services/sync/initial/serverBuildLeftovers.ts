// Servers used to build an account's database themselves. What an unfinished download of one left behind is cleared.

import { activeBlobSlot, INITIAL_BLOB_KEY } from '../../../database/files/slotKeys';
import { slotStore } from '../../../database/files/slotStore';
import { deleteSlotUnlessHeldForOthers } from '../../../database/files/slots';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';

const log = logger.child('InitialSyncService.web');

/** Where the server's build could be followed. */
export const pendingPollUrlKey = (environment: string = getEnvironmentName()): string =>
  `initial_sync_pending_poll_url_${environment}`;

/** The deletions run in the background. */
export function clearContinuation(): void {
  void dropPendingDownload();
  slotStore
    .remove(INITIAL_BLOB_KEY)
    .catch((error) => log.warn('clearContinuation: failed to drop legacy encrypted blob', error));
  preferencesStorage.remove(pendingPollUrlKey());
}

async function dropPendingDownload(): Promise<void> {
  try {
    const verdict = await deleteSlotUnlessHeldForOthers(activeBlobSlot(), [getAccountKey()]);
    log.info(
      verdict === 'deleted'
        ? 'clearContinuation (web): dropped pending encrypted blob — next sync re-requests fresh'
        : `clearContinuation (web): the pending encrypted blob was kept (${verdict}): its record does not show it as ` +
            "this account's alone",
    );
  } catch (error) {
    log.warn('clearContinuation: failed to drop pending encrypted blob', error);
  }
}
