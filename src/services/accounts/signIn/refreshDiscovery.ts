// Looks in the background whether the signed-in person may open more environments by now: at most every 15 minutes for
// one person unless asked for, and one run at a time.

import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { accountParts } from '../accountParts';
import type { AuthActionsForAccounts } from '../accountStores';

const MIN_INTERVAL_MS = 15 * 60_000;

export type DiscoveryRefreshReason = 'unlock' | 'foreground' | 'pull-to-refresh';

const log = logger.child('DiscoveryRefresh');

let running: { email: string; promise: Promise<number> } | null = null;
/** Counts failed runs too. */
const lastStarts = new Map<string, number>();

/** Gives how many accounts were added, 0 when it was skipped or failed. Never rejects. */
export async function refreshDiscovery(reason: DiscoveryRefreshReason, force = false): Promise<number> {
  const state = accountParts.auth.getState();
  const email = normalizeEmail(state.userEmail);
  if (!state.isAuthenticated || state.isLocked || !email) return 0;
  if (running) {
    if (running.email === email) return running.promise;
    await running.promise;
    return refreshDiscovery(reason, force);
  }
  const lastStart = lastStarts.get(email);
  if (!force && lastStart !== undefined && Date.now() - lastStart < MIN_INTERVAL_MS) return 0;

  lastStarts.set(email, Date.now());
  const promise = runRefresh(state, reason).finally(() => {
    running = null;
  });
  running = { email, promise };
  return promise;
}

async function runRefresh(state: AuthActionsForAccounts, reason: DiscoveryRefreshReason): Promise<number> {
  try {
    return await state.refreshDiscoveredAccounts(reason);
  } catch (error) {
    log.note(`discovery refresh (${reason}) failed: ${errorMessage(error)}`);
    return 0;
  }
}
