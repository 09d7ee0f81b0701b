/*
 * Shows the switch for biometric unlocking beside a line that says what its position means. The
 * position comes from the `choice` the parent passes in, while the auth store tells which biometry
 * there is and whether biometrics and a PIN are already set up. Flipping the switch calls
 * `choice.change` without waiting for it, and the text follows when the parent renders again with
 * the new `isOn`.
 */
import { StyleSheet, Text, View } from 'react-native';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { biometryLabel } from '../../../services/auth/unlock/biometryTexts';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { BiometricChoice } from './useBiometricChoice';

export interface BiometricChoiceRowProps {
  readonly choice: BiometricChoice;
  readonly disabled: boolean;
}

/** Offers to unlock with the device's biometry from the next time on. */
export function BiometricChoiceRow({ choice, disabled }: BiometricChoiceRowProps) {
  const { biometryType, isBiometricEnabled, isPinEnabled } = useAuthStore();
  const palette = usePalette();
  // Without biometry there is nothing to offer, so the row takes no space. The check has to stay
  // below the hooks, which React needs in the same order on every render.
  if (biometryType === null) return null;
  const biometry = biometryLabel(biometryType);
  return (
    <View style={[styles.row, { backgroundColor: palette.surface }]}>
      <View style={styles.texts}>
        <Text style={[typography.callout, { color: palette.text }]}>{`Unlock with ${biometry}`}</Text>
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          {effectText(biometry, choice.isOn, isBiometricEnabled, isPinEnabled)}
        </Text>
      </View>
      <ToggleSwitch
        testID="login-biometric-toggle"
        accessibilityLabel={`Enable ${biometry}`}
        value={choice.isOn}
        disabled={disabled}
        onValueChange={(isOn) => void choice.change(isOn)}
      />
    </View>
  );
}

/**
 * `isEnabled` matters only while the switch is on, `hasPin` only while it is off. Switched on but
 * not yet enabled in the store gives "On from next time", because a sign-in still has to come
 * first.
 */
function effectText(biometry: string, isOn: boolean, isEnabled: boolean, hasPin: boolean): string {
  if (isOn) {
    return isEnabled ? `On. ${biometry} gets you in.` : 'On from next time. You’ll skip the sign-in.';
  }
  return hasPin ? 'Off for now. Your PIN will do the job.' : 'Off for now. You’ll sign in each time.';
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    marginTop: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderRadius: borderRadius.md,
  },
  texts: { flex: 1, minWidth: 0 },
});
