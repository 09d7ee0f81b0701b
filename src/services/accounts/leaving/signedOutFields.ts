import type { AuthFields } from '../accountStores';

/** Nobody is signed in any more. */
export const SIGNED_OUT_FIELDS = {
  isAuthenticated: false,
  requiresForgotPinReset: false,
  envManagerMode: null,
  userId: null,
  userEmail: null,
  userFirstName: null,
  userLastName: null,
  error: null,
  verifyEmailFor: null,
  isBiometricEnabled: false,
  hasAttemptedBiometricAutoLogin: false,
  isLocked: false,
  unlockMethodOverride: null,
} as const satisfies Partial<AuthFields>;
