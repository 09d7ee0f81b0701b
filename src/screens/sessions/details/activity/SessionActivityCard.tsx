// Tells the clinician at a glance how much of the plan the session has addressed. It takes no touches, so
// that the list under it can be scrolled.
import { type LayoutChangeEvent, StyleSheet, Text, View } from 'react-native';
import { CornerFlagMarker } from '../../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { borderRadius, cardShadow, spacing, typography } from '../../../../ground/theme/themeTokens';
import { formatDuration } from '../../../../shared/time/durations';
import { type AddressedCounts, type ElapsedTime, isBelowRate } from './sessionActivity';

export interface SessionActivityCardProps {
  readonly addressed: AddressedCounts;
  readonly elapsed: ElapsedTime;
  /** Targets that the organisation expects of each hour; null when it expects none, or the session doesn't run. */
  readonly minimumPerHour: number | null;
  /**
   * Measures the outer frame, so the reported height includes the padding around the card.
   */
  readonly onLayout?: (event: LayoutChangeEvent) => void;
}

export function SessionActivityCard(props: SessionActivityCardProps) {
  const { addressed, elapsed, minimumPerHour, onLayout } = props;
  const palette = usePalette();
  // The null check comes first, as `isBelowRate` needs a number. With a minimum of 12, 5 targets
  // in 30 minutes make 10 an hour and bring up "Expected: 12/hr"; 6 make exactly 12 and don't. At
  // zero minutes the rate counts as 0, so a positive minimum warns from the very start.
  const isBelow = minimumPerHour !== null && isBelowRate(addressed.targets, elapsed.minutes, minimumPerHour);
  return (
    <View onLayout={onLayout} style={[styles.frame, { backgroundColor: palette.background }]}>
      <View
        role="group"
        testID="session-activity-pinned"
        accessibilityLabel="Session activity"
        style={[styles.card, { backgroundColor: palette.card }]}
      >
        <Metric count={addressed.goals} noun="Goal" />
        <Metric
          count={addressed.targets}
          noun="Target"
          warning={isBelow ? `Expected: ${minimumPerHour}/hr` : undefined}
        />
        <Metric count={addressed.behaviors} noun="Behavior" spokenNoun="Behavior objective" />
        {elapsed.isShown ? <Elapsed minutes={elapsed.minutes} /> : null}
      </View>
      <CornerFlagMarker flag="enableSessionActivityReminder" />
    </View>
  );
}

interface MetricProps {
  readonly count: number;
  readonly noun: string;
  /**
   * Replaces `noun` for screen readers only. Both get a plain "s" as their plural, so a noun with
   * another plural doesn't fit here.
   */
  readonly spokenNoun?: string;
  /** What was expected. */
  readonly warning?: string;
}

/**
 * The `img` role with one label has the number and its noun read as a single phrase, such as "1
 * Goal addressed" or "3 Targets addressed, Expected: 12/hr".
 */
function Metric({ count, noun, spokenNoun = noun, warning }: MetricProps) {
  const palette = usePalette();
  const plural = count === 1 ? '' : 's';
  const spoken = `${count} ${spokenNoun}${plural} addressed`;
  // A warning colours both texts and also adds a dot to the count, so that it doesn't show by
  // colour alone.
  const color = warning ? palette.warningTextOnTint : undefined;
  return (
    <View role="img" accessibilityLabel={[spoken, warning].filter(Boolean).join(', ')} style={styles.metric}>
      <Text style={[typography.headline, { color: color ?? palette.text }]}>
        {count}
        {warning ? ' •' : ''}
      </Text>
      <Text style={[typography.caption1, { color: color ?? palette.textTertiaryStronger }]}>
        {noun + plural}
      </Text>
    </View>
  );
}

/**
 * Negative minutes, as before the start, show as zero. The rest is turned into seconds for
 * `formatDuration`: 40 minutes are passed as 2400.
 */
function Elapsed({ minutes }: { readonly minutes: number }) {
  const palette = usePalette();
  return (
    <View style={styles.elapsed}>
      <Icon name="time-outline" size={16} color={palette.textTertiaryStronger} />
      <Text style={[typography.callout, { color: palette.text }]}>
        {formatDuration(Math.max(0, minutes) * 60, 'minutes')}
      </Text>
    </View>
  );
}

/**
 * `box-none` lets touches pass through the frame itself while its children, such as the flag
 * marker, can still take them. `none` shuts out the card with everything in it.
 */
const styles = StyleSheet.create({
  frame: {
    paddingHorizontal: spacing.md,
    paddingTop: spacing.smd,
    paddingBottom: spacing.sm,
    pointerEvents: 'box-none',
  },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: borderRadius.smd,
    pointerEvents: 'none',
    ...cardShadow,
  },
  metric: { flex: 1, alignItems: 'center' },
  elapsed: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
});
