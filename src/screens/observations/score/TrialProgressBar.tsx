// How far the trials of a target have come towards those expected, with a mark at the minimum.
import { StyleSheet, Text, View } from 'react-native';
import { LinearGradient } from '../../../components/display/LinearGradient';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface TrialProgressBarProps {
  readonly current: number;
  /**
   * Zero means that no number is expected: the label then shows no goal, and the bar never counts
   * as complete.
   */
  readonly expected: number;
  /**
   * Null, missing and zero all leave out the mark.
   */
  readonly minimum?: number | null;
  readonly isMinimumTrialsMet: boolean;
  /**
   * Without it the label stays, even when the trials are complete and the score was asked for.
   */
  readonly correctTrials?: number;
  /** Once the trials are complete, their score takes the place of the label. */
  readonly showScoreWhenComplete?: boolean;
}

/**
 * Stands for the full width when neither an expected number nor a minimum is given: 3 trials then
 * fill 30%.
 */
const DEFAULT_WHOLE = 10;
const TRACK_HEIGHT = 4;
/**
 * Part of PROGRESS_BAR_HEIGHT, which also adds the two gaps between label, track and marks. A
 * change to the layout of the bar has to be carried over there.
 */
const MARKERS_HEIGHT = 10;
/** With a mark at the minimum. */
export const PROGRESS_BAR_HEIGHT =
  typography.callout.lineHeight + TRACK_HEIGHT + MARKERS_HEIGHT + 2 * spacing.xs;
const LEFT = { x: 0, y: 0.5 };
const RIGHT = { x: 1, y: 0.5 };

export function TrialProgressBar(props: TrialProgressBarProps) {
  const { current, expected, minimum, correctTrials, showScoreWhenComplete = false } = props;
  const palette = usePalette();
  // Zero must fall through as well as null, hence no "??". With 0 expected and a minimum of 5 the
  // whole is 5, and the mark stands at the far right.
  const whole = expected || minimum || DEFAULT_WHOLE;
  // Without the first check, 0 trials of 0 expected would count as complete.
  const isComplete = expected > 0 && current >= expected;
  return (
    <View style={styles.bar}>
      {isComplete && showScoreWhenComplete && correctTrials !== undefined ? (
        <CompleteHeader {...props} correctTrials={correctTrials} />
      ) : (
        <TrialLabel {...props} />
      )}
      <View style={[styles.track, { backgroundColor: palette.controlFill }]}>
        {current > 0 ? (
          <LinearGradient
            colors={[palette.brandGradientStart, palette.brandGradientEnd]}
            start={LEFT}
            end={RIGHT}
            style={[styles.filled, { width: share(current, whole) }]}
          />
        ) : null}
      </View>
      {minimum ? (
        <View style={styles.markers}>
          <Icon
            name="triangle"
            size={8}
            color={palette.textSecondary}
            style={[styles.marker, { left: share(minimum, whole) }]}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * Capped, so that 12 trials of 10 fill the track and a minimum above the expected number stays at
 * its end. The fallbacks for whole keep the divisor from being zero.
 */
const share = (part: number, whole: number): `${number}%` => `${Math.min(100, (part / whole) * 100)}%`;

/**
 * Reads "Trial 3 / 10", or "Trial 3" when no number is expected. An asterisk follows until the
 * minimum is met.
 */
function TrialLabel({ current, expected, isMinimumTrialsMet }: TrialProgressBarProps) {
  const palette = usePalette();
  return (
    <Text style={[typography.callout, { color: palette.textSecondary }]}>
      {`Trial ${current}${expected > 0 ? ` / ${expected}` : ''}`}
      {isMinimumTrialsMet ? null : <Text style={{ color: palette.statusIncomplete }}>*</Text>}
    </Text>
  );
}

/**
 * Trials can be complete while the minimum is not met; the score then shows with a warning instead
 * of a checkmark.
 */
function CompleteHeader(props: TrialProgressBarProps & { readonly correctTrials: number }) {
  const { current, correctTrials, isMinimumTrialsMet } = props;
  const palette = usePalette();
  const color = isMinimumTrialsMet ? palette.statusReadyToSubmit : palette.statusIncomplete;
  // Taken of the trials done, not of those expected, and rounded down: 199 correct of 200 reads
  // 99%, not 100%.
  const score = current > 0 ? Math.floor((correctTrials / current) * 100) : 0;
  return (
    <View style={styles.complete}>
      <Icon name={isMinimumTrialsMet ? 'checkmark-circle' : 'warning'} size={36} color={color} />
      <Text style={[styles.score, { color }]}>{`${score}%`}</Text>
    </View>
  );
}

/**
 * The marker's left margin of -4 is half the width of its icon, which puts the middle of the
 * triangle on the minimum.
 */
const styles = StyleSheet.create({
  bar: { gap: spacing.xs },
  track: { height: TRACK_HEIGHT, borderRadius: 2, overflow: 'hidden' },
  filled: { height: TRACK_HEIGHT, borderRadius: 2 },
  markers: { height: MARKERS_HEIGHT },
  marker: { position: 'absolute', marginLeft: -4 },
  complete: { alignItems: 'center' },
  score: { ...typography.title2, fontWeight: '700' },
});
