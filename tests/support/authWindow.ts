// One window of the interface with the real authentication store, on the desktop's worker engine, talking to a practice
// server that runs in this process. Each opening loads every module afresh and keeps only the device's storage.
//
//   const { window } = await installAccountDevice(openAuthWindow);
//   await window.auth.getState().initialize();
import './installedBrowserGlobals';
import { vi } from 'vitest';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../src/config/storageKeys';
import { derivePinFromFullKey, splitFullKey } from '../../src/services/auth/keys/databaseKeyParts';
import type { SecurityMethod } from '../../src/services/auth/unlock/devicePinService';
import { connectAuthParts } from './connectAuthParts';

export async function openAuthWindow() {
  vi.resetModules();
  // The sign-in page has a window object of its own, where the interface looks for the database.
  const { __desktopDb, window } = globalThis as { __desktopDb?: unknown; window?: object };
  Object.assign(window ?? {}, { __desktopDb });
  const { Alert } = await import('react-native');
  const alerts: { title: string; message: string }[] = [];
  /** Buttons to press, in order; the first button when there is none left. */
  const answers: string[] = [];
  Alert.alert = (title, message = '', buttons = []) => {
    alerts.push({ title, message });
    const answer = answers.shift();
    const button = buttons.find(({ text }) => text === answer) ?? buttons[0];
    button?.onPress?.();
  };
  const { useAuthStore: auth } = await import('../../src/stores/auth/useAuthStore');
  const { useEnvPickerStore: envPicker } = await import('../../src/stores/auth/useEnvPickerStore');
  const { auth0Service } = await import('../../src/services/auth/provider/auth0Service');
  const { withAccountLifecycle } = await import('../../src/services/accounts/accountLifecycle');
  const { deviceJobsService } = await import('../../src/services/accounts/deviceJobs/deviceJobsService');
  const { databaseKeyService } = await import('../../src/services/auth/keys/databaseKeyService');
  const { getAccountKey } = await import('../../src/ground/environment/environments');
  const { databaseService } = await import('../../src/database/databaseService');
  const { connectAccounts } = await connectAuthParts();
  const { preferencesStorage } = await import('../../src/ground/storage/preferencesStorage');
  const { secureStorage } = await import('../../src/ground/storage/secureStorage');
  const { syncService } = await import('../../src/services/sync/syncService');

  /** A selection goes on with the account's keys after it has landed. */
  const settle = () => withAccountLifecycle(async () => undefined);
  /** What the organization has asked for runs to its end: in a page that is gone it would keep its locks for ever. */
  let jobs: Promise<unknown> = Promise.resolve();
  const poll = deviceJobsService.poll;
  const followJobs = () => {
    const running = poll();
    jobs = running.catch(() => undefined);
    return running;
  };
  Object.assign(deviceJobsService, { poll: followJobs });
  const close = async () => {
    await settle();
    await jobs;
    syncService.reset();
    await syncService.waitForSyncSettled();
    await databaseService.close();
  };

  return {
    alerts,
    answers,
    /** Replaces what the account operations get from stores and session services. */
    connectAccounts,
    auth,
    auth0Service,
    envPicker,
    databaseService,
    preferencesStorage,
    secureStorage,
    syncService,
    settle,
    close,

    /** The way of a newcomer: identity provider, PIN, first account of the picker. */
    async signInFirst(method: SecurityMethod, pin?: string): Promise<void> {
      const store = auth.getState();
      if (!(await store.loginWithAuth0())) throw new Error(auth.getState().error ?? 'no accounts');
      await store.setupSecurityChoice(method, pin);
      await this.openFirstAccount();
    },

    async openFirstAccount(): Promise<void> {
      const [account] = envPicker.getState().discoveredEnvs;
      if (!account) throw new Error('The picker offers no account');
      await auth.getState().selectDiscoveredEnv(account.env, account.authEmail);
    },

    /** Where the open account's database keys lie. */
    keySlots: () => [STORAGE_KEYS.DATABASE_KEY, dbKeyStorageKey(getAccountKey())],

    /** The open account's database keys as they lie on the device. */
    async storedKeys(): Promise<string[]> {
      const keys = this.keySlots().map((key) => secureStorage.get(key));
      return (await Promise.all(keys)).filter((key) => key !== null);
    },

    /** As installations before the whole key did; gives the PIN that completes it. Some left the key whole. */
    async storeKeyInParts({ isWhole = false } = {}): Promise<string> {
      await settle();
      const key = (await secureStorage.get(STORAGE_KEYS.DATABASE_KEY)) ?? '';
      const { partialKeyBase64 } = splitFullKey(key);
      await secureStorage.set(STORAGE_KEYS.DATABASE_KEY, isWhole ? key : partialKeyBase64);
      await secureStorage.remove(dbKeyStorageKey(getAccountKey()));
      await secureStorage.remove(STORAGE_KEYS.DATABASE_KEY_WHOLE);
      await secureStorage.set(STORAGE_KEYS.DATABASE_KEY_SPLIT, 'true');
      await secureStorage.remove(STORAGE_KEYS.DEVICE_SECURITY_METHOD);
      await databaseKeyService.setHasPin(true);
      return derivePinFromFullKey(key);
    },

    pickerOwners(): string[] {
      return [...new Set(envPicker.getState().discoveredEnvs.map(({ authEmail }) => authEmail))];
    },

    /** A change that waits to be sent. */
    async queueChange(): Promise<void> {
      const [contact] = await databaseService.executeSql<{ id: string }>('SELECT id FROM contact LIMIT 1');
      if (!contact) throw new Error('The database holds nobody');
      await databaseService.enqueueChange('contact', contact.id, 'update', ['firstname']);
    },

    async count(table: string): Promise<number> {
      const [row] = await databaseService.executeSql<{ count: number }>(
        `SELECT count(*) AS count FROM ${table}`,
      );
      return row?.count ?? 0;
    },
  };
}

export type AuthWindow = Awaited<ReturnType<typeof openAuthWindow>>;
