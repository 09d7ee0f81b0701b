// One step of choosing a new PIN: which step it is, the field, and what went wrong.
import type { Ref } from 'react';
import { StyleSheet, Text, type TextInput, View } from 'react-native';
import { PinSetupStepLabel } from '../../../components/fields/PinSetupStepLabel';
import { PinSlots } from '../../../components/fields/PinSlots';
import { usePalette } from '../../../components/hooks/usePalette';
import { useAccessibilityAnnouncement } from '../../../components/page/useAccessibilityAnnouncement';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { ScreenIntro } from '../ScreenIntro';

/**
 * The words of one step. The heading is also the spoken label of the PIN field, so it must make
 * sense without the subtitle.
 */
export interface PinStepTexts {
  readonly heading: string;
  readonly subtitle: string;
}

export interface PinStepViewProps extends PinStepTexts {
  /**
   * False for the first entry and true for its repetition. Changing it also replaces the input, so
   * the parent must supply the `value` that belongs to the new step.
   */
  readonly isConfirming: boolean;
  readonly enteredLabel?: string;
  readonly value: string;
  readonly onChangeValue: (value: string) => void;
  readonly onSubmitEditing: () => void;
  /**
   * Shown below the field and handed to the announcement hook. Null or an empty text draws
   * nothing.
   */
  readonly error: string | null;
  readonly hint: string;
  readonly inputTestID: string;
  readonly errorTestID: string;
  /**
   * Reaches the input of the current step. React points it at the new field when the step changes,
   * so it should be read at the time of use and not stored.
   */
  readonly inputRef?: Ref<TextInput>;
}

/**
 * Keeps neither the digits nor the step. Both come from the parent, which also decides what
 * submitting means.
 */
export function PinStepView(props: PinStepViewProps) {
  const { heading, subtitle, isConfirming, error } = props;
  const palette = usePalette();
  // Called with null as well, because hooks must run in the same order on every render and so
  // cannot be placed behind the test for an error.
  useAccessibilityAnnouncement(error);
  return (
    <View style={styles.step}>
      <ScreenIntro icon="keypad-outline" heading={heading} subtitle={subtitle} />
      <PinSetupStepLabel confirming={isConfirming} enteredLabel={props.enteredLabel} />
      <PinSlots
        // The second step is a field of its own, which takes the focus as it appears.
        key={String(isConfirming)}
        ref={props.inputRef}
        testID={props.inputTestID}
        value={props.value}
        onChangeValue={props.onChangeValue}
        onSubmitEditing={props.onSubmitEditing}
        autoFocus
        accessibilityLabel={heading}
        accessibilityHint={props.hint}
      />
      {error ? (
        <Text
          testID={props.errorTestID}
          role="alert"
          style={[styles.error, { color: palette.errorTextStrong }]}
        >
          {error}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * The step stretches to the full width while its content stays centred, which gives a long error
 * room to wrap.
 */
const styles = StyleSheet.create({
  step: { alignSelf: 'stretch', alignItems: 'center', gap: spacing.md },
  error: { ...typography.subhead, textAlign: 'center' },
});
