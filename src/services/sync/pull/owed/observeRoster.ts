// Learns which episodes of care came onto the signed-in user's roster since the last sync: the ordinary pull brings
// only what changed, not what was there before the user was assigned.

import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import { errorReporter } from '../../../../ground/reporting/errorReporter';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { apiClient } from '../../../api/apiClient';
import { httpStatusOf } from '../../../http/requestErrors';
import { addPendingRosterRepairs } from './rosterRepairs';

const ROSTER_TIMEOUT_MS = 30_000;
const ENDPOINT_ABSENT_STATUSES: readonly unknown[] = [404, 501];

export interface RosterDifference {
  addedIds: string[];
  added: number;
  removed: number;
  total: number;
  /** There was nothing to compare with: no episode counts as added. */
  firstRun: boolean;
}

const log = logger.child('Sync');
let isEndpointAbsent = false;

/** Null when the roster can't be had; never rejects. */
export async function observeRoster(signal: AbortSignal): Promise<RosterDifference | null> {
  if (isEndpointAbsent) return null;
  const episodeIds = await requestRoster(signal);
  if (!episodeIds) return null;
  const key = envKey('sync_roster_v1');
  const difference = compareRosters(await readStoredRoster(key), episodeIds);
  // First of all: once the roster is stored, nothing else tells that their earlier data is missing.
  await addPendingRosterRepairs(difference.addedIds);
  try {
    await preferencesStorage.setObjectAsync(key, episodeIds);
  } catch (error) {
    log.warn('[sync] roster observation: storing the roster failed', error);
    return difference;
  }
  report(difference);
  return difference;
}

async function requestRoster(signal: AbortSignal): Promise<string[] | null> {
  try {
    const { data } = await apiClient.get<unknown>('/api/syncroster', { signal, timeout: ROSTER_TIMEOUT_MS });
    if (Array.isArray(data)) return data;
    log.warn('[sync] roster observation: response was not a list');
  } catch (error) {
    const status = httpStatusOf(error);
    if (ENDPOINT_ABSENT_STATUSES.includes(status)) {
      isEndpointAbsent = true;
      errorReporter.captureLog('warn', 'sync.roster_endpoint_absent', { status });
      log.info('[sync] roster endpoint not available on this server — not asking again');
    } else {
      log.warn(`[sync] roster observation failed (status ${status ?? 'none'})`);
    }
  }
  return null;
}

async function readStoredRoster(key: string): Promise<string[] | null> {
  try {
    const stored: unknown = JSON.parse((await preferencesStorage.earlyGetString(key)) ?? 'null');
    return Array.isArray(stored) ? stored : null;
  } catch {
    return null;
  }
}

function compareRosters(before: readonly string[] | null, now: readonly string[]): RosterDifference {
  // Another server of the same organisation may write the ids in other letters.
  const keyOf = (id: string) => String(id).toLowerCase();
  const known = new Set(before?.map(keyOf));
  const listed = new Set(now.map(keyOf));
  const addedIds = before ? now.filter((id) => !known.has(keyOf(id))) : [];
  return {
    addedIds,
    added: addedIds.length,
    removed: [...known].filter((id) => !listed.has(id)).length,
    total: now.length,
    firstRun: before === null,
  };
}

function report({ added, removed, total, firstRun }: RosterDifference): void {
  errorReporter.captureLog('warn', 'sync.roster_observation', {
    episodes: total,
    added,
    removed,
    first_run: firstRun,
  });
  if (firstRun) {
    log.info(`[sync] roster observation: adopted ${total} episodes on first run`);
  } else if (added > 0 || removed > 0) {
    log.info(`[sync] roster observation: ${total} episodes — ${added} added, ${removed} removed`);
  }
}
