// Deletes one account's downloaded data and keeps its sign-in and its row, so that it can be downloaded again.
import { accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { accountDataKeptError } from '../../../database/custody/custodyErrors';
import { databaseService } from '../../../database/databaseService';
import { clearActiveAccount, getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { syncService } from '../../sync/syncService';
import { accountParts } from '../accountParts';
import type { DiscoveredAccount } from '../records/accountLists';
import { type ParkedCount, parkedCountVerdict, parkPendingChangeCount } from '../records/parkedPendingCounts';
import { accountLabel } from '../signIn/accountLabel';
import { routeToEnvManager } from '../signIn/routeToEnvManager';
import { keysOutsideTeardownProof, provenByParkedRead } from './cleanProofs';
import { closeDatabase, stopAccountServices } from './closeAccount';
import { confirmParkedWork } from './confirmParkedWork';
import { deleteDatabases, resetEnvsUnderProof } from './deleteDatabases';
import { forgetLastAccount } from './endSignIn';
import { guardTeardownPush } from './guardTeardownPush';
import { hasLocalDataToLose } from './hasLocalDataToLose';
import { SIGNED_OUT_FIELDS } from './signedOutFields';
import { whatStayed } from './whatStayed';

const { DATABASE_KEY, USER_EMAIL, USER_ID } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** False when the user stopped it. Rejects before anything was deleted, or afterwards to say what stayed. */
export const disconnectAccount: (account: DiscoveredAccount) => Promise<boolean> = withLazyBusyHold(
  async (begin, account: DiscoveredAccount) => {
    const { env } = account;
    const identity = account.authEmail || (await secureStorage.get(USER_EMAIL)) || env.ostrelEmail || '';
    const accountKey = accountKeyFor(env, identity);
    const serverKey = environmentKeyFor(env);
    const isOpen = accountKey === getAccountKey();

    const parkedRead = new Map<string, ParkedCount>();
    const mayLeave = isOpen
      ? await guardTeardownPush('disconnectAccount', [], 'disconnect')
      : await confirmParkedWork([{ key: accountKey, label: accountLabel(account) }], 'disconnect', {
          parkedRead,
          isUnclear: async (count) =>
            parkedCountVerdict(count).kind === 'refuse' && hasLocalDataToLose(accountKey, env),
        });
    if (!mayLeave) return false;

    begin();
    const proven = isOpen
      ? await closeKeepingLateSaves(accountKey)
      : provenByParkedRead(parkedRead, accountKey);
    const keys = [...new Set([accountKey, serverKey])];
    const unproven = keysOutsideTeardownProof([{ accountKey, serverKey, proven }], keys);
    const deletion = await deleteDatabases(keys, () =>
      resetEnvsUnderProof(keys, unproven, 'sign-out-confirmed'),
    );
    if (isOpen) await showDisconnected();
    const message = whatStayed('disconnected', deletion);
    if (message) throw accountDataKeptError(message);
    return true;
  },
);

/** False when a change was saved after the last push: only what was there before it was sent, or given up. */
async function closeKeepingLateSaves(accountKey: string): Promise<boolean> {
  const givenUp = await syncService.getPendingChangeCount();
  await stopAccountServices();
  let hasLateSaves = false;
  await closeDatabase(async () => {
    const left = await databaseService.countUnsyncedWorkInFile(accountKey);
    hasLateSaves = givenUp === 0 && left !== 0;
    if (hasLateSaves) await parkPendingChangeCount(accountKey, async () => left);
  });
  resetAllStores();
  try {
    await secureStorage.remove(DATABASE_KEY);
    await secureStorage.remove(USER_ID);
  } catch (error) {
    log.warn('disconnectAccount: removing the open key failed', error);
  }
  return !hasLateSaves;
}

async function showDisconnected(): Promise<void> {
  await forgetLastAccount();
  // Signing out now must not look for unsynced work in a database that is gone.
  clearActiveAccount();
  const { setState } = accountParts.auth;
  // The manager stays from the first moment on: the picker would open an account that stands in it alone, and bring back
  // what was just deleted.
  setState({ ...SIGNED_OUT_FIELDS, envManagerMode: 'manage' });
  const isManaged = await routeToEnvManager(setState, 'active env disconnected');
  if (!isManaged) setState({ envManagerMode: null });
}
