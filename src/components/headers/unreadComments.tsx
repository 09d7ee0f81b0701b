// How items that carry unread comments are marked and spoken.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { borderRadius, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';

/**
 * Spoken as it stands for the dot, and in lower case when it follows another label.
 */
const UNREAD_COMMENTS = 'Unread comments';

/**
 * With the flag set, "GOALS tab" becomes "GOALS tab, unread comments"; with false or undefined the
 * label comes back unchanged.
 */
export function withUnreadCommentsLabel(label: string, flagged: boolean | undefined): string {
  return flagged ? `${label}, ${UNREAD_COMMENTS.toLowerCase()}` : label;
}

/**
 * The dot has no text, so its meaning reaches a screen reader only through the role and label.
 */
export function UnreadCommentsDot() {
  return <View role="img" accessibilityLabel={UNREAD_COMMENTS} style={styles.dot} />;
}

/** For a row with one unread comment; several are `withUnreadCommentsLabel`. */
export function withUnreadCommentLabel(label: string, hasUnread: boolean | undefined): string {
  return hasUnread ? `${label}, unread comment` : label;
}

/**
 * The caller's `style` comes last and can override the badge's own, for example its `alignSelf`.
 */
export function UnreadCommentBadge({ style }: { readonly style?: StyleProp<ViewStyle> }) {
  return (
    <View role="img" accessibilityLabel="Target has an unread comment" style={[styles.badge, style]}>
      <Text style={styles.badgeText}>Comment</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: lightTheme.primary },
  badge: {
    alignSelf: 'flex-start',
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: borderRadius.round,
    backgroundColor: '#0075A8',
  },
  badgeText: { ...typography.caption2, fontWeight: '700', color: lightTheme.surface },
});
