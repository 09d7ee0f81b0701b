// Where an account's database lives on this device, over the worker's files and the browser's slots. Any failure
// on the way answers "unknown": absence must be proved.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey, getEnvironmentName } from '../../ground/environment/environments';
import { isDesktopWindow } from '../../ground/platform/isDesktopWindow';
import { legacyPlainSlotDeclined } from '../files/declinedLegacySlots';
import { probeDesktopDbFile } from '../files/desktopDb';
import { isDesktopDbAvailable } from '../files/isDesktopDbAvailable';
import {
  blobKeyForEnv,
  INITIAL_BLOB_KEY,
  PLAIN_DB_KEY,
  plainKeyForEnv,
  readSlotOwners,
  slotOwnersKey,
  UNKNOWN_SLOT_OWNER,
} from '../files/slotKeys';
import { slotStore } from '../files/slotStore';

/**
 * 'parked' wins over 'live-only': an account with both a parked copy and live files answers
 * 'parked'.
 */
export type DatabasePresence = 'parked' | 'live-only' | 'none' | 'unknown';

export const PARKED_SUFFIX = '.pre-redownload.bak';

/** The files in which pages of a database may lie: a "-shm" holds none, but its parked copy tells of a park. */
export const liveFilesOf = (name: string): string[] => [name, `${name}-wal`, `${name}-journal`];
/**
 * For a database named "a.db" the first name is "a.db.pre-redownload.bak" and the second
 * "a.db-wal.pre-redownload.bak": the sidecar comes before the suffix.
 */
export const parkedFilesOf = (name: string): string[] =>
  ['', '-wal', '-shm', '-journal'].map((sidecar) => `${name}${sidecar}${PARKED_SUFFIX}`);

export async function probeAccountDatabasePresence(accountKey: string): Promise<DatabasePresence> {
  try {
    let isParked = false;
    let isLive = false;
    if (isDesktopDbAvailable()) {
      const name = dbFilenameForEnv(accountKey);
      [isLive, isParked] = await Promise.all([anyExists(liveFilesOf(name)), anyExists(parkedFilesOf(name))]);
    } else if (isDesktopWindow()) {
      // A desktop window whose database files cannot be reached may still have some, so it must
      // not fall through to a slot search that could end in 'none'.
      return 'unknown';
    }
    if (isParked) return 'parked';
    // The slots are read only when no live file was found. 'none' therefore needs both searches to
    // finish empty.
    return isLive || (await anySlotHoldsBytes(accountKey)) ? 'live-only' : 'none';
  } catch {
    return 'unknown';
  }
}

/**
 * One failed probe rejects the whole search, even when another file exists, and the caller turns
 * that into 'unknown'.
 */
async function anyExists(names: string[]): Promise<boolean> {
  const files = await Promise.all(names.map(probeDesktopDbFile));
  return files.some((file) => file.exists);
}

async function anySlotHoldsBytes(accountKey: string): Promise<boolean> {
  const own = [plainKeyForEnv(accountKey), blobKeyForEnv(accountKey)];
  const isCurrent = accountKey === getAccountKey();
  const environment = getEnvironmentName();
  // The slots named after the environment, and the legacy ones below, are looked at only for the
  // account that is current.
  const shared = isCurrent ? [plainKeyForEnv(environment), blobKeyForEnv(environment)] : [];
  const legacy = isCurrent ? [PLAIN_DB_KEY, INITIAL_BLOB_KEY] : [];
  // This drops PLAIN_DB_KEY, so that key must stay first in the list. For an account that is not
  // current the list is empty and nothing happens.
  if (legacyPlainSlotDeclined(accountKey)) legacy.shift();

  for (const slot of new Set([...own, ...shared, ...legacy])) {
    const isShared = shared.includes(slot) && !own.includes(slot);
    if (isShared && (await belongsToOthers(slot, accountKey))) continue;
    if (await slotStore.readBytes(slot)) return true;
  }
  return false;
}

async function belongsToOthers(slot: string, accountKey: string): Promise<boolean> {
  const owners = readSlotOwners(await slotStore.read(slotOwnersKey(slot))) ?? [];
  // Without a record of owners, or with an unknown owner in it, the bytes may be this account's
  // and are counted as such.
  return owners.length > 0 && !owners.includes(UNKNOWN_SLOT_OWNER) && !owners.includes(accountKey);
}
