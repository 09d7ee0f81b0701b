// Looks in the background whether the signed-in person may open more environments by now: at most every 15 minutes for
// one person unless asked for, and one run at a time.
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { normalizeEmail } from '../identity/normalizeEmail';

const MIN_INTERVAL_MS = 15 * 60_000;

export type DiscoveryRefreshReason = 'unlock' | 'foreground' | 'pull-to-refresh';

/** The members of the authentication store that a refresh needs. */
export interface DiscoveryAuthState {
  isAuthenticated: boolean;
  isLocked: boolean;
  userEmail?: string | null;
  /** Gives how many accounts it added. */
  refreshDiscoveredAccounts(reason: string): Promise<number>;
}

const log = logger.child('DiscoveryRefresh');

let authStore: { getState(): DiscoveryAuthState } | null = null;
let running: { email: string; promise: Promise<number> } | null = null;
/** Counts failed runs too. */
const lastStarts = new Map<string, number>();

/** The authentication store registers itself as it loads; before that nobody is signed in. */
export function registerDiscoveryAuthStore(store: { getState(): DiscoveryAuthState }): void {
  authStore = store;
}

/** Gives how many accounts were added, 0 when it was skipped or failed. Never rejects. */
export async function refreshDiscovery(reason: DiscoveryRefreshReason, force = false): Promise<number> {
  const state = authStore?.getState();
  const email = normalizeEmail(state?.userEmail);
  if (!state?.isAuthenticated || state.isLocked || !email) return 0;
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

async function runRefresh(state: DiscoveryAuthState, reason: DiscoveryRefreshReason): Promise<number> {
  try {
    return await state.refreshDiscoveredAccounts(reason);
  } catch (error) {
    log.note(`discovery refresh (${reason}) failed: ${errorMessage(error)}`);
    return 0;
  }
}
