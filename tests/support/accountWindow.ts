// A window of the interface on a device that knows some accounts, with what tests of account operations need besides the
// authentication store. People sign in through the identity provider's own client.
//
//   const { window } = await installAccountDevice(openAccountWindow, 'clinician@practice.example');
//   const [accountKey] = await window.addAccountsOf('clinician@practice.example');
//   await window.open(accountKey);
import { readdirSync } from 'node:fs';
import { openAuthWindow } from './authWindow';
import type { InstalledHost } from './hostBridges';

export async function openAccountWindow() {
  const window = await openAuthWindow();
  const { accountKeyOfEntry } = await import('../../src/services/accounts/records/accountLists');
  const { withAccountLifecycle } = await import('../../src/services/accounts/accountLifecycle');
  const { loadStoredAccounts, persistDiscoveredEnvs } = await import(
    '../../src/services/accounts/signIn/storedAccounts'
  );
  const { auth0Service } = await import('../../src/services/auth/provider/auth0Service');
  const { envDiscoveryService } = await import('../../src/services/auth/discovery/envDiscoveryService');
  const { devicePinService } = await import('../../src/services/auth/unlock/devicePinService');
  const { deviceJobsService } = await import('../../src/services/accounts/deviceJobs/deviceJobsService');
  const { getAccountKey } = await import('../../src/ground/environment/environments');
  await window.preferencesStorage.init();
  // The person has chosen before how to unlock this device.
  await devicePinService.setSecurityMethod('password');

  return {
    ...window,
    auth0Service,
    deviceJobsService,
    getAccountKey,
    state: window.auth.getState,

    /** Signs the person of the sign-in page in and lists their environments; gives the account keys. */
    async addAccountsOf(email: string): Promise<[string, ...string[]]> {
      const { accessToken } = await auth0Service.login();
      const environments = await envDiscoveryService.discoverStreaming(accessToken, () => undefined);
      const added = environments.map((env) => ({ env, authEmail: email }));
      await persistDiscoveredEnvs([...(await loadStoredAccounts()), ...added]);
      const [first = '', ...others] = added.map(accountKeyOfEntry);
      return [first, ...others];
    },

    async account(accountKey: string) {
      const account = (await loadStoredAccounts()).find((entry) => accountKeyOfEntry(entry) === accountKey);
      if (!account) throw new Error(`The device does not list ${accountKey}`);
      return account;
    },

    async open(accountKey: string): Promise<void> {
      const { env, authEmail } = await this.account(accountKey);
      await window.auth.getState().selectDiscoveredEnv(env, authEmail);
    },

    listedAccounts: async () => (await loadStoredAccounts()).map(accountKeyOfEntry),

    /** What runs behind an account operation has ended, too. */
    async close(): Promise<void> {
      await withAccountLifecycle(async () => undefined);
      await window.close();
    },
  };
}

export function databaseFiles(host: InstalledHost): string[] {
  return host.workerDb ? readdirSync(host.workerDb.dbDir).sort() : [];
}
