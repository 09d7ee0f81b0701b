// Episodes of care that newly came onto the user's roster and whose earlier data is still to be pulled.

import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';

const log = logger.child('Sync');
const storageKey = () => envKey('sync_roster_pending_repair_v1');

export function readPendingRosterRepairs(): string[] {
  const stored = preferencesStorage.getObject(storageKey());
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}

/** Gives the whole set, the longest waiting first. */
export async function addPendingRosterRepairs(episodeIds: readonly string[]): Promise<string[]> {
  const pending = [...new Set([...readPendingRosterRepairs(), ...episodeIds])];
  if (episodeIds.length > 0) await store(pending);
  return pending;
}

export async function removePendingRosterRepair(episodeId: string): Promise<void> {
  await store(readPendingRosterRepairs().filter((id) => id !== episodeId));
}

async function store(pending: readonly string[]): Promise<void> {
  try {
    await preferencesStorage.setObjectAsync(storageKey(), pending);
  } catch (error) {
    log.warn('[sync] roster repair: storing the pending set failed', error);
  }
}
