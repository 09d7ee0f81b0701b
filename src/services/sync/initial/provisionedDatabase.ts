// Whether an account's database is on this device, in any of the places where a version of the app kept one.

import {
  accountNamedSlotsHoldBytes,
  moveAccountNamedSlotsLogged,
} from '../../../database/files/accountNamedSlots';
import { legacyPlainSlotDeclined } from '../../../database/files/declinedLegacySlots';
import { holdsDatabase, probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { envSlotKeysForAccount, INITIAL_BLOB_KEY, PLAIN_DB_KEY } from '../../../database/files/slotKeys';
import { slotStore } from '../../../database/files/slotStore';
import { slotHeldForOthers } from '../../../database/files/slots';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { isBuildUnfinished } from './clientBuildMark';

const SITE = 'hasCompletedInitialSyncForEnv';

const log = logger.child('InitialSyncService.web');

/** The key is an account's, or an environment's of an older version. A part of a database doesn't count as one. */
export async function hasCompletedInitialSyncForEnv(key: string): Promise<boolean> {
  if (await isBuildUnfinished(key)) return false;
  return (
    (await workerFileHoldsDatabase(key)) ||
    (await accountSlotsHoldDatabase(key)) ||
    (await environmentSlotsHoldDatabase(key)) ||
    (await legacySlotsHoldDatabase(key))
  );
}

export async function hasLegacyLocalDb(): Promise<boolean> {
  return (await slotHoldsBytes(PLAIN_DB_KEY)) || slotHoldsBytes(INITIAL_BLOB_KEY);
}

async function workerFileHoldsDatabase(key: string): Promise<boolean> {
  if (!isDesktopDbAvailable()) return false;
  try {
    return holdsDatabase(await probeDesktopDbFile(dbFilenameForEnv(key)));
  } catch (error) {
    log.warn(`${SITE}: worker probe failed — falling back to IDB slots`, error);
    return false;
  }
}

async function accountSlotsHoldDatabase(key: string): Promise<boolean> {
  if (key !== getAccountKey()) return accountNamedSlotsHoldBytes(key);
  // What could not be moved is still there.
  return (await moveAccountNamedSlotsLogged(key, SITE)) === 'failed';
}

async function environmentSlotsHoldDatabase(key: string): Promise<boolean> {
  for (const slot of Object.values(envSlotKeysForAccount(key))) {
    if ((await slotHoldsBytes(slot)) && !(await slotHeldForOthers(slot, [key]))) return true;
  }
  return false;
}

/** The slots from before there were accounts can only be the open account's. */
async function legacySlotsHoldDatabase(key: string): Promise<boolean> {
  if (key !== getAccountKey() && key !== getEnvironmentName()) return false;
  if (await slotHoldsBytes(INITIAL_BLOB_KEY)) return true;
  return !legacyPlainSlotDeclined(getAccountKey()) && slotHoldsBytes(PLAIN_DB_KEY);
}

const slotHoldsBytes = async (slot: string): Promise<boolean> => (await slotStore.readBytes(slot)) !== null;
