// Biometrics, a PIN, or the password each time. After the data could not be opened the password alone would not do, and a
// user who knows the PIN can sign in instead.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { OutlinedButton } from '../OutlinedButton';
import { ScreenIntro } from '../ScreenIntro';
import { TextButton } from '../TextButton';
import { biometryName } from './biometryName';

/**
 * Used twice, as the spoken hint of the password button and as the visible note below it. The note
 * is hidden from screen readers, which would otherwise read the sentence a second time.
 */
const PASSWORD_NOTE = 'Your password needs an internet connection each time.';

export interface MethodChoiceProps {
  /**
   * Disables all choices and shows the spinner, so no second method can be picked while the first
   * is being set up.
   */
  readonly isBusy: boolean;
  readonly choosePin: () => void;
  /**
   * Covers the methods that need no further entry here. The PIN has a callback of its own.
   */
  readonly chooseWithoutPin: (method: 'biometric' | 'password') => void;
}

/**
 * Two independent facts shape the list. A known biometry type puts biometrics first and moves the
 * PIN to an outlined button; without one the PIN is the main button. Recovery changes the texts
 * and replaces the password option with a way back to signing in.
 */
export function MethodChoice({ isBusy, choosePin, chooseWithoutPin }: MethodChoiceProps) {
  const biometryType = useAuthStore((state) => state.biometryType);
  // Read from the store and not passed in, so the screen changes by itself when recovery is
  // cancelled there.
  const isRecovery = useAuthStore((state) => state.needsSecurityRecovery);
  const cancelSecurityRecovery = useAuthStore((state) => state.cancelSecurityRecovery);
  const palette = usePalette();
  const { label } = biometryName(biometryType);
  // Carries its own comma and space so that the sentence also reads well without it. With the
  // label 'Face ID' it lists "Face ID, a 4-digit PIN, or your password each time"; without
  // biometry it starts at "a 4-digit PIN".
  const biometricOption = biometryType ? `${label}, ` : '';
  // The test ID 'choose-pin' appears in both branches, but one of them is drawn at a time, so it
  // stays unique. The choice made is reported through the callbacks, while cancelling recovery
  // calls the store directly.
  return (
    <>
      <ScreenIntro
        icon="lock-closed-outline"
        heading={isRecovery ? 'Unlock Your Data' : 'Secure Your Account'}
        subtitle={
          isRecovery
            ? 'We couldn’t unlock your data on this device. Choose how you’d like to secure it.'
            : `Choose how to secure your data: ${biometricOption}a 4-digit PIN, or your password each time.`
        }
      />
      <View style={styles.choices}>
        {biometryType ? (
          <>
            <PrimaryActionButton
              testID="choose-biometric-only"
              label={`Use ${label}`}
              disabled={isBusy}
              onPress={() => chooseWithoutPin('biometric')}
            />
            <OutlinedButton
              testID="choose-pin"
              label="Set a 4-digit PIN instead"
              icon="keypad-outline"
              disabled={isBusy}
              onPress={choosePin}
            />
          </>
        ) : (
          <PrimaryActionButton
            testID="choose-pin"
            label="Set a 4-digit PIN"
            disabled={isBusy}
            onPress={choosePin}
          />
        )}
        {isRecovery ? (
          <TextButton
            testID="recovery-have-pin"
            label="I already have a PIN — sign in"
            accessibilityLabel="I already have a PIN, sign in"
            disabled={isBusy}
            onPress={cancelSecurityRecovery}
          />
        ) : (
          <>
            <OutlinedButton
              testID="choose-password"
              label="Use my password each time"
              accessibilityHint={PASSWORD_NOTE}
              icon="key-outline"
              disabled={isBusy}
              onPress={() => chooseWithoutPin('password')}
            />
            <Text aria-hidden style={[styles.note, { color: palette.textSecondary }]}>
              {PASSWORD_NOTE}
            </Text>
          </>
        )}
      </View>
      {isBusy ? <Spinner color={palette.primary} /> : null}
    </>
  );
}

/**
 * The gap separates the buttons and the note, including those inside fragments, since a fragment
 * adds no view of its own.
 */
const styles = StyleSheet.create({
  choices: { gap: spacing.smd },
  note: { ...typography.caption1, textAlign: 'center' },
});
