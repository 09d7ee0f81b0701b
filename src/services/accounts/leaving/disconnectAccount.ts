// Deletes one account's downloaded data and keeps its sign-in and its row, so that it can be downloaded again.
import { accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { accountDataKeptError } from '../../../database/custody/custodyErrors';
import {
  REMOVAL_INCOMPLETE_RETRY_MESSAGE,
  UNSYNCED_DATA_KEPT_MESSAGE,
} from '../../../database/custody/custodyMessages';
import { databaseService } from '../../../database/databaseService';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { clearActiveAccount, getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { syncService } from '../../sync/syncService';
import { accountStore } from '../accountStores';
import type { DiscoveredAccount } from '../records/accountLists';
import {
  parkedCountVerdict,
  parkPendingChangeCount,
  readParkedPendingCount,
} from '../records/parkedPendingCounts';
import { accountLabel } from '../signIn/accountLabel';
import { routeToEnvManager } from '../signIn/routeToEnvManager';
import { stopAccountServices } from './closeOpenAccount';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { guardTeardownPush } from './guardTeardownPush';
import { hasLocalDataToLose } from './hasLocalDataToLose';
import { type ResetOutcome, resetEnvsUnderProof } from './resetEnvsUnderProof';
import { SIGNED_OUT_FIELDS } from './signedOutFields';
import { confirmKeepUnsyncedAccount } from './teardownDialogs';
import { keysOutsideTeardownProof } from './teardownProofs';

const { ACTIVE_ACCOUNT_KEY, DATABASE_KEY, DISCOVERED_ENV, ENVIRONMENT, USER_EMAIL, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** False when the user stopped it. Rejects before anything was deleted, or afterwards to say what stayed. */
export const disconnectAccount: (account: DiscoveredAccount) => Promise<boolean> = withLazyBusyHold(
  async (beginTeardown, account: DiscoveredAccount) => {
    const { env } = account;
    const identity = account.authEmail || (await secureStorage.get(USER_EMAIL)) || env.ostrelEmail || '';
    const accountKey = accountKeyFor(env, identity);
    const serverKey = environmentKeyFor(env);
    const isOpen = accountKey === getAccountKey();

    const isProven = isOpen
      ? await closeForDisconnect(accountKey, beginTeardown)
      : await confirmBackgroundDisconnect(account, accountKey, beginTeardown);
    if (isProven === null) return false;

    const keys = [...new Set([accountKey, serverKey])];
    await markLegacyCopiesSignedOut(keys);
    const { kept, refused } = await deleteDatabases(keys, { accountKey, serverKey, proven: isProven });
    if (isOpen) await showDisconnected();
    if (kept.length === 0) return true;
    log.warn(
      'disconnectAccount: the account database could not be fully deleted — kept with its flags, key and row',
    );
    throw accountDataKeptError(
      kept.every((key) => refused.includes(key))
        ? UNSYNCED_DATA_KEPT_MESSAGE
        : REMOVAL_INCOMPLETE_RETRY_MESSAGE,
    );
  },
);

/** Whether the account's data may go; null when the user stopped it. */
async function closeForDisconnect(accountKey: string, beginTeardown: () => void): Promise<boolean | null> {
  if (!(await guardTeardownPush('disconnectAccount', [], 'disconnect'))) return null;
  // Either nothing is left, or the user gives up what is.
  const givenUp = await syncService.getPendingChangeCount();
  beginTeardown();
  await stopAccountServices();
  let isProven = true;
  const keepLateSaves = async () => {
    const left = await syncService.getPendingChangeCount();
    if (givenUp !== 0 || left === 0) return;
    isProven = false;
    await parkPendingChangeCount(accountKey, async () => left);
  };
  await databaseService
    .close({ whileOpen: keepLateSaves })
    .catch((error: unknown) => log.warn('disconnectAccount: closing the database failed', error));
  resetAllStores();
  try {
    await secureStorage.remove(DATABASE_KEY);
    await secureStorage.remove(USER_ID);
  } catch (error) {
    log.warn('disconnectAccount: removing the open key failed', error);
  }
  return isProven;
}

async function confirmBackgroundDisconnect(
  account: DiscoveredAccount,
  accountKey: string,
  beginTeardown: () => void,
): Promise<boolean | null> {
  const label = accountLabel(account);
  const count = await readParkedPendingCount(accountKey);
  const verdict = parkedCountVerdict(count);
  if (verdict.kind === 'refuse' && (await hasLocalDataToLose(accountKey, account.env))) {
    throw new Error(
      `Disconnect didn't complete — we couldn't check whether ${label} has changes waiting to sync. Switch to it, let it sync, then try again.`,
    );
  }
  if (verdict.kind === 'ask' && !(await confirmKeepUnsyncedAccount(label, verdict.count, 'disconnect'))) {
    return null;
  }
  await showDroppedDataNoticesBeforeTeardown(false, [{ key: accountKey, label }], 'disconnect');
  beginTeardown();
  return count === 0;
}

async function deleteDatabases(
  keys: readonly string[],
  proof: { accountKey: string; serverKey: string; proven: boolean },
): Promise<ResetOutcome> {
  try {
    return await resetEnvsUnderProof(keys, keysOutsideTeardownProof([proof], keys), 'sign-out-confirmed');
  } catch (error) {
    log.warn('disconnectAccount: resetEnvs failed — reading it as every database kept', error);
    return { kept: [...keys], refused: [] };
  }
}

async function showDisconnected(): Promise<void> {
  for (const key of [ENVIRONMENT, DISCOVERED_ENV, ACTIVE_ACCOUNT_KEY])
    await preferencesStorage.removeAsync(key);
  // Signing out now must not look for unsynced work in a database that is gone.
  clearActiveAccount();
  const { setState } = accountStore('auth');
  // The manager stays from the first moment on: the picker would open an account that stands in it alone, and bring back
  // what was just deleted.
  setState({ ...SIGNED_OUT_FIELDS, envManagerMode: 'manage' });
  const isManaged = await routeToEnvManager(setState, 'active env disconnected');
  if (!isManaged) setState({ envManagerMode: null });
}
