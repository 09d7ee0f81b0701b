// The header over the gradient band at the top of a behaviour.
import type { ReactNode } from 'react';
import { StatusBar, StyleSheet, Text, View } from 'react-native';
import { LinearGradient } from '../../../components/display/LinearGradient';
import { usePalette } from '../../../components/hooks/usePalette';
import { useTitleFocus } from '../../../components/page/useTitleFocus';
import { useTopInset } from '../../../components/page/windowControlsInset';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';

/**
 * Draws the gradient band with a title, an optional subtitle and a slot for a button on either
 * side. The band reaches up under the status bar by the top inset, and the status bar's text
 * colour follows the colour scheme so that it stays legible there.
 */
interface BehaviorHeaderProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly left: ReactNode;
  readonly right?: ReactNode;
}

/**
 * The height below the top inset. With an inset of 24 the band is 84 high and pads 24 at the top,
 * which leaves 60 for the row.
 */
const ROW_HEIGHT = 60;
/**
 * Both points have the same y, so the colours run straight from left to right.
 */
const LEFT = { x: 0, y: 0.5 };
const RIGHT = { x: 1, y: 0.5 };

/**
 * The right slot is rendered even when it has no content; its empty box keeps the title in the
 * middle.
 */
export function BehaviorHeader({ title, subtitle, left, right }: BehaviorHeaderProps) {
  const palette = usePalette();
  const scheme = useAppColorScheme();
  const topInset = useTopInset();
  return (
    <LinearGradient
      colors={[palette.gradientStart, palette.gradientEnd]}
      start={LEFT}
      end={RIGHT}
      style={[styles.band, { height: topInset + ROW_HEIGHT, paddingTop: topInset }]}
    >
      <StatusBar barStyle={scheme === 'dark' ? 'light-content' : 'dark-content'} />
      <View style={styles.side}>{left}</View>
      <View style={styles.titles}>
        <Text
          {...useTitleFocus()}
          selectable
          accessibilityRole="header"
          numberOfLines={1}
          style={[typography.headline, { color: palette.text }]}
        >
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={1} style={[typography.footnote, { color: palette.textSecondary }]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <View style={[styles.side, styles.right]}>{right}</View>
    </LinearGradient>
  );
}

/**
 * Both sides are fixed at 64 and neither grow nor shrink, so the titles between them stay centred
 * whatever the buttons are. minWidth 0 lets a long title be cut to its one line.
 */
const styles = StyleSheet.create({
  band: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.md },
  side: { flexBasis: 64, flexGrow: 0, flexShrink: 0, alignItems: 'flex-start' },
  right: { alignItems: 'flex-end' },
  titles: { flex: 1, minWidth: 0, alignItems: 'center' },
});
