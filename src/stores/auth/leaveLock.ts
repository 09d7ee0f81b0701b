import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../services/accounts/signIn/statePatches';
import type { AuthState, AuthStore } from './AuthState';
import { useEnvPickerStore } from './useEnvPickerStore';

/**
 * From a lock to the sign-in screen, with everything on the device kept. The list of accounts goes: one click there would
 * open what the lock guards.
 */
export function leaveLock(store: AuthStore, patch: Partial<AuthState>): void {
  useEnvPickerStore.getState().clear();
  store.setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, isSignInOwed: true, ...patch });
}
