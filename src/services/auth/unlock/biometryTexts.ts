// How the sign-in, unlock and settings screens speak of the device's biometry.

import { Platform } from 'react-native';
import { alertOverLock } from '../../../ground/platform/ask';
import type { KeychainBiometryType } from '../../../ground/storage/keychainVocabulary';

type BiometryType = KeychainBiometryType | null | undefined;

/**
 * Null, undefined and a type without a case of its own get the general word, so callers can pass
 * the type before it is known. The words are capitalised as for a label, except the general one.
 */
export function biometryLabel(type: BiometryType): string {
  switch (type) {
    case 'FaceID':
      return 'Face ID';
    case 'TouchID':
      return 'Touch ID';
    case 'Fingerprint':
      return 'Fingerprint';
    default:
      return 'biometrics';
  }
}

export function biometryIconName(type: BiometryType): string {
  switch (type) {
    case 'FaceID':
      return 'scan-outline';
    case 'TouchID':
    case 'Fingerprint':
      return 'finger-print-outline';
    default:
      return 'lock-open-outline';
  }
}

export function showBiometryDeniedAlert(handlers: {
  openSettings: () => void;
  onUsePassword: () => void;
}): void {
  // Chosen by platform, as the enrolled type isn't passed in; that is why the text for the others
  // names Face ID and Touch ID together.
  const isAndroid = Platform.OS === 'android';
  const kind = isAndroid ? 'Fingerprint' : 'Face ID / Touch ID';
  const place = isAndroid ? 'Settings → Security → Fingerprint' : 'Settings → Face ID & Passcode';
  // Cancel has no handler, so after it neither callback runs and the caller hears nothing.
  alertOverLock(
    `${kind} Unavailable`,
    `${kind} access has been denied for this app. Enable it in ${place}, or sign in with your password.`,
    [
      { text: 'Open Settings', onPress: handlers.openSettings },
      { text: 'Sign in with password', onPress: handlers.onUsePassword },
      { text: 'Cancel', style: 'cancel' },
    ],
  );
}
