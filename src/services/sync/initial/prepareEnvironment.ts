// Makes an environment ready to be opened: registers the key of a database that is already here. A database that is
// missing is built when its account is opened.

import { ACCOUNT_KEY_SEP, accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { singleFlight } from '../../../shared/calls/singleFlight';
import type { StoredEnv } from '../../accounts/records/accountLists';
import { fetchServerDatabaseKey } from '../../auth/keys/fetchServerDatabaseKey';
import { auth0Service } from '../../auth/provider/auth0Service';
import { hasCompletedInitialSyncForEnv } from './provisionedDatabase';

export interface PrepareProgress {
  message: string;
  fraction: number;
}

type ProgressListener = (progress: PrepareProgress) => void;

const log = logger.child('InitialSyncService.web');
/**
 * Decides only whether the line about joining is logged. The sharing itself is done by
 * `prepareOnce`.
 */
const runs = new Set<string>();

/**
 * Keyed by the account and not by the environment, so two accounts of one environment each get a
 * run of their own.
 */
const prepareOnce = singleFlight(prepare, (_env, _onProgress, accountKey) => accountKey);

/** Without an e-mail the account is the open one, or the one last signed in. */
export async function executeForEnv(
  env: StoredEnv,
  onProgress: ProgressListener = () => undefined,
  email?: string,
): Promise<void> {
  // Resolved before anything else, because this key decides which run the call belongs to.
  const accountKey = await accountKeyOf(env, email);
  if (runs.has(accountKey)) log.info(`[executeForEnv] "${env.name}" already running — joining in-flight run`);
  runs.add(accountKey);
  try {
    await prepareOnce(env, onProgress, accountKey);
  } finally {
    runs.delete(accountKey);
  }
}

async function prepare(env: StoredEnv, onProgress: ProgressListener, accountKey: string): Promise<void> {
  if (await hasCompletedInitialSyncForEnv(accountKey)) {
    log.info(`[executeForEnv] "${env.name}" already provisioned, skipping`);
    // Handles its own failures, so a key that can't be had doesn't stop the progress report below.
    await registerEnvironmentKey(env);
  } else {
    log.info(`[executeForEnv] "${env.name}" has no local data — deferring to the on-demand client build`);
  }
  // Both branches end here. A fraction of 1 says that the preparation is over, also where there is
  // no local data yet.
  onProgress({ message: 'Database ready.', fraction: 1 });
}

async function accountKeyOf(env: StoredEnv, email: string | undefined): Promise<string> {
  if (email) return accountKeyFor(env, email);
  const openAccount = getAccountKey();
  // The separator belongs to the comparison: without it, environment `north` would also match an
  // open account of `north2`.
  if (openAccount.startsWith(environmentKeyFor(env) + ACCOUNT_KEY_SEP)) return openAccount;
  const storedEmail = await secureStorage.get(STORAGE_KEYS.USER_EMAIL);
  // An empty string falls through to the next choice just as a missing value does, because of
  // `||`.
  return accountKeyFor(env, storedEmail || env.ostrelEmail || '');
}

/** Without it the database still opens with the account's own key. */
async function registerEnvironmentKey(env: StoredEnv): Promise<void> {
  try {
    const environmentKey = environmentKeyFor(env);
    const storageKey = dbKeyStorageKey(environmentKey);
    const storedKey = await secureStorage.get(storageKey);
    // A stored key is used as it is, without asking for a token or calling the server.
    if (storedKey) {
      databaseService.setEnvServerDatabaseKey(environmentKey, storedKey);
      return;
    }
    const token = await auth0Service.getAccessToken();
    // Nothing has been stored at this point, so the next run simply tries again.
    if (!token) return;
    // Drops trailing slashes however many there are: `base//` becomes `base`.
    const { databaseKey } = await fetchServerDatabaseKey(env.ostrelUrl.replace(/\/+$/, ''), token, env);
    if (!databaseKey) return;
    // Stored before it is handed to the database service: if the write throws, the service doesn't
    // get a key that the next start couldn't find.
    await secureStorage.set(storageKey, databaseKey);
    databaseService.setEnvServerDatabaseKey(environmentKey, databaseKey);
    log.info(`[executeForEnv] "${env.name}" already downloaded — backfilled its per-env key`);
  } catch (error) {
    log.warn(`[executeForEnv] "${env.name}": could not resolve its per-env key (non-fatal):`, error);
  }
}
