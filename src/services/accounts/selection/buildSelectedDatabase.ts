// Gives the selected account a local database when the device has none, unless the user must first choose how to unlock.
import { STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { isClientInitialSyncEnabled } from '../../../database/files/isClientInitialSyncEnabled';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { sleep } from '../../../shared/time/waiting';
import { DatabaseKeyNotProvisionedError } from '../../auth/keys/fetchServerDatabaseKey';
import { auth0Service } from '../../auth/provider/auth0Service';
import { InitialSyncAuthError } from '../../sync/initial/initialSyncErrors';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { runClientInitialSync } from '../../sync/initial/runClientInitialSync';
import { accountParts } from '../accountParts';
import { prefetchActiveDbBlob } from '../leftovers/activeDbPrefetch';
import { showAccount } from '../opening/showAccount';
import { lacksSecurityGate } from '../signIn/deviceGate';
import { followingStore } from '../signIn/followingStores';
import { ROUTE_TO_SECURITY_SETUP_KEEPING_SESSION } from '../signIn/statePatches';
import { ensureAccountDbKey } from './ensureAccountDbKey';
import { leaveTrail, type Selection, showRowProgress, showSelectionProgress } from './Selection';

const { AUTH_TOKEN, USER_EMAIL, USER_ID } = STORAGE_KEYS;
const BACKGROUND_BUILD_POLL_MS = 2_000;
const BACKGROUND_BUILD_LIMIT_MS = 1_200_000;

export type SelectedDatabase =
  /** On the device, still closed. */
  | 'stored'
  /** Built just now, and open. */
  | 'fresh'
  /** The selection ends here: the user chooses a way to unlock, and the database is built afterwards. */
  | 'security-setup'
  /** This window can't build one. */
  | 'missing';

const log = logger.child('AuthStore');

export async function buildSelectedDatabase(selection: Selection): Promise<SelectedDatabase> {
  const auth = accountParts.auth;
  if (await isBuilt(selection)) {
    if (auth.getState().isSwitchingEnv) showFastSwitch();
    return 'stored';
  }
  if (auth.getState().requiresForgotPinReset || (await lacksSecurityGate())) {
    prefetchActiveDbBlob();
    await routeToSecuritySetup(selection, await readStoredUserId(selection));
    return 'security-setup';
  }
  if (await waitForBackgroundBuild(selection)) return 'stored';
  try {
    return await build(selection);
  } catch (error) {
    if (!(error instanceof DatabaseKeyNotProvisionedError)) throw error;
    await finishSetupOnServer(selection);
    return 'security-setup';
  }
}

const isBuilt = ({ accountKey }: Selection) => initialSyncService.hasCompletedInitialSyncForEnv(accountKey);

/** The main tabs stay up, empty, until the other account's sessions are there. */
function showFastSwitch(): void {
  followingStore('sessions')?.getState().awaitOtherAccount();
  accountParts.auth.setState({ isFastEnvSwitch: true });
}

/** True when a build that already ran in the background gave a database. */
async function waitForBackgroundBuild({ accountKey }: Selection): Promise<boolean> {
  const readRow = () => accountParts.envPicker.getState().syncProgress[accountKey];
  if (readRow()?.phase !== 'syncing') return false;
  leaveTrail('waiting for the background download');
  const deadline = Date.now() + BACKGROUND_BUILD_LIMIT_MS;
  while (Date.now() < deadline) {
    const row = readRow();
    if (row?.phase === 'ready') return true;
    if (row?.phase !== 'syncing') return false;
    showSelectionProgress(row.message ?? 'Downloading database…', row.fraction);
    await sleep(BACKGROUND_BUILD_POLL_MS);
  }
  return false;
}

async function build(selection: Selection): Promise<SelectedDatabase> {
  const { env, accountKey, ownerEmail } = selection;
  leaveTrail('no local database, downloading');
  showRowProgress(selection, { phase: 'syncing', message: 'Starting…' });
  const onProgress = ({ message, fraction }: { message: string; fraction?: number }) => {
    showSelectionProgress(message, fraction);
    showRowProgress(selection, { phase: 'syncing', message, ...(fraction !== undefined && { fraction }) });
  };
  selection.assertNotWiped();
  // It reports "ready" before the build begins: the bar would be full, and then start anew.
  await initialSyncService.executeForEnv(env, undefined, ownerEmail);
  const isMissing = !(await isBuilt(selection));
  if (isMissing && !isClientInitialSyncEnabled()) return 'missing';
  if (isMissing) {
    await requireSession(selection);
    await ensureAccountDbKey(env, accountKey, accountParts.auth.getState().userId);
    selection.assertNotWiped();
    await runClientInitialSync(onProgress);
  }
  showRowProgress(selection, { phase: 'ready', fraction: 1 });
  return isMissing ? 'fresh' : 'stored';
}

/** Without one every table of the build would fail, and nothing would tell the user to sign in. */
async function requireSession({ env }: Selection): Promise<void> {
  if (await auth0Service.getAccessToken({ throwIfTransient: true })) return;
  throw new InitialSyncAuthError(`No session to build the database for "${env.name}"`);
}

/** The server has no key for the account yet: choosing a way to unlock makes one. */
async function finishSetupOnServer(selection: Selection): Promise<void> {
  try {
    const bearer = await auth0Service.getAccessToken();
    if (bearer) await secureStorage.set(AUTH_TOKEN, bearer);
  } catch (error) {
    log.warn('selectDiscoveredEnv: no fresh bearer for the account setup', error);
  }
  const userId = await readStoredUserId(selection);
  if (userId) await secureStorage.set(USER_ID, userId);
  else await secureStorage.remove(USER_ID);
  await routeToSecuritySetup(selection, userId);
}

async function routeToSecuritySetup({ ownerEmail }: Selection, userId: string | null): Promise<void> {
  showAccount(ownerEmail, { ...ROUTE_TO_SECURITY_SETUP_KEEPING_SESSION, userEmail: ownerEmail, userId });
  analyticsService.setUserId(userId, ownerEmail);
  preferencesStorage.setString(USER_EMAIL, ownerEmail);
  accountParts.envPicker.getState().clear();
}

async function readStoredUserId({ accountKey }: Selection): Promise<string | null> {
  const userId = (await secureStorage.get(userIdStorageKey(accountKey)))?.trim() || null;
  log.info(`selectDiscoveredEnv: the account's practitioner id is ${userId ? 'stored' : 'not known yet'}`);
  return userId;
}
