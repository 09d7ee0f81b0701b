import type { StyleProp, ViewStyle } from 'react-native';
import { StyleSheet, Text, View } from 'react-native';
import { colors, lightTheme } from '../../ground/theme/themeTokens';
import { useChromeScheme } from '../../stores/useAppearanceStore';

export interface CountBadgeProps {
  readonly count: number;
  readonly accessibilityLabel: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** The dark palette's red is too light under white digits. */
const FILL = lightTheme.errorTextStrong;

/** The count pinned to the top right corner of a tab's icon. */
export function CountBadge({ count, accessibilityLabel, style }: CountBadgeProps) {
  const palette = colors[useChromeScheme()];
  return (
    <View
      role="img"
      accessibilityLabel={accessibilityLabel}
      style={[styles.badge, { backgroundColor: FILL, borderColor: palette.tabBarBackground }, style]}
    >
      <Text numberOfLines={1} allowFontScaling={false} style={styles.digits}>
        {count > 99 ? '99+' : count}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  badge: {
    position: 'absolute',
    top: -4,
    // Grows over the icon: the tab's name may follow on the right.
    right: -3,
    minWidth: 17,
    height: 17,
    paddingHorizontal: 3,
    borderRadius: 9,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  digits: { color: '#FFFFFF', fontSize: 10, lineHeight: 13, fontWeight: '700' },
});
