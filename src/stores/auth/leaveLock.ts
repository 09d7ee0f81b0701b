import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../services/accounts/signIn/statePatches';
import type { AuthState, AuthStore } from './AuthState';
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
