// The field that a target's comment is typed into, with the button that saves it. It grows with its text.
import { type Ref, useRef, useState } from 'react';
import { StyleSheet, Text, TextInput, type TextInput as TextInputHandle, View } from 'react-native';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../components/hooks/usePalette';
import { isWindowBlur, useFocusHandoffCommit } from '../../../components/page/focusHandoff';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { commentInputStyles, ONE_LINE_HEIGHT } from './commentInputStyles';
import { SendTargetCommentButton } from './SendTargetCommentButton';

const LINE_END = /\r\n|\r|\n/;

export interface CommentInputProps {
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  /** Called by the button, and when the field is left. */
  readonly onSave: () => void;
  /** Off where the owner saves as the focus leaves more than the field. */
  readonly savesOnBlur?: boolean;
  readonly isUnsaved: boolean;
  readonly isSaving: boolean;
  /** The stored comment isn't known yet: what was typed now would take its place. */
  readonly isLoading?: boolean;
  /** Shrinks to the first line while it isn't being typed into. */
  readonly folds?: boolean;
  readonly autoFocus?: boolean;
  readonly testID: string;
}

export function CommentInput(props: CommentInputProps) {
  const { value, isUnsaved, isSaving, folds = false, savesOnBlur = true } = props;
  const palette = usePalette();
  const input = useRef<TextInputHandle>(null);
  const [isFocused, setIsFocused] = useState(false);
  const commit = useFocusHandoffCommit(props.onSave);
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
          onFocus={() => setIsFocused(true)}
          onBlur={(event) => {
            setIsFocused(false);
            if (!savesOnBlur) return;
            // The field stays open while its text is saved.
            if (isWindowBlur(event)) props.onSave();
            else commit(event);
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

function GrowingInput(props: GrowingInputProps) {
  const { value, isFolded, isSaving, isLoading = false } = props;
  const palette = usePalette();
  const color = isFolded && value !== '' ? 'transparent' : palette.text;
  const { style, ...growing } = useAutoGrowTextArea({
    value,
    style: [commentInputStyles.input, { color }],
    ref: props.input,
  });
  return (
    <TextInput
      {...growing}
      multiline
      value={value}
      onChangeText={props.onChangeText}
      onFocus={props.onFocus}
      onBlur={props.onBlur}
      editable={!isSaving && !isLoading}
      autoFocus={props.autoFocus}
      placeholder="Target comment (optional)"
      placeholderTextColor={palette.textTertiaryStronger}
      accessibilityLabel="Target comment"
      style={[style, isFolded && styles.folded]}
    />
  );
}

/** The first line of a comment; an ellipsis says that there is more. */
function idlePreview(draft: string): string {
  const [first = '', ...others] = draft.trimStart().split(LINE_END);
  return `${first.trimEnd()}${others.some((line) => line.trim() !== '') ? '…' : ''}`;
}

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
