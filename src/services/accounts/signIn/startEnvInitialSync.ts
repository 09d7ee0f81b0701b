// Prepares an account's database in the background and shows in the picker how far it is.
import { accountKeyFor } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { auth0ErrorLogTags } from '../../auth/provider/auth0ErrorLogTags';
import { InitialSyncOrchestrationError } from '../../sync/initial/initialSyncErrors';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { accountParts } from '../accountParts';
import type { EnvSyncProgress } from '../accountStores';
import type { StoredEnv } from '../records/accountLists';
import { classifyInitialSyncFailure } from './initialSyncFailures';

export type EnvSyncMode = 'launch' | 'login' | 'retry';

const log = logger.child('AuthStore');

/**
 * Returns at once and gives the caller no promise: the outcome shows only as progress that the
 * picker holds under this account's key. A failure ends in the `catch` below, as phase `error`.
 */
export function startEnvInitialSync(env: StoredEnv, email: string, mode: EnvSyncMode): void {
  const accountKey = accountKeyFor(env, email);
  const show = (progress: EnvSyncProgress) =>
    accountParts.envPicker.getState().setSyncProgress(accountKey, progress);

  // Set before the work starts, so the picker has a state to show until the first progress
  // callback replaces it.
  show({ phase: 'syncing', message: mode === 'launch' ? 'Preparing database…' : 'Starting…' });
  initialSyncService
    .executeForEnv(env, ({ fraction, message }) => show({ phase: 'syncing', fraction, message }), email)
    .then(async () => {
      // A run that resolves is not taken as proof: the stored completion decides. If reading it
      // fails, that counts as not ready, and the picker goes back to `idle` instead of showing an
      // error.
      const isReady = await initialSyncService.hasCompletedInitialSyncForEnv(accountKey).catch(() => false);
      show(isReady ? READY : { phase: 'idle' });
    })
    .catch((error: unknown) => {
      const { message, needsReauth, needsAccountSetup } = reportFailure(error, env, mode);
      show({
        phase: 'error',
        message,
        ...(needsAccountSetup && { needsAccountSetup }),
        ...(needsReauth && { needsReauth }),
      });
    });
}

export const READY: EnvSyncProgress = { phase: 'ready', fraction: 1, message: 'Database ready.' };

/**
 * Logs the failure and hands its classification back, from which the caller builds what the picker
 * shows.
 */
function reportFailure(error: unknown, env: StoredEnv, mode: EnvSyncMode) {
  const failure = classifyInitialSyncFailure(error, 'Sync failed');
  // `login` and `retry` share the second text; `retryOfFailedSync` in the log tells them apart.
  const site =
    mode === 'launch' ? 'initialize: background executeForEnv' : 'discoverAndPresentEnvs: executeForEnv';
  log.warn(`${site} failed for "${env.name}": ${failure.raw}`, {
    retryOfFailedSync: mode === 'retry',
    ...(failure.httpStatus !== undefined && { httpStatus: failure.httpStatus }),
    ...orchestrationDetails(error),
    ...auth0ErrorLogTags(error),
    ...(failure.needsReauth && { needsReauth: true }),
  });
  return failure;
}

/**
 * Gives an empty object for other errors, so that spreading it adds no fields to the log entry.
 */
function orchestrationDetails(error: unknown) {
  if (!(error instanceof InitialSyncOrchestrationError)) return {};
  return {
    orchestrationRuntimeStatus: error.runtimeStatus,
    orchestrationInstanceId: error.instanceId ?? '(absent)',
    orchestrationPollCount: error.pollCount,
  };
}
