// Lets the user choose how this device guards the account's data, at the first sign-in and after the data could not be
// opened.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { PIN_LENGTH } from '../../../components/fields/pinValue';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { TABLET_FORM_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { ScreenIntro } from '../ScreenIntro';
import { TextButton } from '../TextButton';
import { biometryName } from './biometryName';
import { MethodChoice } from './MethodChoice';
import { PinStepView } from './PinStepView';
import { useSecuritySetup } from './useSecuritySetup';

/**
 * Renders the step that `useSecuritySetup` reports: the choice of a method, the PIN entered twice,
 * or the offer of biometrics. The screen calls the hook once and passes its result down, so the
 * steps share one entry and one busy state. The views hold no progress of their own; they call
 * back into the hook, whose new state picks the next view.
 */
type Setup = ReturnType<typeof useSecuritySetup>;

/**
 * Keyed by the names of the two steps that use the PIN view. A further step added to `SetupStep`
 * would not compile in `SetupStepContent` until it has either texts here or a branch there.
 */
const PIN_STEPS = {
  'pin-entry': {
    heading: 'Set Your PIN',
    subtitle: 'Enter a 4-digit PIN for quick access',
    submit: 'Continue',
  },
  'pin-confirm': {
    heading: 'Confirm Your PIN',
    subtitle: 'Enter the same 4 digits again',
    submit: 'Set PIN',
  },
} as const;

/**
 * The progress lives in this component's hook, so unmounting the screen discards a half-entered
 * PIN. The first step has no back button, because there is no earlier step to return to.
 */
export function SetupSecurityScreen() {
  const setup = useSecuritySetup();
  const palette = usePalette();
  return (
    <KeyboardAvoidingContainer style={[styles.screen, { backgroundColor: palette.background }]}>
      <SafeAreaView style={styles.screen}>
        {setup.step === 'method-choice' ? null : <BackButton onPress={setup.goBack} />}
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View style={[TABLET_FORM_STYLE, styles.column]}>
            <SetupStepContent setup={setup} />
          </View>
        </ScrollView>
      </SafeAreaView>
    </KeyboardAvoidingContainer>
  );
}

function SetupStepContent({ setup }: { readonly setup: Setup }) {
  const { step } = setup;
  if (step === 'method-choice') return <MethodChoice {...setup} />;
  if (step === 'biometric-offer') return <BiometricOffer {...setup} />;
  // Both PIN steps return the same component in the same place, so React keeps it mounted between
  // them and only the texts, the value and `isConfirming` change. A `key` per step would recreate
  // the input.
  return <PinStep {...setup} texts={PIN_STEPS[step]} isConfirming={step === 'pin-confirm'} />;
}

/**
 * Takes its fields from the hook's result by name, so a change of their types there reaches this
 * view without a second declaration.
 */
interface PinStepProps extends Pick<Setup, 'entry' | 'setPin' | 'submitPin' | 'isBusy'> {
  readonly texts: (typeof PIN_STEPS)[keyof typeof PIN_STEPS];
  readonly isConfirming: boolean;
}

/**
 * The keyboard's submit key and the button share `submitPin`, which checks the length again, since
 * the key isn't disabled as the button is. After a mismatch the value is empty, so the button is
 * disabled until four digits are typed anew.
 */
function PinStep({ texts, isConfirming, entry, setPin, submitPin, isBusy }: PinStepProps) {
  return (
    <>
      <PinStepView
        heading={texts.heading}
        subtitle={texts.subtitle}
        isConfirming={isConfirming}
        value={entry.value}
        onChangeValue={setPin}
        onSubmitEditing={submitPin}
        error={entry.error}
        hint="Enter your 4-digit PIN"
        inputTestID="pin-input"
        errorTestID="pin-error"
      />
      <PrimaryActionButton
        testID="pin-submit-button"
        label={texts.submit}
        disabled={entry.value.length !== PIN_LENGTH}
        loading={isBusy}
        onPress={submitPin}
      />
    </>
  );
}

/**
 * Either answer ends in saving the PIN that the hook still holds; accepting only tries to enrol
 * biometrics first. Both buttons are held back while that runs.
 */
function BiometricOffer({
  isBusy,
  enableBiometrics,
  skipBiometrics,
}: Pick<Setup, 'isBusy' | 'enableBiometrics' | 'skipBiometrics'>) {
  // Read from the store directly, as the hook doesn't return it. 'TouchID' gives the heading
  // "Enable Touch ID?"; without a type the name would be "Biometrics".
  const { label, icon } = biometryName(useAuthStore((state) => state.biometryType));
  return (
    <>
      <ScreenIntro
        icon={icon}
        heading={`Enable ${label}?`}
        subtitle={`Your PIN is set. Add ${label} to unlock the app even faster — you can still use your PIN any time.`}
      />
      <PrimaryActionButton
        testID="enable-biometric-button"
        label={`Enable ${label}`}
        loading={isBusy}
        onPress={enableBiometrics}
      />
      <TextButton testID="skip-biometric-button" label="Not now" disabled={isBusy} onPress={skipBiometrics} />
    </>
  );
}

/**
 * What "back" means depends on the step and is decided by the hook's `goBack`, not here.
 */
function BackButton({ onPress }: { readonly onPress: () => void }) {
  const palette = usePalette();
  return (
    <Touchable accessibilityRole="button" accessibilityLabel="Back" onPress={onPress} style={styles.back}>
      <Icon name="chevron-back" size={24} color={palette.primaryTextStrong} />
      <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Back</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  back: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
  scroll: { flexGrow: 1, justifyContent: 'center', padding: spacing.lg },
  column: { gap: spacing.lg },
});
