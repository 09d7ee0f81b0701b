// Changes of the authentication store that several operations apply, and the test for a session that can be locked.
import type { AuthFields } from '../accountStores';

/** To the sign-in screen, with every account, database, key and the count of wrong PINs kept. */
export const DROP_TO_LOGIN_PRESERVING_DATA = {
  isAuthenticated: false,
  isLocked: false,
  lockReason: null,
  needsPinEntry: false,
  unlockMethodOverride: null,
  sessionPreservedForReauth: true,
  verifyEmailFor: null,
} as const satisfies Partial<AuthFields>;

/** To the choice of a way to unlock, with the session kept and the database still to be built. For `showAccount`. */
export const ROUTE_TO_SECURITY_SETUP_KEEPING_SESSION = {
  needsSecuritySetup: true,
  needsInitialSync: true,
  pendingAccountSelection: false,
  requiresForgotPinReset: false,
  error: null,
  syncProgressMessage: '',
  syncProgressFraction: undefined,
} as const satisfies Partial<AuthFields>;

export function isLockableSession(
  state: Pick<AuthFields, 'isAuthenticated' | 'needsInitialSync' | 'isBiometricEnabled' | 'isPinEnabled'>,
): boolean {
  return state.isAuthenticated && !state.needsInitialSync && (state.isBiometricEnabled || state.isPinEnabled);
}
