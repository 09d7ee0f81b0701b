// Covers the app while a signed-in user is locked out, with the way to unlock that the user has or has chosen.
import { useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { setAlertsAside } from '../../components/modals/WebAlertDialog';
import { setToastsAside } from '../../components/toasts/toastsAside';
import { EnterPinScreen } from '../../screens/shell/start/EnterPinScreen';
import { LockScreen } from '../../screens/shell/start/LockScreen';
import { useAuthStore } from '../../stores/auth/useAuthStore';

export function LockOverlay() {
  const unlocksWithPin = useAuthStore((state) => {
    const hasBiometrics = state.isBiometricEnabled && state.biometryType !== null;
    return state.isPinEnabled && (state.unlockMethodOverride === 'pin' || !hasBiometrics);
  });
  useLayoutEffect(putMessagesAside, []);
  return (
    <View
      testID="app-lock-overlay"
      role="dialog"
      accessibilityLabel="Vima is locked"
      aria-modal
      style={StyleSheet.absoluteFill}
    >
      {unlocksWithPin ? <EnterPinScreen /> : <LockScreen />}
    </View>
  );
}

/** What the covered app asks and tells is for the person who unlocks it. */
function putMessagesAside(): () => void {
  const ends = [setAlertsAside(), setToastsAside()];
  return () => {
    const { isAuthenticated, isLocked } = useAuthStore.getState();
    for (const end of ends) end(isAuthenticated && !isLocked);
  };
}
