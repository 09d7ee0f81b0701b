// How the app is unlocked: with the device's biometry, with a PIN, or with the password each time.
import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useState } from 'react';
import { Alert, Text } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { typography } from '../../../ground/theme/themeTokens';
import type { SettingsParams } from '../../../routes/routes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { biometryName } from '../../signIn/security/biometryName';
import { CardRow } from '../CardRow';
import { SettingsCard } from '../SettingsCard';
import { SettingsRow } from '../SettingsRow';

export function SecuritySection() {
  const { biometryType, isBiometricEnabled, isPinEnabled } = useAuthStore();
  const { navigate } = useNavigation<NavigationProp<SettingsParams>>();
  // The biometric row also appears when biometry is enabled but no type is known; hiding it then
  // would leave no switch here to turn it off. The PIN row leads to ModifyPin or SetupPin,
  // depending on whether a PIN exists.
  return (
    <SettingsCard title="SECURITY">
      {biometryType || isBiometricEnabled ? <BiometricRow onSetUpPin={() => navigate('SetupPin')} /> : null}
      {isPinEnabled ? (
        <SettingsRow icon="keypad-outline" label="Change PIN" onPress={() => navigate('ModifyPin')} />
      ) : (
        <SettingsRow icon="keypad-outline" label="Set up PIN" onPress={() => navigate('SetupPin')} />
      )}
    </SettingsCard>
  );
}

function BiometricRow({ onSetUpPin }: { readonly onSetUpPin: () => void }) {
  const { biometryType, isBiometricEnabled, isPinEnabled } = useAuthStore();
  const palette = usePalette();
  // The second argument is the wording for when the type gives no name. The label is used in the
  // row, the switch's accessibility label and the alerts.
  const { label } = biometryName(biometryType, 'Biometric unlock');
  const { isUpdating, change } = useBiometricToggle(label, onSetUpPin);
  return (
    <CardRow
      icon="finger-print-outline"
      trailing={
        isUpdating ? (
          <Spinner size="small" color={palette.primary} />
        ) : (
          <ToggleSwitch
            testID="biometric-toggle"
            accessibilityLabel={`${label} unlock`}
            value={isBiometricEnabled}
            onValueChange={change}
          />
        )
      }
    >
      <Text style={[typography.body, { color: palette.text }]}>{label}</Text>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        {effectText(label, isBiometricEnabled, isPinEnabled)}
      </Text>
    </CardRow>
  );
}

/**
 * Biometry wins over the PIN: with both on, only biometry is named. With both off, the password is
 * what remains.
 */
function effectText(label: string, isOn: boolean, hasPin: boolean): string {
  if (isOn) return `Unlock with ${label}`;
  return hasPin ? 'Off — you unlock with your PIN' : 'Off — you sign in with your password';
}

/**
 * Splits the work in two: change decides whether the user must be asked first, and update carries
 * the switch out and reports failure.
 */
function useBiometricToggle(label: string, onSetUpPin: () => void) {
  const [isUpdating, setIsUpdating] = useState(false);
  const update = async (isOn: boolean) => {
    // While this is set, BiometricRow shows a spinner in place of the switch, so it can't be
    // flipped again before the first change ends.
    setIsUpdating(true);
    try {
      const { enableBiometric, disableBiometric } = useAuthStore.getState();
      // A single await covers both directions, so a rejection from either one lands in the same
      // alert.
      await (isOn ? enableBiometric() : disableBiometric());
    } catch (error) {
      Alert.alert(`Couldn't update ${label}`, errorMessage(error, 'Please try again.'));
    } finally {
      // Runs after failure, too; otherwise the spinner would stay and the switch would not come
      // back. The switch then shows what the store holds, not what was asked for.
      setIsUpdating(false);
    }
  };
  /** Without a PIN, the password would be the only way left. */
  const change = (isOn: boolean) => {
    // Read from the store at the moment of the press. Turning on never asks, nor does turning off
    // with a PIN set; change(false) without a PIN goes on to the dialog.
    if (isOn || useAuthStore.getState().isPinEnabled) {
      void update(isOn);
      return;
    }
    // Nothing has changed in the store yet, so Cancel leaves the switch on. Choosing the PIN only
    // opens its screen and doesn't call update; just the last button turns biometry off.
    Alert.alert(
      `Turn off ${label}?`,
      'You need a way to unlock the app. Set a 4-digit PIN first, or enter your Brevan password each time you open the app.',
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Set a PIN first', onPress: onSetUpPin },
        { text: 'Use my password each time', style: 'destructive', onPress: () => void update(false) },
      ],
    );
  };
  return { isUpdating, change };
}
