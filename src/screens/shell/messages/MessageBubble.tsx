/*
 * Draws one message in one of two forms, chosen by its author. The user's own messages stand at
 * the right in the channel's colour, with the time and a read mark; those of others stand at the
 * left on a neutral surface, with avatar and name when the caller asks for them. Nothing is kept
 * here, so a message that becomes read changes its mark through the props.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Avatar } from '../../../components/display/Avatar';
import { SelectableText } from '../../../components/display/SelectableText';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ConversationMessage, MessageChannel } from '../../../stores/Conversation';
import { OWN_AUTHOR_ID } from '../../../stores/useMessagesStore';
import { messageTime } from './messageTexts';
import { useMessagesTheme } from './useMessagesTheme';

/**
 * Also the width of the spacer that stands in for a missing avatar, so the two can't drift apart.
 */
const AVATAR_SIZE = 28;

export interface MessageBubbleProps {
  readonly message: ConversationMessage;
  readonly channel: MessageChannel;
  /**
   * Matters only for messages of others; the user's own show neither avatar nor name.
   */
  readonly showSender: boolean;
}

export function MessageBubble({ message, channel, showSender }: MessageBubbleProps) {
  const { palette, channelColor } = useMessagesTheme();
  const { fill, label } = channelColor(channel);
  const { text, authorName, timestamp } = message;
  const timeStyle = [typography.caption2, { color: palette.textTertiaryStrong }];
  // Compares the author's id, not the name, so someone who shares the user's name still appears at
  // the left.
  if (message.authorId === OWN_AUTHOR_ID) {
    return (
      <View style={styles.own}>
        <View style={[styles.bubble, { backgroundColor: fill }]}>
          <SelectableText style={[typography.body, styles.ownText]}>{text}</SelectableText>
        </View>
        <View style={styles.receipt}>
          <Text style={timeStyle}>{messageTime(timestamp)}</Text>
          <Icon
            name={message.read ? 'checkmark-done' : 'checkmark'}
            size={14}
            color={message.read ? label : palette.textTertiary}
            accessibilityLabel={message.read ? 'Read' : 'Sent'}
          />
        </View>
      </View>
    );
  }
  // Without a sender, an empty View takes the avatar's place. The bubble starts 28 plus the gap
  // from the edge either way, so messages that follow one another line up.
  return (
    <View style={styles.other}>
      {showSender ? (
        <Avatar name={authorName} size={AVATAR_SIZE} color={label} />
      ) : (
        <View style={styles.gap} />
      )}
      <View style={styles.column}>
        {showSender ? (
          <Text style={[typography.caption1, { color: palette.textSecondary }]}>{authorName}</Text>
        ) : null}
        <View style={[styles.bubble, { backgroundColor: palette.surface }]}>
          <SelectableText style={[typography.body, { color: palette.text }]}>{text}</SelectableText>
        </View>
        <Text style={timeStyle}>{messageTime(timestamp)}</Text>
      </View>
    </View>
  );
}

/**
 * The 82% limit leaves room on the opposite side, so that even a long message shows which side it
 * belongs to. `flexShrink` lets the column give way beside the avatar, so that long text wraps
 * within that limit.
 */
const styles = StyleSheet.create({
  own: { alignSelf: 'flex-end', alignItems: 'flex-end', maxWidth: '82%', gap: 2 },
  ownText: { color: '#FFFFFF' },
  other: { alignSelf: 'flex-start', flexDirection: 'row', maxWidth: '82%', gap: spacing.sm },
  column: { flexShrink: 1, alignItems: 'flex-start', gap: 2 },
  gap: { width: AVATAR_SIZE },
  bubble: { paddingHorizontal: 14, paddingVertical: spacing.sm, borderRadius: 18 },
  receipt: { flexDirection: 'row', alignItems: 'center', gap: 4 },
});
