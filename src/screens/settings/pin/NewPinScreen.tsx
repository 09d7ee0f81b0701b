// The frame that setting up and changing the PIN share. They differ in their texts and in what saves the PIN.
import { useNavigation } from '@react-navigation/native';
import { Alert, ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { Spinner } from '../../../components/display/Spinner';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { TABLET_FORM_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import { type PinStepTexts, PinStepView } from '../../signIn/security/PinStepView';
import { type NewPinFlowOptions, useNewPinFlow } from './useNewPinFlow';

/**
 * The flow's options without its two callbacks, which the frame fills in itself because both need
 * navigation. A caller can therefore pass save, failureText and log but can't change how the
 * screen is left.
 */
export interface NewPinScreenProps extends Omit<NewPinFlowOptions, 'onSaved' | 'onExit'> {
  readonly title: string;
  /**
   * Both steps are required, since the texts are looked up by the flow's current step.
   */
  readonly steps: Readonly<Record<'new' | 'confirm', PinStepTexts>>;
  readonly enteredLabel?: string;
  readonly success: { readonly title: string; readonly message: string };
  /**
   * Gives the field and the error their test IDs: "setup-pin" becomes "setup-pin-input" and
   * "setup-pin-error".
   */
  readonly testIDPrefix: string;
}

/**
 * What isn't named here is gathered in flowOptions and passed on to the hook unread.
 */
export function NewPinScreen({
  title,
  steps,
  enteredLabel,
  success,
  testIDPrefix,
  ...flowOptions
}: NewPinScreenProps) {
  const navigation = useNavigation();
  const palette = usePalette();
  const flow = useNewPinFlow({
    ...flowOptions,
    // The PIN is already saved when this runs. The alert only confirms it, and the screen is left
    // on OK, not before.
    onSaved: () =>
      Alert.alert(success.title, success.message, [
        {
          text: 'OK',
          // Whoever left while it was saved is on another screen by now.
          onPress: () => {
            if (navigation.isFocused()) navigation.goBack();
          },
        },
      ]),
    onExit: navigation.goBack,
  });
  // The hook owns the step, value, error and submitting state; this part only draws them. The
  // header's back button goes through handleBack rather than straight to navigation, so the flow
  // decides what going back means at each step.
  return (
    <KeyboardAvoidingContainer style={[styles.screen, { backgroundColor: palette.background }]}>
      <SafeAreaView edges={['bottom']} style={styles.screen}>
        <ScreenHeader flat title={title} onBack={flow.handleBack} />
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View style={[TABLET_FORM_STYLE, styles.column]}>
            <PinStepView
              {...steps[flow.step]}
              isConfirming={flow.step === 'confirm'}
              enteredLabel={enteredLabel}
              value={flow.value}
              onChangeValue={flow.setValue}
              onSubmitEditing={flow.handleSubmitEditing}
              error={flow.error}
              hint="Submits automatically once you enter the fourth digit"
              inputTestID={`${testIDPrefix}-input`}
              errorTestID={`${testIDPrefix}-error`}
              inputRef={flow.inputRef}
            />
            {flow.isSubmitting ? <Spinner accessibilityLabel="Processing" color={palette.primary} /> : null}
          </View>
        </ScrollView>
      </SafeAreaView>
    </KeyboardAvoidingContainer>
  );
}

/**
 * With flexGrow the content fills a tall screen, so the form can sit in its middle, yet it can
 * still outgrow a short one and scroll.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { flexGrow: 1, justifyContent: 'center', padding: spacing.lg },
  column: { gap: spacing.md },
});
