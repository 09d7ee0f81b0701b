// The field that a target's comment is typed into, with the button that saves it. It grows with its text.
import { type Ref, useRef, useState } from 'react';
import type { TextInput as TextInputHandle } from 'react-native';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { useFocusHandoffCommit } from '../../../components/hooks/focusHandoff';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../components/theme/themeTokens';
import { commentInputStyles, ONE_LINE_HEIGHT } from './commentInputStyles';
import { idlePreview } from './idlePreview';
import { SendTargetCommentButton } from './SendTargetCommentButton';

export interface CommentInputProps {
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  /** Called when the field is left, and by the button. */
  readonly onSave: () => void;
  readonly isUnsaved: boolean;
  readonly isSaving: boolean;
  readonly onFocusChange?: (isFocused: boolean) => void;
  /** Shrinks to the first line while it isn't being typed into. */
  readonly folds?: boolean;
  readonly autoFocus?: boolean;
  readonly testID: string;
}

/**
 * The value and its saved state belong to the parent; only the focus is kept here. The real input
 * stays mounted while folded, with the one-line preview laid over it, so it can take the focus and
 * unfold.
 */
export function CommentInput(props: CommentInputProps) {
  const { value, isUnsaved, isSaving, folds = false, onFocusChange } = props;
  const palette = usePalette();
  const input = useRef<TextInputHandle>(null);
  const [isFocused, setIsFocused] = useState(false);
  // Made from onSave and given the blur event, so leaving the field saves by this way and the
  // button by calling onSave itself.
  const commit = useFocusHandoffCommit(props.onSave);
  // The one place where the focus changes, which keeps the parent's knowledge of it in step with
  // the folding.
  const focusChanged = (next: boolean) => {
    setIsFocused(next);
    onFocusChange?.(next);
  };
  // Without folds the field never shrinks. With it, the field starts folded and opens as soon as
  // it gets the focus.
  const isFolded = folds && !isFocused;
  return (
    <View
      testID={props.testID}
      style={[commentInputStyles.box, { borderColor: palette.border, backgroundColor: palette.surface }]}
    >
      <View style={commentInputStyles.field}>
        <GrowingInput
          {...props}
          input={input}
          isFolded={isFolded}
          onFocus={() => focusChanged(true)}
          onBlur={(event) => {
            // The parent hears that the focus is gone before the event is passed on for saving.
            focusChanged(false);
            commit(event);
          }}
        />
        {isFolded && value !== '' ? (
          <Text
            aria-hidden
            numberOfLines={1}
            testID="target-comment-idle-preview"
            style={[styles.preview, { color: palette.text }]}
          >
            {idlePreview(value)}
          </Text>
        ) : null}
      </View>
      <SendTargetCommentButton
        canSend={isUnsaved && !isSaving}
        busy={isSaving}
        onPress={() => {
          props.onSave();
          // The button leaves the field as well, so that a field that folds shrinks again after
          // the save.
          input.current?.blur();
        }}
      />
    </View>
  );
}

interface GrowingInputProps extends CommentInputProps {
  readonly input: Ref<TextInputHandle>;
  readonly isFolded: boolean;
  readonly onFocus: () => void;
  readonly onBlur: (event: { readonly target?: unknown }) => void;
}

/**
 * The input itself, which can't be edited while a save runs, so the text can't change under it.
 */
function GrowingInput(props: GrowingInputProps) {
  const { value, isFolded, isSaving } = props;
  const palette = usePalette();
  // While folded, the preview draws the text, and the input's own must be invisible or both would
  // show on top of each other. An empty field has no preview and so nothing to hide.
  const color = isFolded && value !== '' ? 'transparent' : palette.text;
  // The style is taken out of the hook's props because the folded style has to come after it in
  // the list: the later height wins over the grown one.
  const { style, ...growing } = useAutoGrowTextArea({
    value,
    style: [commentInputStyles.input, { color }],
    ref: props.input,
  });
  // The hook's other props are spread first, so a prop written out below takes precedence over one
  // of the same name.
  return (
    <TextInput
      {...growing}
      multiline
      value={value}
      onChangeText={props.onChangeText}
      onFocus={props.onFocus}
      onBlur={props.onBlur}
      editable={!isSaving}
      autoFocus={props.autoFocus}
      placeholder="Target comment (optional)"
      placeholderTextColor={palette.textTertiaryStronger}
      accessibilityLabel="Target comment"
      style={[style, isFolded && styles.folded]}
    />
  );
}

/**
 * The preview fills the field and lies over the input. With pointerEvents set to none, a tap goes
 * through it to the input, which then gets the focus and unfolds.
 */
const styles = StyleSheet.create({
  folded: { height: ONE_LINE_HEIGHT, overflow: 'hidden' },
  preview: {
    ...typography.body,
    ...StyleSheet.absoluteFillObject,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.smd,
    pointerEvents: 'none',
  },
});
