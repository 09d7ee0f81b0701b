import {
  isPinGateEnabled,
  lacksSecurityGate,
  readBiometricPreference,
} from '../../services/accounts/signIn/deviceGate';
import { databaseKeyService } from '../../services/auth/databaseKeyService';
import { devicePinService } from '../../services/auth/devicePinService';
import type { AuthState, AuthStore } from './AuthState';

/** What guards the device, and whether the person still has to choose it. */
export async function readGate(
  store: AuthStore,
  hasServerKey: boolean,
): Promise<Pick<AuthState, 'needsSecuritySetup' | 'isPinEnabled' | 'isBiometricEnabled'>> {
  const isBiometricEnabled = await readBiometricPreference();
  const hasPinFlag = await databaseKeyService.getHasPinFlag();
  const hasPinGate = await isPinGateEnabled().catch(() => false);
  const method = await devicePinService.getSecurityMethod();
  // A lock that asks for a PIN which nobody chose could never be opened.
  const mayHavePin = method === null || method === 'pin';
  const needsSecuritySetup =
    store.getState().requiresForgotPinReset || !hasServerKey || (await lacksSecurityGate());
  return {
    needsSecuritySetup,
    isPinEnabled: !needsSecuritySetup && (hasPinGate || (mayHavePin && (hasPinFlag ?? hasServerKey))),
    isBiometricEnabled,
  };
}
