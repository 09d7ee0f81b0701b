// Asks the server again about declined sessions: the organisation may have corrected its verdict.

import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../services/sync/syncService';
import type { SessionsStore } from './SessionsState';

const log = logger.child('SessionsStore');

/** Gives whether a stored session was corrected. Never rejects. */
export async function recheckDeclined(sessionIds: readonly string[]): Promise<boolean> {
  if (sessionIds.length === 0 || !syncService.getIsOnline()) return false;
  try {
    return await onlineValidationStatusService.recheckDeclinedSessions(sessionIds);
  } catch (error) {
    log.note('declined re-check failed', { message: errorMessage(error) });
    return false;
  }
}

export async function reloadIfCorrected(store: SessionsStore): Promise<void> {
  const declined = store.getState().sessions.filter(({ status }) => status === 'declined');
  if (await recheckDeclined(declined.map(({ id }) => id))) await store.getState().loadSessions();
}
