// Gets one fresh access token for everybody who waits for it. A token of somebody other than the open account's owner
// is refused, never stored; a trouble that passes keeps the session.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { secureStorage } from '../../ground/storage/secureStorage';
import { singleFlight } from '../../shared/calls/singleFlight';
import { assertBearerMatchesSlot } from '../auth/identity/cycleSubject';
import {
  Auth0ReauthRequiredError,
  Auth0TransientError,
  SlotIdentityMismatchError,
} from '../auth/identity/identityErrors';
import { readSlotIdentity, recentForeignSlot, type SlotVerdict } from '../auth/identity/slotIdentity';
import { auth0ErrorLogTags } from '../auth/provider/auth0ErrorLogTags';
import { auth0Service } from '../auth/provider/auth0Service';
import { clearSnapshot, isStale } from '../auth/provider/clearFence';
import { apiEvents } from '../http/apiEvents';

const log = logger.child('apiClient');

let lastRefresh: { token: string; atMs: number } | null = null;
/** Set from the announcement that the session is refused until the next refresh that works. */
let isReauthFlagged = false;

/** Null when there is no session. Callers that arrive while a refresh runs share it. */
export const refreshAccessTokenOnce = singleFlight(async (): Promise<string | null> => {
  try {
    const token = await refreshAndStore();
    if (token === null) {
      log.note('Auth0 session expired — sign-in required');
      apiEvents.emit('unauthorized');
      return null;
    }
    isReauthFlagged = false;
    lastRefresh = { token, atMs: Date.now() };
    return token;
  } catch (error) {
    reportFailedRefresh(error);
    throw error;
  }
});

/** Announces once per bad period that the session is refused although its token is fresh. */
export function flagReauthRequired(): void {
  if (isReauthFlagged) return;
  isReauthFlagged = true;
  log.note('Request unauthorized again after token refresh; requiring re-authentication');
  apiEvents.emit('reauthRequired');
}

/** Whether the token came from a refresh no longer ago than that. */
export function isFreshlyRefreshed(token: string, withinMs: number): boolean {
  return lastRefresh?.token === token && Date.now() - lastRefresh.atMs < withinMs;
}

/** For fetch-style requests: sends once, and once more with a fresh token when the answer is 401. */
export async function withTokenRefreshRetry<T extends { status: number }>(
  send: (token?: string) => Promise<T>,
): Promise<T> {
  const answer = await send();
  if (answer.status !== 401) return answer;
  const token = await refreshAccessTokenOnce().catch(() => null);
  return token ? send(token) : answer;
}

async function refreshAndStore(): Promise<string | null> {
  const snapshot = clearSnapshot();
  let verdict = recentForeignSlot(getAccountKey()) ? await readOwnSlot() : null;
  const token = await auth0Service.getAccessToken({ forceRefresh: true, throwIfTransient: true });
  if (!token) return null;
  if (!verdict || verdict.kind === 'unknown-slot') verdict = await readOwnSlot();
  assertBearerMatchesSlot(verdict, token);
  // Somebody signed out while the slot was read.
  if (isStale(snapshot)) throw new Auth0TransientError('STALE_RENEW');
  try {
    await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, token);
  } catch (error) {
    throw new Auth0TransientError('STORE_FAILED', error);
  }
  return token;
}

async function readOwnSlot(): Promise<SlotVerdict> {
  const verdict = await readSlotIdentity();
  if (verdict.kind !== 'foreign') return verdict;
  throw new SlotIdentityMismatchError(getAccountKey(), verdict.slotIdentity, verdict.canRepoint);
}

function reportFailedRefresh(error: unknown): void {
  if (error instanceof SlotIdentityMismatchError) {
    log.note('Auth0 token refresh refused: the credential slot holds another identity');
  } else if (error instanceof Auth0ReauthRequiredError) {
    log.warn(
      'Auth0 credentials unusable; routing to sign-in with data intact',
      error,
      auth0ErrorLogTags(error),
    );
    apiEvents.emit('reauthRequired');
  } else if (error instanceof Auth0TransientError) {
    log.note('Auth0 token refresh temporarily unavailable; keeping session', error, auth0ErrorLogTags(error));
  } else {
    log.error('Auth0 token refresh failed', error);
    apiEvents.emit('unauthorized');
  }
}
