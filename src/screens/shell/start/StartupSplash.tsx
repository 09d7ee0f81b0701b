// What shows while the app finds out where the user lands. The page shows the same mark before any script has run, so
// it keeps the light colours.
import { StyleSheet, Text, View } from 'react-native';
import { LinearGradient } from '../../../components/display/LinearGradient';
import { lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';

const MARK_WIDTH = 56;
/** The mark is drawn 240 units wide. */
const UNIT = MARK_WIDTH / 240;
/**
 * In layout units, not in units of the mark, so UNIT doesn't scale it.
 */
const BAR_WIDTH = 5;
/**
 * The delays come out as -320, -160, 0, 160 and 320 ms from left to right. A negative delay starts
 * a bar partway through its cycle.
 */
const BAR_LAG_MS = 160;
/**
 * Measured in the mark's 240 units. The third bar gets left 119.5 * 56 / 240 - 2.5, about 25.4,
 * top 18.2 and height about 35.9. The tallest, 310 units, becomes about 72.3 and so fits the
 * mark's height of 72.8. The centres also serve as React keys, so they must stay distinct.
 */
const BARS = [
  { centre: 7.5, top: 58, height: 195 },
  { centre: 63.5, top: 0, height: 310 },
  { centre: 119.5, top: 78, height: 154 },
  { centre: 175.5, top: 35, height: 240 },
  { centre: 231.5, top: 67, height: 176 },
] as const;
const TOP_LEFT = { x: 0, y: 0 };
const BOTTOM_RIGHT = { x: 1, y: 1 };

/**
 * Colours come straight from lightTheme, without the palette hook, so the user's theme has no
 * effect here. The default message applies when the prop is undefined; an empty string stays
 * empty.
 */
export function StartupSplash({ message = 'Please wait...' }: { readonly message?: string }) {
  return (
    <View style={styles.screen}>
      <View aria-hidden style={styles.mark}>
        {BARS.map(({ centre, top, height }, index) => (
          <LinearGradient
            key={centre}
            colors={[lightTheme.brandGradientStart, lightTheme.brandGradientEnd]}
            start={TOP_LEFT}
            end={BOTTOM_RIGHT}
            style={[
              styles.bar,
              styles.breathing,
              {
                left: centre * UNIT - BAR_WIDTH / 2,
                top: top * UNIT,
                height: height * UNIT,
                // The middle bar leads the rhythm.
                animationDelay: `${(index - 2) * BAR_LAG_MS}ms`,
              },
            ]}
          />
        ))}
      </View>
      <Text accessibilityRole="header" style={styles.wordmark}>
        Vima ABA 3.0
      </Text>
      <Text style={styles.message}>{message}</Text>
    </View>
  );
}

/**
 * The bars are positioned absolutely and add no height, so the mark needs its own. scaleY shrinks
 * a bar about its centre to 55% and back in 2.4 seconds without moving its neighbours.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: lightTheme.background },
  mark: { width: MARK_WIDTH, height: 72.8, marginBottom: spacing.lg },
  bar: { position: 'absolute', width: BAR_WIDTH, borderRadius: BAR_WIDTH / 2 },
  wordmark: { ...typography.title2, color: lightTheme.text },
  message: { ...typography.subhead, marginTop: spacing.sm, color: lightTheme.textSecondary },
  breathing: {
    animationKeyframes: [
      {
        '0%': { transform: 'scaleY(1)' },
        '50%': { transform: 'scaleY(0.55)' },
        '100%': { transform: 'scaleY(1)' },
      },
    ],
    animationDuration: '2400ms',
    animationIterationCount: 'infinite',
    animationTimingFunction: 'ease-in-out',
  },
});
