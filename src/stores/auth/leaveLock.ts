// What a lock does where it has no open session to stand before, and how one leaves a lock without opening it.
import { lockReasonMessage } from '../../ground/platform/deviceLockService';
import { leaveToSignIn } from '../../services/accounts/opening/showAccount';
import { noteGone, noteLocked } from '../../services/accounts/records/whoIsHere';
import type { AuthStore, LockReason } from './AuthState';
import { useEnvPickerStore } from './useEnvPickerStore';

/** For good: the sign-in has the person choose a new way to unlock. */
export function leaveLockWithoutPin(): void {
  leaveToSignIn({
    requiresForgotPinReset: true,
    isPinEnabled: false,
    pinLoginAttempts: 0,
    error: null,
  });
}

/**
 * An account that is just being opened or built goes on, and stands behind the lock in the end. The list of accounts and the
 * choice of a way to unlock guard nothing: they give way to the sign-in. An open account without a lock stays open.
 */
export function lockWithoutSession(store: AuthStore, reason: LockReason | null): void {
  const state = store.getState();
  const isChoosingLock = state.needsSecuritySetup || state.needsSecurityRecovery;
  const isBuilding = state.needsInitialSync && (state.isPinEnabled || state.isBiometricEnabled);
  if (state.isAuthenticated && !isChoosingLock && !isBuilding) return;
  noteLocked();
  const leave = () =>
    leaveToSignIn({
      needsSecuritySetup: false,
      needsSecurityRecovery: false,
      needsInitialSync: false,
      envManagerMode: null,
      error: lockReasonMessage(reason),
    });
  if (isChoosingLock && !state.needsPinEntry) {
    leave();
    return;
  }
  const isBusy =
    state.isLoading || state.authenticating || state.discoveringEnvs || state.syncProgressMessage !== '';
  if (state.isAuthenticated || isBusy) {
    store.setState({ lockReason: reason });
    return;
  }
  // Also where no account stands: a support engineer's sign-in would open those of customers.
  noteGone();
  const isGuarded = state.needsPinEntry || state.isSignInOwed;
  if (!isGuarded && useEnvPickerStore.getState().discoveredEnvs.length > 0) leave();
}
