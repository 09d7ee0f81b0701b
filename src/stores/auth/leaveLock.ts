import { lockReasonMessage } from '../../ground/platform/deviceLockService';
import { supportSessionId } from '../../services/accounts/records/supportSession';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../services/accounts/signIn/statePatches';
import { clearProvenIdentities } from '../../services/auth/identity/provenIdentities';
import type { AuthState, AuthStore, LockReason } from './AuthState';
import { useEnvPickerStore } from './useEnvPickerStore';

/**
 * From a lock to the sign-in screen, with everything on the device kept. The list of accounts goes: one click there would
 * open what the lock guards.
 */
export function leaveLock(store: AuthStore, patch: Partial<AuthState>): void {
  const { isAuthenticated, sessionPreservedForReauth } = store.getState();
  useEnvPickerStore.getState().clear();
  store.setState({
    ...DROP_TO_LOGIN_PRESERVING_DATA,
    sessionPreservedForReauth: isAuthenticated || sessionPreservedForReauth,
    isSignInOwed: true,
    hasAttemptedBiometricAutoLogin: true,
    ...patch,
  });
}

/** The same for good: the sign-in has the person choose a new way to unlock. */
export function leaveLockWithoutPin(store: AuthStore): void {
  leaveLock(store, {
    requiresForgotPinReset: true,
    isPinEnabled: false,
    pinLoginAttempts: 0,
    error: null,
  });
}

/**
 * Nobody is signed in, but the accounts stand there, and open with the session that the device keeps. A start would ask
 * for the PIN or a sign-in first. An account that is just being opened goes on.
 */
export function lockAccountList(store: AuthStore, reason: LockReason | null): void {
  const state = store.getState();
  const isBusy =
    state.isLoading || state.authenticating || state.discoveringEnvs || state.syncProgressMessage !== '';
  if (state.isAuthenticated || isBusy || supportSessionId()) return;
  // Also where no account stands: a support engineer's sign-in would open those of customers.
  clearProvenIdentities();
  const isGuarded = state.needsPinEntry || state.isSignInOwed || state.needsSecuritySetup;
  if (isGuarded || useEnvPickerStore.getState().discoveredEnvs.length === 0) return;
  leaveLock(store, { envManagerMode: null, error: lockReasonMessage(reason) });
}
