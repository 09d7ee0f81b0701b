/*
 * Draws one conversation as a pressable row, with the learner and the time above the channel, the
 * preview and the unread count. The row keeps no state: the list that renders it decides what is
 * selected, and a press hands the whole conversation back to it. Colours follow the channel, while
 * the weight of the preview follows the unread count.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Avatar } from '../../../components/display/Avatar';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { Conversation } from '../../../stores/Conversation';
import { CHANNEL_LABELS, conversationPreviewText, conversationTimeLabel } from './messageTexts';
import { UnreadBadge } from './UnreadBadge';
import { useMessagesTheme } from './useMessagesTheme';

/**
 * Exported because the inbox list adds it up with the row's padding and gap to indent its
 * separators.
 */
export const AVATAR_SIZE = 44;

export interface ConversationRowProps {
  readonly conversation: Conversation;
  readonly onPress: (conversation: Conversation) => void;
  readonly selected?: boolean;
}

/**
 * memo skips a render while every prop is the same by reference. A changed conversation must
 * therefore arrive as a new object, since one changed in place would leave the old text standing,
 * and a new `onPress` on each render undoes the saving.
 */
export const ConversationRow = memo(function ConversationRow(props: ConversationRowProps) {
  const { conversation, onPress, selected = false } = props;
  const { id, learnerName, channel, unread } = conversation;
  const { palette, channelColor } = useMessagesTheme();
  const { fill, label } = channelColor(channel);
  // The label read aloud for the whole row. With 3 unread in the care team channel it is the
  // learner's name followed by "Care team, 3 unread"; with 0 the last part is left out. The inbox
  // test finds its row by the start of this text.
  const spoken = [learnerName, CHANNEL_LABELS[channel], ...(unread > 0 ? [`${unread} unread`] : [])];
  return (
    <Touchable
      testID={`conversation-${id}`}
      accessibilityRole="button"
      accessibilityLabel={spoken.join(', ')}
      accessibilityState={{ selected }}
      onPress={() => onPress(conversation)}
      style={[styles.row, selected && { backgroundColor: withAlpha(palette.primary, 0.1) }]}
    >
      <Avatar name={learnerName} size={AVATAR_SIZE} color={label} channelColor={fill} />
      <View style={styles.texts}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={[typography.headline, styles.grow, { color: palette.text }]}>
            {learnerName}
          </Text>
          <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
            {conversationTimeLabel(conversation)}
          </Text>
        </View>
        <View style={styles.line}>
          <View style={[styles.pill, { backgroundColor: withAlpha(label, 0.12) }]}>
            <Text style={[typography.caption2, { color: label }]}>{CHANNEL_LABELS[channel]}</Text>
          </View>
          <Text
            numberOfLines={1}
            style={[
              typography.subhead,
              styles.grow,
              unread > 0 ? { color: palette.text, fontWeight: '600' } : { color: palette.textSecondary },
            ]}
          >
            {conversationPreviewText(conversation)}
          </Text>
          <UnreadBadge count={unread} color={fill} />
        </View>
      </View>
    </Touchable>
  );
});

/**
 * `minWidth: 0` lets the text column become narrower than its content, so that long names and
 * previews are cut to one line instead of pushing the row wider.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  texts: { flex: 1, minWidth: 0, gap: 4 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  grow: { flex: 1 },
  pill: { paddingHorizontal: 6, paddingVertical: 2, borderRadius: 6 },
});
