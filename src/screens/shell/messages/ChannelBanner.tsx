/*
 * Draws a tinted strip with a lock and one line of text above or beside the messages of a channel.
 * The channel picks the colour through the theme hook, and channel and `verified` together pick
 * the wording through channelBannerText.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { MessageChannel } from '../../../stores/Conversation';
import { channelBannerText } from './messageTexts';
import { useMessagesTheme } from './useMessagesTheme';

export interface ChannelBannerProps {
  readonly channel: MessageChannel;
  readonly verified: boolean;
}

/** Who reads along. */
export function ChannelBanner({ channel, verified }: ChannelBannerProps) {
  const { channelColor } = useMessagesTheme();
  // A colour, not a text: it is used at full strength for icon and words and at 0.1 alpha for the
  // strip behind them.
  const { label } = channelColor(channel);
  return (
    <View style={[styles.strip, { backgroundColor: withAlpha(label, 0.1) }]}>
      <Icon name="lock-closed" size={12} color={label} />
      <Text style={[typography.caption1, { color: label }]}>{channelBannerText(channel, verified)}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: 6,
  },
});
