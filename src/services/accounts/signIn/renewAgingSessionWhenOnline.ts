import { logger } from '../../../ground/logger/logger';
import { auth0Service } from '../../auth/provider/auth0Service';
import { syncService } from '../../sync/syncService';

const log = logger.child('AgingSessionRenewal');

/** Renews a session that gets old, where the identity client can, while the server answers. Never rejects. */
export async function renewAgingSessionWhenOnline(reason: string): Promise<void> {
  try {
    if (syncService.getIsOnline() && syncService.getIsReachable()) {
      await auth0Service.renewAgingSession?.(reason);
    }
  } catch (error) {
    log.warn('renewAgingSessionWhenOnline failed', error);
  }
}
