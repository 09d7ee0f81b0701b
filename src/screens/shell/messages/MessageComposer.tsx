// Where a message is typed. The text stays with its conversation until it is sent.
import { useRef } from 'react';
import {
  type NativeSyntheticEvent,
  StyleSheet,
  TextInput,
  type TextInputKeyPressEventData,
  type TextInput as TextInputRef,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { FRAMES_FIELD } from '../../../components/fields/SearchField';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { Icon } from '../../../components/icons/Icon';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { MessageChannel } from '../../../stores/Conversation';
import { useMessagesStore } from '../../../stores/useMessagesStore';
import { useMessagesTheme } from './useMessagesTheme';

export interface MessageComposerProps {
  /**
   * The key of the draft in the store. When it changes, the field shows the other draft without
   * any reset here.
   */
  readonly conversationId: string;
  readonly channel: MessageChannel;
  /**
   * Gets trimmed text that is never empty. The composer clears the draft itself once this returns.
   */
  readonly onSend: (text: string) => void;
  readonly onShare: () => void;
}

/** On narrow windows the feedback button stands half on the tab bar below. */
const FEEDBACK_BUTTON_ROOM = 20;

/**
 * The text is held in the store, not in local state: typing writes it through `setDraft`, and the
 * selector brings it back to the field, the growing hook and `canSend`. The send button and the
 * Return key both end in `send`.
 */
export function MessageComposer({ conversationId, channel, onSend, onShare }: MessageComposerProps) {
  // A conversation without a draft reads as an empty string, which keeps the field controlled from
  // the first render.
  const draft = useMessagesStore((state) => state.drafts[conversationId] ?? '');
  const setDraft = (text: string) => useMessagesStore.getState().setDraft(conversationId, text);
  const { palette, channelColor } = useMessagesTheme();
  const { fill, label } = channelColor(channel);
  const { bottom } = useSafeAreaInsets();
  const field = useRef<TextInputRef>(null);
  // The ref and the style are given to the hook and reach the TextInput through the spread of its
  // result. Setting either on the input after the spread would override what the hook returns.
  const growing = useAutoGrowTextArea({
    value: draft,
    ref: field,
    style: [styles.input, { color: palette.text }],
  });
  const isDesktop = useIsDesktop();
  // Spaces and line breaks alone don't count: a draft of two spaces trims to nothing and leaves
  // the button disabled.
  const canSend = draft.trim() !== '';

  const send = () => {
    // The Return key doesn't pass through the disabled button, so the check is needed here as
    // well.
    if (!canSend) return;
    onSend(draft.trim());
    setDraft('');
    // Pressing the button can take the focus from the field. It is given back a frame later, so
    // that the user can go on typing.
    requestAnimationFrame(() => field.current?.focus());
  };
  // Return sends, and Shift with Return starts a new line. While an input method is composing,
  // Return confirms the candidate and must not send half a word. The cast is there because React
  // Native's event type lacks these two browser fields.
  const sendOnReturn = (event: NativeSyntheticEvent<TextInputKeyPressEventData>) => {
    const { shiftKey, isComposing } = event.nativeEvent as unknown as KeyboardEvent;
    if (event.nativeEvent.key !== 'Enter' || shiftKey || isComposing) return;
    // Otherwise the browser would add a line break to the field that `send` has just cleared. It
    // also runs when there is nothing to send, so Return adds no line to a blank field.
    event.preventDefault();
    send();
  };
  // The bottom padding adds the safe-area inset to the layout's own room: with an inset of 34, a
  // narrow window gets 20 + 34 = 54.
  return (
    <View
      style={[
        styles.bar,
        {
          paddingBottom: (isDesktop ? spacing.sm : FEEDBACK_BUTTON_ROOM) + bottom,
          backgroundColor: palette.tabBarBackground,
          borderTopColor: palette.separator,
        },
      ]}
    >
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Share from record"
        onPress={onShare}
        style={styles.button}
      >
        <Icon name="add-circle-outline" size={26} color={label} />
      </Touchable>
      <View
        dataSet={FRAMES_FIELD}
        style={[styles.field, { backgroundColor: palette.surface, borderColor: palette.separator }]}
      >
        <Icon name="lock-closed" size={12} color={palette.textTertiary} />
        <TextInput
          {...growing}
          multiline
          value={draft}
          onChangeText={setDraft}
          onKeyPress={sendOnReturn}
          placeholder="Secure message…"
          placeholderTextColor={palette.textTertiaryStrong}
          accessibilityLabel="Message input"
        />
      </View>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Send message"
        accessibilityState={{ disabled: !canSend }}
        disabled={!canSend}
        onPress={send}
        style={[styles.button, styles.send, { backgroundColor: canSend ? fill : palette.controlFill }]}
      >
        <Icon name="arrow-up" size={18} color="#FFFFFF" />
      </Touchable>
    </View>
  );
}

/**
 * `flex-end` keeps the buttons at the bottom edge while the field grows from 40 to at most 120.
 * The buttons are 40 high as well, so they match the input's height at a single line.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: spacing.sm,
    paddingHorizontal: spacing.smd,
    paddingTop: spacing.sm,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center' },
  send: { borderRadius: 20 },
  field: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingLeft: spacing.smd,
    borderWidth: 1,
    borderRadius: 20,
  },
  input: {
    ...typography.body,
    flex: 1,
    minHeight: 40,
    maxHeight: 120,
    paddingHorizontal: 8,
    paddingVertical: 8,
    borderRadius: 18,
  },
});
