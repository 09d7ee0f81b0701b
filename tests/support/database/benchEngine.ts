// The interface's sync engine for a bench: one account after another, without an identity provider. Imported after the
// page's globals and settings are in place.
import { accountKeyFor } from '../../../src/config/environmentKeys';
import { connectDatabase } from '../../../src/database/base/databaseParts';
import { databaseService } from '../../../src/database/databaseService';
import {
  registerDiscoveredEnvironment,
  setActiveAccount,
} from '../../../src/ground/environment/environments';
import { featureFlagService } from '../../../src/ground/flags/featureFlagService';
import { connectFlags } from '../../../src/ground/flags/serverFeatureFlagService';
import { connectQueries } from '../../../src/queries/queryParts';
import { auth0Service } from '../../../src/services/auth/provider/auth0Service';
import { runClientInitialSync } from '../../../src/services/sync/initial/runClientInitialSync';
import { runIncrementalPull } from '../../../src/services/sync/pull/runIncrementalPull';
import { startPush } from '../../../src/services/sync/push/startPush';
import { connectSync } from '../../../src/services/sync/syncParts';
import { syncStandIns } from '../syncStandIns';
import { databaseKey, databaseStandIns } from './databaseStandIns';
import { queryStandIns } from './queryStandIns';

/**
 * Runs the real initial sync, pull and push against a bench server, with fixed answers in place of
 * sign-in and key services. openAccount comes first: it sets the active account and the connected
 * parts, which are shared by the whole process, and the other functions then work on that account.
 * Close one account's database before opening the next. The signal is never aborted, since its
 * controller is not kept.
 */
const { signal } = new AbortController();
const SERVER = 'https://bench.example';

export async function openAccount(name: string, key: string): Promise<void> {
  // The accounts share one server for all three addresses, so the name is what tells their
  // environments apart.
  const environment = { name, environmentUrl: SERVER, ostrelUrl: SERVER, initialSyncUrl: SERVER };
  const accountKey = accountKeyFor(environment, `${name}@bench.example`);
  setActiveAccount(registerDiscoveredEnvironment(environment), accountKey);
  // Stored under the same account key that was just made active, as if the server had sent the
  // flag.
  featureFlagService.saveServerValues(accountKey, { 'feature:brevan-push': true });
  // Overwrites the methods on the shared service object, so every module that imports it gets the
  // token without a sign-in.
  Object.assign(auth0Service, {
    getAccessToken: async () => 'a token',
    getSessionCredentials: async () => null,
  });
  connectFlags({ getAccessToken: async () => null, headersFor: () => ({}), onSyncLanded: () => undefined });
  connectDatabase(databaseStandIns({ databaseKeys: databaseKey(key) }));
  connectQueries(queryStandIns);
  connectSync(syncStandIns);
}

export const databaseName = (): string => databaseService.workerDbName();
export const build = (): Promise<void> => runClientInitialSync();
export const close = (): Promise<void> => databaseService.close();

export async function pull(): Promise<void> {
  // Failures come back as a result and are not thrown, so they are turned into an error here;
  // otherwise a bench would count a failed pull as a finished one. Only the first is named.
  const { failures } = await runIncrementalPull({ signal, tables: ['msemr_observationcomponent'] });
  if (failures.size > 0) throw new Error(`The pull failed: ${[...failures.values()][0]}`);
}

export async function queueChanges(sql: string): Promise<void> {
  // The given SQL may write to the queue, so its table has to exist first.
  await databaseService.ensurePendingChangesTable();
  await databaseService.executeSql(sql);
}

export async function push(): Promise<void> {
  // With 5 changes queued and 3 pushed this throws "Only 3 of 5 changes were pushed"; 0 of 0
  // passes.
  const { total, pushed } = await startPush(signal);
  if (pushed < total) throw new Error(`Only ${pushed} of ${total} changes were pushed`);
}
