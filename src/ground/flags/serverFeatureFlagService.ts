// Fetches the open account's server-controlled flags. Calls during a fetch share it and cause exactly one more; an
// invalidation drops the answer under way. No failure reaches the caller: the stored values keep counting.
import axios from 'axios';
import { unconnected } from '../../shared/calls/unconnected';
import { getBrevanApiBaseUrl, getBrevanPullOrgId, PULL_FEATURE_FLAGS_PATH } from '../environment/brevanApi';
import { getAccountKey, isAccountKeyResolved } from '../environment/environments';
import { errorMessage } from '../logger/errorMessage';
import { logger } from '../logger/logger';
import { errorReporter } from '../reporting/errorReporter';
import { featureFlagService } from './featureFlagService';
import type { ServerFlagAnswerDetails } from './serverFlagValues';

const REQUEST_TIMEOUT_MS = 15_000;
const EXPECTED_STATUSES: readonly unknown[] = [401, 403, 404];

const log = logger.child('serverFeatureFlagService');

/** What the flags get from identity and from the sync engine. `startup/connectParts.ts` hands it over. */
export interface FlagParts {
  getAccessToken(): Promise<string | null>;
  headersFor(token: string, options: { extra: Record<string, string> }): Record<string, string>;
  /** Calls back after every sync that has brought something. */
  onSyncLanded(callback: () => void): unknown;
}

type SkipReason = 'no_base_url' | 'no_org_id' | 'account_key_unresolved' | 'no_token';

interface FlagAnswer extends ServerFlagAnswerDetails {
  flags?: unknown;
}

/**
 * Module-wide state: every caller in the run shares one fetch at a time, one rerun mark and one
 * generation number.
 */
let flagParts = unconnected<FlagParts>('The request for feature flags');

let running: Promise<void> | null = null;
let isRerunRequested = false;
/**
 * Counts invalidations. A fetch keeps the number it started with; once the two differ, its answer
 * is out of date and must not be saved.
 */
let generation = 0;
let isInstalled = false;

export function connectFlags(parts: FlagParts): void {
  flagParts = parts;
}

/** Refreshes after every sync that lands, for the rest of the run. */
export function installServerFeatureFlagRefresh(): void {
  if (isInstalled) return;
  isInstalled = true;
  // Uses the parts connected at this moment, so `connectFlags` has to come first: the guard above
  // lets no later call subscribe again.
  flagParts.onSyncLanded(refreshServerFeatureFlags);
}

export function invalidateServerFeatureFlags(): void {
  generation += 1;
  // The request under way isn't aborted, only its answer is ignored. Clearing the mark also
  // cancels the rerun that earlier calls had queued.
  isRerunRequested = false;
}

export function refreshServerFeatureFlags(): Promise<void> {
  // Four calls at once send two requests: the first starts a fetch, the other three set the same
  // mark. All four wait until the rerun is done too.
  if (running) {
    isRerunRequested = true;
    return running;
  }
  running = fetchWhileRequested().finally(() => {
    running = null;
  });
  return running;
}

async function fetchWhileRequested(): Promise<void> {
  do {
    // Cleared before the fetch, because a call that arrives during it must still be seen by the
    // loop's condition.
    isRerunRequested = false;
    try {
      // The generation is read afresh on each turn, so a rerun asked for after an invalidation may
      // save its answer.
      await fetchOnce(generation);
    } catch (error) {
      reportFailure(error);
    }
  } while (isRerunRequested);
}

async function fetchOnce(startedIn: number): Promise<void> {
  const baseUrl = getBrevanApiBaseUrl();
  if (!baseUrl) return skip('no_base_url');
  const organizationId = getBrevanPullOrgId();
  if (!organizationId) return skip('no_org_id');
  if (!isAccountKeyResolved()) return skip('account_key_unresolved');
  // Taken before the first await, so that the answer is stored under the account that was open
  // when the fetch began.
  const accountKey = getAccountKey();
  const token = await flagParts.getAccessToken();
  if (!token) return skip('no_token');
  // An invalidation while the token was awaited ends the fetch before a request is sent.
  if (generation !== startedIn) return;

  const { data } = await axios.get<FlagAnswer | null>(baseUrl + PULL_FEATURE_FLAGS_PATH, {
    headers: flagParts.headersFor(token, { extra: { 'X-Brevan-Org-Id': organizationId } }),
    timeout: REQUEST_TIMEOUT_MS,
  });
  // An answer without a `flags` object leaves the stored values alone, whereas an empty object is
  // saved and so replaces them.
  if (typeof data?.flags !== 'object' || data.flags === null || generation !== startedIn) return;
  const { flags, sources, orgValues, memberValues } = data;
  // Caught here so that a failed save isn't logged as a failed read.
  try {
    featureFlagService.saveServerValues(accountKey, flags, { sources, orgValues, memberValues });
  } catch (error) {
    log.error(`feature-flags save failed: ${errorMessage(error)}`);
  }
}

function skip(reason: SkipReason): void {
  errorReporter.captureLog('info', 'feature_flags.fetch_skipped', { reason });
}

function reportFailure(error: unknown): void {
  if (!axios.isAxiosError(error)) {
    log.error(`feature-flags read failed: ${errorMessage(error)}`);
    return;
  }
  const status = error.response?.status;
  const message = `feature-flags fetch failed: HTTP ${status ?? 'n/a'} ${error.message}`;
  // No status means that no response came, as when offline or after a timeout; that is only noted,
  // like the expected statuses.
  if (status === undefined || EXPECTED_STATUSES.includes(status)) log.note(message);
  else log.error(message);
}
