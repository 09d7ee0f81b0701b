/*
 * Draws a bordered card with an icon tile on the left and up to three stacked texts beside it. The
 * title is there on every card, while the body and the time appear only when they hold text.
 * Colours come from the theme hook at render time; sizes and spacing sit in the static styles.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { useMessagesTheme } from './useMessagesTheme';

export interface ShareCardProps {
  readonly title: string;
  /**
   * Left out when missing or empty; a long body is cut off after three lines.
   */
  readonly body?: string;
  /**
   * Already worded by the caller. An empty string hides the line, and that is what cardTime
   * returns for a time it can't read.
   */
  readonly timeText?: string;
}

/** An item shared from the learner's record. */
export function ShareCard({ title, body, timeText }: ShareCardProps) {
  const { palette } = useMessagesTheme();
  return (
    <View style={[styles.card, { backgroundColor: palette.surface, borderColor: palette.separator }]}>
      <View style={[styles.tile, { backgroundColor: withAlpha(palette.primary, 0.12) }]}>
        <Icon name="document-text-outline" size={18} color={palette.primary} />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[typography.callout, { color: palette.text }]}>
          {title}
        </Text>
        {body ? (
          <Text numberOfLines={3} style={[typography.subhead, { color: palette.textSecondary }]}>
            {body}
          </Text>
        ) : null}
        {timeText ? (
          <Text style={[typography.caption2, { color: palette.textTertiaryStrong }]}>{timeText}</Text>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The card fills its parent up to a width of 320 and is centred in a wider one.
 */
const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignSelf: 'center',
    gap: spacing.smd,
    width: '100%',
    maxWidth: 320,
    padding: spacing.smd,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 14,
  },
  tile: { width: 36, height: 36, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
});
