// Decides where the user lands when the app starts: the PIN, a restored session, the accounts, or the sign-in screen. It
// settles what an earlier run owed and opens no database. Never rejects, and the loading screen always ends.

import { installServerFeatureFlagRefresh } from '../../../ground/flags/serverFeatureFlagService';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { finishOwedWipes } from '../../../services/accounts/deviceJobs/settleOwedWipe';
import { clearLeftoverInstallDataOnFirstLaunch } from '../../../services/accounts/leftovers/clearLeftoverInstallData';
import { readBiometricPreference } from '../../../services/accounts/signIn/deviceGate';
import { keptDatabaseOutcome } from '../../../services/accounts/signIn/initialSyncFailures';
import { isLockableSession } from '../../../services/accounts/signIn/statePatches';
import { readWrongPinCount } from '../../../services/accounts/signIn/wrongPins';
import { finishOwedBiometricClear } from '../../../services/auth/unlock/biometricClearOwed';
import { biometricService } from '../../../services/auth/unlock/biometricService';
import type { AuthStore } from '../AuthState';
import { decideLanding } from './decideLanding';
import { normaliseKeyLayout } from './normaliseKeyLayout';
import { restoreActiveEnvironment } from './restoreActiveEnvironment';
import { restoreApiEnvironment } from './restoreApiEnvironment';
import { resumeProviderSession } from './resumeProviderSession';
import { StartupTrace } from './StartupTrace';

const log = logger.child('AuthStore');

/**
 * Wraps launch so that its failures end here: the error is logged, the span is marked and loading
 * stops. A runtime that already holds a lockable session returns early, because a second run would
 * end in finish and could sign that session out.
 */
export async function initialize(store: AuthStore): Promise<void> {
  installServerFeatureFlagRefresh();
  if (isLockableSession(store.getState())) {
    log.note('initialize skipped — this runtime already holds a lockable session (root remounted)');
    return;
  }
  // Made after the early return, since creating it starts the span and the safety timer, and the
  // finally block below is what ends them.
  const trace = new StartupTrace(() => store.setState({ isLoading: false }));
  try {
    await launch(store, trace);
  } catch (error) {
    // A failure with a keptDatabaseOutcome has a message for the user and is logged as a note;
    // others are logged as errors and leave the store's error field as it was.
    const kept = keptDatabaseOutcome(error);
    if (kept) log.note(`initialize: ${kept.log}`);
    else log.error('initialize failed', error);
    // Has to come before end, because a status set after the span has ended is dropped.
    trace.fail('internal_error');
    store.setState({ isLoading: false, ...(kept && { error: kept.message }) });
  } finally {
    trace.end();
  }
}

async function launch(store: AuthStore, trace: StartupTrace): Promise<void> {
  // Read before the first await. Taken later, it could already include a sign-in made during the
  // start, and finish would then reset that session.
  const wasAuthenticated = store.getState().isAuthenticated;
  // Not awaited, so a slow biometry check doesn't hold up the landing; it catches its own errors.
  void detectBiometry(store);
  await trace.phase('startup.first-launch-clear', clearLeftoverInstallDataOnFirstLaunch);
  await restoreApiEnvironment();
  if (await trace.phase('startup.env-restore', restoreActiveEnvironment)) await finishOwedWipes();
  await finishOwedBiometricClear();
  void preferencesStorage.init().then(() => log.debug('initialize: preferences loaded'));

  // The stored count goes back into the store, so that restarting the app doesn't begin the wrong
  // PIN entries at zero again.
  store.setState({ pinLoginAttempts: await readWrongPinCount() });
  const isBiometricEnabled = await readBiometricPreference();
  const current = { store, trace, wasAuthenticated, isBiometricEnabled };
  // True ends the start here: neither the key migration nor decideLanding runs.
  if (await resumeProviderSession(current)) return;
  // Runs before decideLanding because it can turn an older PIN into the device PIN, which that
  // step looks for. A failure is only logged, as the old key layout is still there to be unlocked.
  await normaliseKeyLayout().catch((error: unknown) => {
    log.warn('initialize: device-PIN / whole-key migration failed (continuing):', error);
  });
  await decideLanding(current);
}

async function detectBiometry(store: AuthStore): Promise<void> {
  try {
    const type = await biometricService.getSupportedType();
    // Types other than Touch ID are stored as null, the same as no biometry.
    store.setState({ biometryType: type === 'TouchID' ? type : null });
  } catch (error) {
    log.warn('initialize: the biometry could not be detected', error);
  }
}
