// Covers the app while a signed-in user is locked out, with the way to unlock that the user has or has chosen.
import { useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { setAlertsAside } from '../../components/modals/WebAlertDialog';
import { EnterPinScreen } from '../../screens/shell/start/EnterPinScreen';
import { LockScreen } from '../../screens/shell/start/LockScreen';
import { useAuthStore } from '../../stores/auth/useAuthStore';

export function LockOverlay() {
  const unlocksWithPin = useAuthStore((state) => {
    const hasBiometrics = state.isBiometricEnabled && state.biometryType !== null;
    return state.isPinEnabled && (state.unlockMethodOverride === 'pin' || !hasBiometrics);
  });
  useLayoutEffect(putQuestionsAside, []);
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

/** What the covered app asks is for the person who unlocks it. */
function putQuestionsAside(): () => void {
  const endAside = setAlertsAside();
  return () => {
    const { isAuthenticated, isLocked } = useAuthStore.getState();
    endAside(isAuthenticated && !isLocked);
  };
}
