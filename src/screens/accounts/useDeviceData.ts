// What the device holds of each listed account: whether its database is here, and how many of its changes the server still
// lacks. Both are worked out anew when the list changes; what an older list gave is dropped.
import { useCallback, useEffect, useRef, useState } from 'react';
import type { AccountKey } from '../../config/environmentKeys';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { databaseService } from '../../database/databaseService';
import { secureStorage } from '../../ground/storage/secureStorage';
import { hasLocalDataToLose } from '../../services/accounts/leaving/hasLocalDataToLose';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { useSyncStore } from '../../stores/useSyncStore';
import { keyWithEmail } from './accountRows';
import { log } from './environmentsLog';
import type { UnsyncedCount } from './rows/envRowState';
import { countUnsyncedForAccount } from './signOut/countUnsyncedForAccount';

type KeySet = ReadonlySet<AccountKey>;

export interface DeviceData {
  /** E-mail of the person signed in last; empty when there is none. */
  readonly storedEmail: string;
  readonly onDevice: KeySet;
  readonly unsynced: ReadonlyMap<AccountKey, UnsyncedCount>;
  /** The accounts on the device once it is known for the rows now shown. */
  readonly settledOnDevice: () => Promise<KeySet>;
  readonly noteRemoved: (key: AccountKey) => void;
}

const NONE: KeySet = new Set();

/** `openKey`: of the account that is signed in and open. */
export function useDeviceData(rows: readonly DiscoveredAccount[], openKey: AccountKey | null): DeviceData {
  const signature = rows.map(accountKeyOfEntry).join(',');
  const latestRows = useRef(rows);
  latestRows.current = rows;
  const [storedEmail, setStoredEmail] = useState('');
  const [onDevice, setOnDevice] = useState(NONE);
  const [unsynced, setUnsynced] = useState<ReadonlyMap<AccountKey, UnsyncedCount>>(new Map());
  const computation = useRef(Promise.resolve(NONE));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for the rows
  useEffect(() => {
    let isCurrent = true;
    const compute = async () => {
      const email = (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)) ?? '';
      const keys = await findOnDevice(latestRows.current, email);
      if (isCurrent) {
        setStoredEmail(email);
        setOnDevice(keys);
      }
      return keys;
    };
    computation.current = compute();
    return () => {
      isCurrent = false;
    };
  }, [signature]);

  // Who waits here for the open account's work to be sent sees it go.
  const openCount = useSyncStore((state) => state.pendingChanges);
  // biome-ignore lint/correctness/useExhaustiveDependencies: accounts that came or went may hold other work
  useEffect(() => {
    let isCurrent = true;
    const count = async () => {
      const counts = await countUnsynced(latestRows.current, storedEmail, openKey, () => isCurrent);
      if (isCurrent) setUnsynced(counts);
    };
    void count();
    return () => {
      isCurrent = false;
    };
  }, [signature, openKey, onDevice, storedEmail, openCount]);

  const settledOnDevice = useCallback(() => computation.current, []);
  const noteRemoved = useCallback((key: AccountKey) => {
    const without = (keys: KeySet): KeySet => new Set([...keys].filter((other) => other !== key));
    computation.current = computation.current.then(without);
    setOnDevice(without);
  }, []);
  return { storedEmail, onDevice, unsynced, settledOnDevice, noteRemoved };
}

async function findOnDevice(rows: readonly DiscoveredAccount[], storedEmail: string): Promise<KeySet> {
  try {
    const answers = await Promise.all(
      rows.map((row) => hasLocalDataToLose(keyWithEmail(row, storedEmail), row.env)),
    );
    return new Set(rows.filter((_row, index) => answers[index]).map(accountKeyOfEntry));
  } catch (error) {
    log.warn('EnvPicker: failed to compute connected accounts:', error);
    return NONE;
  }
}

/** One account after the other: each count opens or asks a store. */
async function countUnsynced(
  rows: readonly DiscoveredAccount[],
  storedEmail: string,
  openKey: AccountKey | null,
  isWanted: () => boolean,
): Promise<Map<AccountKey, UnsyncedCount>> {
  const counts = new Map<AccountKey, UnsyncedCount>();
  for (const row of rows) {
    if (!isWanted()) break;
    const key = keyWithEmail(row, storedEmail);
    // After a forgotten PIN the sign-in stands before a database that is still open.
    const isOpen = key === openKey || key === databaseService.openAccountKey();
    const probe = await countUnsyncedForAccount(key, isOpen, row.env).catch(() => null);
    if (probe?.source === 'no-database') continue;
    counts.set(accountKeyOfEntry(row), probe && 'count' in probe ? probe.count : 'unknown');
  }
  return counts;
}
