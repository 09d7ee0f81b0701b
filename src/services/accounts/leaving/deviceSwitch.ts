// Hands the device to another person. The accounts on it are put away: their databases, keys and credentials stay, and
// come back when their owner signs in here again.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { clearActiveAccount } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { authService } from '../../auth/authService';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { clearWebSessionDatabaseKey } from '../../auth/keys/webSessionDatabaseKey';
import { devicePinService } from '../../auth/unlock/devicePinService';
import { accountParts } from '../accountParts';
import { accountKeyOfEntry, type DiscoveredAccount } from '../records/accountLists';
import { parkPendingChangeCount, readParkedPendingCount } from '../records/parkedPendingCounts';
import { persistDiscoveredEnvs, persistHiddenAccounts } from '../signIn/storedAccounts';
import { closeAndPark, stopAccountServices } from './closeAccount';
import { forgetLastAccount } from './endSignIn';
import { hasLocalDataToLose } from './hasLocalDataToLose';
import { readActiveAccountKey } from './summarizeOutgoingPending';

const { AUTH_TOKEN, BIOMETRIC_ENABLED } = STORAGE_KEYS;
const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, USER_ID } = STORAGE_KEYS;

export interface DeviceSwitchRequest {
  signerEmail: string;
  credentials: SessionCredentials;
  accessToken: string;
  /** The accounts to put away. */
  outgoing: readonly DiscoveredAccount[];
  /** Those put away earlier. */
  hidden: readonly DiscoveredAccount[];
  /** An account is still open. */
  sessionPreserved: boolean;
}

const log = logger.child('AuthStore');

export async function deviceSwitch(request: DeviceSwitchRequest): Promise<void> {
  const { signerEmail, accessToken, outgoing, hidden, sessionPreserved } = request;
  await wipeGate();
  if (sessionPreserved) {
    await stopAccountServices();
    await closeAndPark();
    resetAllStores();
  }
  await parkUncountedWork(outgoing, sessionPreserved);
  await forgetOpenAccount();
  await putAccountsAway(outgoing, hidden);
  await secureStorage.set(AUTH_TOKEN, accessToken);

  analyticsService.logEvent('device_user_switch', {
    tags: { reason: sessionPreserved ? 'warm' : 'cold' },
    data: { put_away_count: outgoing.length, already_hidden_count: hidden.length },
  });
  log.info(
    `deviceSwitch: handed this device to a new identity (${signerEmail ? 'named' : 'unnamed'}) — put away ${outgoing.length} account(s), ${hidden.length} already hidden`,
  );
}

/** In this order: an app that ends in between lists an account twice, not nowhere. */
export async function putAccountsAway(
  outgoing: readonly DiscoveredAccount[],
  hidden: readonly DiscoveredAccount[],
): Promise<void> {
  await persistHiddenAccounts([...hidden, ...outgoing]);
  await persistDiscoveredEnvs([]);
}

/** The new person chooses a way to unlock the device; the old PIN opens nothing any more. */
async function wipeGate(): Promise<void> {
  try {
    await authService.disableBiometric();
  } catch (error) {
    log.warn('deviceSwitch: disableBiometric failed', error);
    await attempt('could not clear the biometric flag either', () =>
      preferencesStorage.setStringAsync(BIOMETRIC_ENABLED, 'false'),
    );
  }
  await forgetSecurityMethod();
}

/** Whoever signs in next chooses how this device is unlocked. */
export async function forgetSecurityMethod(): Promise<void> {
  await devicePinService.markDeviceGateWiped();
  await devicePinService.clearSecurityMethod();
  await devicePinService.clearDevicePin();
}

/** A closed database can't be counted: what it may hold counts as unsynced work. */
async function parkUncountedWork(
  outgoing: readonly DiscoveredAccount[],
  sessionPreserved: boolean,
): Promise<void> {
  const activeKey = sessionPreserved ? null : await readActiveAccountKey(false);
  for (const entry of outgoing) {
    const key = accountKeyOfEntry(entry);
    await attempt('could not record the outgoing pending count', async () => {
      if (key !== activeKey && (await readParkedPendingCount(key)) !== null) return;
      if (!(await hasLocalDataToLose(key, entry.env))) return;
      await parkPendingChangeCount(key, async () => null);
      log.info('deviceSwitch: recorded an unknown pending count for a put-away account');
    });
  }
}

async function forgetOpenAccount(): Promise<void> {
  await forgetLastAccount();
  clearActiveAccount();
  for (const key of [DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, USER_ID]) {
    await attempt(`could not remove ${key}`, () => secureStorage.remove(key));
  }
  databaseKeyService.clearMemory();
  clearWebSessionDatabaseKey();
  accountParts.envPicker.getState().clear();
}

/** One step that fails must not leave the device between two people. */
async function attempt(failure: string, step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    log.warn(`deviceSwitch: ${failure}`, error);
  }
}
