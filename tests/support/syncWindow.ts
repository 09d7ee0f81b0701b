// One signed-in window of the interface with an open, empty database, talking to a practice server that runs in this
// process. Each opening begins anew: the page's storage, the server's data and the modules.
//
//   const server = await serveTests();
//   const window = await openSyncWindow(server);
//   const { runIncrementalPull } = await import('./runIncrementalPull');
import { vi } from 'vitest';
import type { FlagSetName } from '../../practice-server/flagSets';
import { PracticeDevice } from '../../practice-server/PracticeDevice';
import practiceSettings from '../../practice-server/settings.practice.json';
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import type { SqlRow, SqlValue } from '../../src/database/base/types';
import type { QueryParts } from '../../src/queries/queryParts';
import type { SyncParts } from '../../src/services/sync/syncParts';
import { databaseStandIns } from './database/databaseStandIns';
import { queryStandIns } from './database/queryStandIns';
import { installHostBridges } from './hostBridges';
import { page } from './installedBrowserGlobals';
import { syncStandIns } from './syncStandIns';

const EMAIL = 'clinician@practice.example';

export async function openSyncWindow(server: PracticeServer, flags?: FlagSetName) {
  page.reset();
  server.control.reset({ flags });
  server.control.removeRule();
  server.control.clearRequests();
  vi.resetModules();
  pointSettingsAt(server.url);
  const host = installHostBridges();
  const device = await PracticeDevice.signIn(server.url, EMAIL);
  const accountKey = await selectAccount(device);
  await signIn(device);

  const { connectDatabase } = await import('../../src/database/base/databaseParts');
  const { connectFlags } = await import('../../src/ground/flags/serverFeatureFlagService');
  const { auth0Service } = await import('../../src/services/auth/provider/auth0Service');
  const { bearerHeaders } = await import('../../src/services/auth/credentials/bearerHeaders');
  connectFlags({
    getAccessToken: () => auth0Service.getAccessToken(),
    headersFor: bearerHeaders,
    onSyncLanded: () => undefined,
  });
  const { databaseService } = await import('../../src/database/databaseService');
  const owed = await import('../../src/services/sync/pull/owed/owedRepulls');
  connectDatabase(
    databaseStandIns({
      owedRepulls: { ...owed, readOwedFullRepulls: owed.loadOwedRepulls },
      countUnsyncedWorkInFile: (key) => databaseService.countUnsyncedWorkInFile(key),
    }),
  );
  const queries = await import('../../src/queries/queryParts');
  const connectQueries = (parts: Partial<QueryParts>) =>
    queries.connectQueries({ ...queries.queryParts, ...parts });
  const sync = await import('../../src/services/sync/syncParts');
  const connectSync = (parts: Partial<SyncParts>) => sync.connectSync({ ...sync.syncParts, ...parts });
  connectQueries(queryStandIns);
  connectSync(syncStandIns);
  await databaseService.initializeFreshForClientSync();
  await databaseService.finalizeBulkLoad();
  const { preferencesStorage } = await import('../../src/ground/storage/preferencesStorage');
  await preferencesStorage.init();

  return {
    accountKey,
    device,
    databaseService,
    preferencesStorage,
    /** These replace what the queries and the sync engine get from services above them. */
    connectQueries,
    connectSync,
    /** The id of a synthetic row by its name in the practice server's seed. */
    id(name: string): string {
      const found = server.ids[name];
      if (!found) throw new Error(`The synthetic data have no row "${name}"`);
      return found;
    },
    rows: <Row = SqlRow>(sql: string, ...params: SqlValue[]) => databaseService.executeSql<Row>(sql, params),
    async close() {
      await databaseService.close();
      host.uninstall();
    },
  };
}

export type SyncWindow = Awaited<ReturnType<typeof openSyncWindow>>;

/** The settings of a practice build, with the address of this server. Read as the settings module loads. */
function pointSettingsAt(url: string): void {
  const text = JSON.stringify(practiceSettings).replaceAll('localhost:8443', new URL(url).host);
  Object.assign(globalThis, { __SETTINGS_OVERRIDES__: JSON.parse(text) });
}

async function selectAccount(device: PracticeDevice): Promise<string> {
  const { accountKeyFor } = await import('../../src/config/environmentKeys');
  const { registerDiscoveredEnvironment, setActiveAccount } = await import(
    '../../src/ground/environment/environments'
  );
  const environment = { initialSyncUrl: device.url, ...device.environment } as Parameters<
    typeof accountKeyFor
  >[0];
  const accountKey = accountKeyFor(environment, EMAIL);
  setActiveAccount(registerDiscoveredEnvironment(environment), accountKey);
  return accountKey;
}

/** Stands in for the identity provider's client: its tokens come from the practice server all the same. */
async function signIn(device: PracticeDevice): Promise<void> {
  const { auth0Service } = await import('../../src/services/auth/provider/auth0Service');
  const { secureStorage } = await import('../../src/ground/storage/secureStorage');
  const { STORAGE_KEYS } = await import('../../src/config/storageKeys');
  let { access_token: accessToken } = device.tokens;
  vi.spyOn(auth0Service, 'getAccessToken').mockImplementation(async ({ forceRefresh } = {}) => {
    if (forceRefresh) ({ access_token: accessToken } = await device.refresh());
    return accessToken;
  });
  vi.spyOn(auth0Service, 'getSessionCredentials').mockImplementation(async () => ({
    accessToken,
    idToken: device.tokens.id_token,
  }));
  await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, accessToken);
}
