// After each sync the phases are put right that another device has set back.
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { isRecordedDataInPart } from '../../sync/backfill/historyBounds';
import { onSyncLanded } from '../../sync/onSyncLanded';

const log = logger.child('restoreNewestPhase');

/** Gives the function that ends it. */
export function startRestoringPhases(): () => void {
  return onSyncLanded(() => {
    restorePhases().catch((error: unknown) =>
      log.warn('the phase of a target could not be restored', errorMessage(error)),
    );
  });
}

export async function restorePhases(): Promise<void> {
  // A change that hasn't come yet may be newer than those that are here.
  if (isRecordedDataInPart()) return;
  const { restoreNewestPhases } = await import('./restoreNewestPhase');
  await restoreNewestPhases();
}
