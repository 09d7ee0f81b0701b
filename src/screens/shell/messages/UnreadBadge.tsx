/*
 * Draws a small pill with an unread count and nothing at all for zero or less. From 100 on it
 * reads 99+, while the accessibility label still gives the exact number.
 */
import { StyleSheet, Text, View } from 'react-native';
import { unreadCountFill } from '../../../ground/theme/themeTokens';

export interface UnreadBadgeProps {
  readonly count: number;
  readonly color?: string;
}

export function UnreadBadge({ count, color = unreadCountFill }: UnreadBadgeProps) {
  if (count <= 0) return null;
  return (
    <View
      role="img"
      accessibilityLabel={`${count} unread`}
      style={[styles.badge, { backgroundColor: color }]}
    >
      <Text allowFontScaling={false} style={styles.digits}>
        {count > 99 ? '99+' : count}
      </Text>
    </View>
  );
}

/**
 * minWidth equals the height, so one digit sits in a circle and longer texts stretch it.
 */
const styles = StyleSheet.create({
  badge: {
    minWidth: 18,
    height: 18,
    paddingHorizontal: 5,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digits: { color: '#FFFFFF', fontSize: 11, lineHeight: 14, fontWeight: '700' },
});
