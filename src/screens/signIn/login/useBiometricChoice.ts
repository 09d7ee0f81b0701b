// The switch that decides whether biometrics unlock the app next time. Turned on, it takes effect with the next sign-in
// from this screen.
import { useEffect, useState } from 'react';
import { Alert } from 'react-native';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { biometryLabel } from '../../../services/auth/unlock/biometryTexts';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

export interface BiometricChoice {
  readonly isOn: boolean;
  readonly change: (isOn: boolean) => Promise<void>;
}

export function useBiometricChoice(): BiometricChoice {
  const { biometryType, isBiometricEnabled, isPinEnabled, disableBiometric } = useAuthStore();
  const [isOn, setIsOn] = useState(isBiometricEnabled);

  useEffect(() => {
    if (biometryType === null) return undefined;
    let isCurrent = true;
    preferencesStorage
      .earlyGetString(STORAGE_KEYS.BIOMETRIC_ENABLED)
      .then((stored) => {
        if (isCurrent && stored === null) setIsOn(true);
      })
      // The switch stays where it is.
      .catch(() => undefined);
    return () => {
      isCurrent = false;
    };
  }, [biometryType]);

  const change = async (value: boolean) => {
    setIsOn(value);
    if (value) return;
    try {
      if (isBiometricEnabled) await disableBiometric();
    } catch {
      // Nothing was switched off, so nothing is announced; the settings offer the same switch.
      return;
    }
    if (isPinEnabled) return;
    Alert.alert(
      `${biometryLabel(biometryType)} Disabled`,
      'You’ll sign in each time. Set up a PIN in Settings to unlock faster.',
      [{ text: 'OK' }],
    );
  };
  return { isOn, change };
}
