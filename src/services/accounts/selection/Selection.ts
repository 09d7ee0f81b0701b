// What the steps of one account selection share.
import type { AccountKey, EnvironmentKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { UnscopedGate } from '../../auth/discovery/unscopedGate';
import { accountParts } from '../accountParts';
import type { EnvSyncProgress } from '../accountStores';
import type { StoredEnv } from '../records/accountLists';

/** The account that was open when the selection began. */
export interface PreviousAccount {
  environmentKey: EnvironmentKey;
  accountKey: AccountKey;
  /** As it was stored. */
  discoveredEnv: string | null;
  userEmail: string | null;
  userId: string | null;
  /** False: only its session was kept for a new sign-in, which may have been another person's. */
  isSignedIn: boolean;
}

export interface Selection {
  env: StoredEnv;
  /** Whether the caller named the owner. */
  isOwnerNamed: boolean;
  ownerEmail: string;
  accountKey: AccountKey;
  previous: PreviousAccount | null;
  /** The previous account was kept for a new sign-in. */
  wasPreservedForReauth: boolean;
  /** The account's key before anything changed. */
  storedKey: string | null;
  /** The previous account's unscoped key state. */
  previousGate: UnscopedGate | null;
  /** From here on a failure has to open the previous account again. */
  hasTornDown: boolean;
  /** Throws when the account was wiped since the selection was asked for. */
  assertNotWiped(): void;
}

const log = logger.child('AuthStore');
const trail = logger.child('EnvSwitch');

/** For error reports: where the selection was. */
export function leaveTrail(stage: string): void {
  trail.note(`selectDiscoveredEnv: ${stage}`);
}

export function showSelectionProgress(message: string, fraction?: number): void {
  accountParts.auth.setState({ syncProgressMessage: message, syncProgressFraction: fraction });
}

export function showRowProgress({ accountKey }: Selection, progress: EnvSyncProgress): void {
  accountParts.envPicker.getState().setSyncProgress(accountKey, progress);
}

export async function snapshotOpenAccount(): Promise<PreviousAccount | null> {
  const { isAuthenticated, sessionPreservedForReauth, userEmail, userId } = accountParts.auth.getState();
  if (!isAuthenticated && !sessionPreservedForReauth) return null;
  const discoveredEnv = await preferencesStorage
    .earlyGetString(STORAGE_KEYS.DISCOVERED_ENV)
    .catch((error: unknown) => {
      log.warn('selectDiscoveredEnv: the open environment could not be read', error);
      return null;
    });
  return {
    environmentKey: getEnvironmentName(),
    accountKey: getAccountKey(),
    discoveredEnv,
    userEmail,
    userId,
    isSignedIn: isAuthenticated,
  };
}
