// Stands for the dashboard until its lists are read.
import { Animated, StyleSheet, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { usePulse } from '../../components/hooks/usePulse';
import { borderRadius, spacing } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';

/**
 * The keys are the values of `useAppColorScheme`, which indexes this directly. Both fills are
 * translucent, so the card's surface shows through.
 */
const FILLS = { light: 'rgba(60,60,67,0.10)', dark: 'rgba(235,235,245,0.14)' } as const;
/**
 * These serve as React keys and are never drawn; the length of the list sets how many placeholder
 * rows a card has.
 */
const ROWS = ['first', 'second', 'third'];

/**
 * The whole skeleton is one labelled image to a screen reader, since the bars themselves have
 * nothing to tell.
 */
export function HomeSkeleton() {
  return (
    <View testID="home-skeleton" role="img" accessibilityLabel="Loading your dashboard">
      <SkeletonCard />
      <SkeletonCard />
    </View>
  );
}

function SkeletonCard() {
  const { surface } = usePalette();
  // One pulse value is shared by the tile and the bars, so everything in a card fades in step.
  const opacity = usePulse();
  const backgroundColor = FILLS[useAppColorScheme()];
  // A plain function that returns an element, not a component: a component defined here would be a
  // new type on each render and would mount its bars anew.
  const bar = (width: `${number}%`, height = 14) => (
    <Animated.View style={[styles.bar, { width, height, backgroundColor, opacity }]} />
  );
  return (
    <View style={[styles.card, { backgroundColor: surface }]}>
      <View style={styles.header}>
        <Animated.View style={[styles.tile, { backgroundColor, opacity }]} />
        <View style={styles.bars}>
          {bar('55%')}
          {bar('32%', 10)}
        </View>
      </View>
      {ROWS.map((row) => (
        <View key={row} style={styles.bars}>
          {bar('48%')}
          {bar('68%', 10)}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    gap: spacing.md,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.md,
    borderRadius: borderRadius.md,
  },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
  tile: { width: 32, height: 32, borderRadius: 8 },
  bars: { flex: 1, gap: spacing.sm },
  bar: { borderRadius: 5 },
});
