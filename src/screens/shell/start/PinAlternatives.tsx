// The ways past the PIN prompt: biometrics, the password, and a new PIN.
import { StyleSheet } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { logger } from '../../../ground/logger/logger';
import { biometryIconName, biometryLabel } from '../../../services/auth/unlock/biometryTexts';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

const log = logger.child('EnterPinScreen');

/**
 * The biometric row appears when biometrics are enabled and a biometry type is known; the password
 * and Forgot PIN rows are there in either case. A press on the biometric row takes one of two
 * paths: with isAuthenticated set it changes the unlock method, otherwise it starts a biometric
 * login and doesn't wait for the result.
 */
export function PinAlternatives() {
  const { isLoading, isAuthenticated, isBiometricEnabled, biometryType } = useAuthStore();
  // Actions are read once per render through getState; the values that decide what is drawn come
  // from the hook call above, which renders the rows again when they change.
  const { setUnlockMethod, loginWithBiometric, signInWithPasswordFromLock, forgotPin } =
    useAuthStore.getState();
  const palette = usePalette();
  // Spread first into each row, so a prop written after it wins. While isLoading is true, no row
  // can start a second way in.
  const look = {
    iconColor: palette.primary,
    iconBackground: 'transparent',
    sublabelNumberOfLines: 2,
    disabled: isLoading,
  };
  const biometry = biometryLabel(biometryType);
  return (
    <GroupedList style={styles.list}>
      {isBiometricEnabled && biometryType ? (
        <ThemedListRow
          {...look}
          testID="use-biometric-button"
          icon={biometryIconName(biometryType)}
          label={`Use ${biometry} instead`}
          accessibilityHint={`Unlock with ${biometry} instead of your PIN`}
          onPress={() => (isAuthenticated ? setUnlockMethod('biometric') : void loginWithBiometric())}
        />
      ) : null}
      <ThemedListRow
        {...look}
        testID="unlock-use-password-button"
        icon="key-outline"
        label="Sign in with password"
        accessibilityHint="Sign in with your email and password, keeping your PIN"
        onPress={signInWithPasswordFromLock}
      />
      <ThemedListRow
        {...look}
        testID="forgot-pin-button"
        icon="refresh-outline"
        label="Forgot PIN?"
        sublabel="You will set a new PIN after signing in"
        accessibilityHint="Clear this PIN and choose a new one after signing in"
        onPress={() => {
          // Logged before forgotPin runs, so the press is on record even if that call throws.
          log.info('EnterPinScreen: user pressed Forgot PIN');
          forgotPin();
        }}
      />
    </GroupedList>
  );
}

const styles = StyleSheet.create({ list: { alignSelf: 'stretch', marginHorizontal: 0 } });
