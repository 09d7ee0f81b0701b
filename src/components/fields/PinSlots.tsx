// The PIN field: a masked text input that covers four circles, one filled for each digit.
import { type Ref, useCallback } from 'react';
import {
  type NativeSyntheticEvent,
  Platform,
  type StyleProp,
  StyleSheet,
  TextInput,
  type TextInputKeyPressEventData,
  View,
  type ViewStyle,
} from 'react-native';
import { borderRadius } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import { assignRef } from '../page/assignRef';
import { setAriaDescription } from '../page/setAriaDescription';
import { nextPinValue, PIN_LENGTH } from './pinValue';

export interface PinSlotsProps {
  /**
   * The digits entered so far. The parent owns them: the circles fill only when it passes back
   * what `onChangeValue` reported.
   */
  readonly value: string;
  readonly onChangeValue: (value: string) => void;
  readonly accessibilityLabel: string;
  readonly accessibilityHint?: string;
  readonly editable?: boolean;
  readonly autoFocus?: boolean;
  readonly onSubmitEditing?: () => void;
  readonly style?: StyleProp<ViewStyle>;
  readonly testID?: string;
  readonly ref?: Ref<TextInput>;
}

/**
 * The input lies over the circles and takes the taps, but its text, caret and selection are
 * invisible. The circles are thus the only visible sign of what was entered, and they are hidden
 * from screen readers, which get the input instead.
 */
export function PinSlots(props: PinSlotsProps) {
  const { value, onChangeValue, accessibilityHint, editable = true, testID, ref } = props;
  const palette = usePalette();
  // Kept stable between renders, since React would otherwise detach and reattach the input each
  // time, handing null to the caller's ref in between.
  const attach = useCallback(
    (node: TextInput | null) => {
      setAriaDescription(node, accessibilityHint);
      assignRef(ref, node);
    },
    [accessibilityHint, ref],
  );
  // With two digits entered, the circles at index 0 and 1 are filled. Every change of the text
  // passes through `nextPinValue` together with the old value, so the parent never receives the
  // raw input.
  return (
    <View
      style={[styles.pill, { borderColor: palette.separator, backgroundColor: palette.surface }, props.style]}
    >
      <View testID={testID && `${testID}-slots`} aria-hidden style={styles.slots}>
        {Array.from({ length: PIN_LENGTH }, (_, index) => (
          <View
            key={index}
            testID={testID && `${testID}-slot-${index}`}
            style={[
              styles.slot,
              { borderColor: palette.primary },
              index < value.length && { backgroundColor: palette.primary },
            ]}
          />
        ))}
      </View>
      <TextInput
        ref={attach}
        testID={testID}
        value={value}
        onChangeText={(text) => onChangeValue(nextPinValue(value, text))}
        onKeyPress={keepCaretAtEnd}
        onSubmitEditing={props.onSubmitEditing}
        submitBehavior="submit"
        blurOnSubmit={false}
        accessibilityLabel={props.accessibilityLabel}
        accessibilityHint={accessibilityHint}
        editable={editable}
        autoFocus={props.autoFocus}
        keyboardType="number-pad"
        // The page would cut a pasted text before its letters are dropped; there the value rule alone limits it.
        maxLength={Platform.OS === 'web' ? undefined : PIN_LENGTH}
        secureTextEntry
        caretHidden
        selectionColor="transparent"
        contextMenuHidden
        autoComplete="off"
        importantForAutofill="no"
        autoCorrect={false}
        style={styles.input}
      />
    </View>
  );
}

/**
 * Runs before the key changes the text, so that a digit is added at the end and Backspace removes
 * the last one. A caret elsewhere would go unnoticed, as it is not drawn.
 */
function keepCaretAtEnd(event: NativeSyntheticEvent<TextInputKeyPressEventData>): void {
  const input = event.target as unknown;
  // The `typeof` test has to come first: on a platform without this class, naming it in
  // `instanceof` would throw.
  if (typeof HTMLInputElement === 'undefined' || !(input instanceof HTMLInputElement)) return;
  const end = input.value.length;
  // Also collapses a selection. With three digits and the caret at 1, both ends move to 3.
  if (input.selectionStart !== end || input.selectionEnd !== end) input.setSelectionRange(end, end);
}

/**
 * The input fills the whole pill, so a tap beside the circles reaches it too. A slot's radius is
 * half its side, which makes it round.
 */
const styles = StyleSheet.create({
  pill: {
    width: '100%',
    height: 56,
    borderWidth: 1,
    borderRadius: borderRadius.round,
    justifyContent: 'center',
  },
  slots: { flexDirection: 'row', justifyContent: 'center', gap: 20, pointerEvents: 'none' },
  slot: { width: 16, height: 16, borderRadius: 8, borderWidth: 2 },
  input: {
    ...StyleSheet.absoluteFillObject,
    borderRadius: borderRadius.round,
    backgroundColor: 'transparent',
    color: 'transparent',
    textAlign: 'center',
  },
});
