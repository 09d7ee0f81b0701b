// The accounts stored on this device, as the manager lists them. They are read each time the manager opens.
import { useCallback, useEffect, useState } from 'react';
import { isUsableEnvironment } from '../../config/environmentKeys';
import type { EnvManagerMode } from '../../services/accounts/accountStores';
import { UNREADABLE_DEVICE_MESSAGE } from '../../services/accounts/opening/accountMessages';
import type { DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { loadStoredAccountsStrict } from '../../services/accounts/signIn/storedAccounts';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { log } from './environmentsLog';

export interface StoredAccounts {
  readonly entries: readonly DiscoveredAccount[];
  /** False also when the list can't be read: then nobody can say that it is empty. */
  readonly isLoaded: boolean;
  /** Rejects when the list can't be read. */
  readonly read: () => Promise<void>;
  /** After accounts were removed. A list that can't be read stays as it is shown. */
  readonly reread: () => Promise<void>;
}

const readUsableAccounts = async () =>
  (await loadStoredAccountsStrict()).filter(({ env }) => isUsableEnvironment(env));

const NOT_LOADED = { entries: [], isLoaded: false } as const;

export function useStoredAccounts(mode: EnvManagerMode | null): StoredAccounts {
  const [list, setList] = useState<Pick<StoredAccounts, 'entries' | 'isLoaded'>>(NOT_LOADED);

  useEffect(() => {
    if (mode === null) return undefined;
    let isCurrent = true;
    const load = async () => {
      const entries = await readUsableAccounts();
      if (isCurrent) setList({ entries, isLoaded: true });
    };
    load().catch((error: unknown) => {
      log.warn('EnvManager: failed to load account list:', error);
      if (isCurrent) useAuthStore.setState({ error: UNREADABLE_DEVICE_MESSAGE });
    });
    return () => {
      isCurrent = false;
    };
  }, [mode]);

  const read = useCallback(async () => {
    setList({ entries: await readUsableAccounts(), isLoaded: true });
  }, []);
  const reread = useCallback(async () => {
    try {
      await read().catch(read);
    } catch (error) {
      log.note('EnvManager: re-reading the account list failed — the rows stay as shown', error);
    }
  }, [read]);
  return { ...list, read, reread };
}
