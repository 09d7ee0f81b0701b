/*
 * Reads the device's PIN and biometric settings and combines them with the store's forgotten-PIN
 * mark and the presence of a server key into the three gate fields of the auth state.
 */
import {
  isPinGateEnabled,
  lacksSecurityGate,
  readBiometricPreference,
  readPinFlag,
} from '../../services/accounts/signIn/deviceGate';
import type { AuthState, AuthStore } from './AuthState';

/** What guards the device, and whether the person still has to choose it. */
export async function readGate(
  store: AuthStore,
  hasServerKey: boolean,
): Promise<Pick<AuthState, 'needsSecuritySetup' | 'isPinEnabled' | 'isBiometricEnabled'>> {
  const isBiometricEnabled = await readBiometricPreference();
  const hasPinFlag = await readPinFlag();
  const hasPinGate = await isPinGateEnabled().catch(() => false);
  const needsSecuritySetup =
    store.getState().requiresForgotPinReset || !hasServerKey || (await lacksSecurityGate());
  // A pending setup overrules any PIN. Otherwise an existing PIN gate decides, then the stored
  // flag. With no gate and a null flag, hasServerKey decides and the PIN counts as enabled.
  return {
    needsSecuritySetup,
    isPinEnabled: !needsSecuritySetup && (hasPinGate || (hasPinFlag ?? hasServerKey)),
    isBiometricEnabled,
  };
}
