// The score of the session under a ring that tells how it stands.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import { EDGE_CIRCLE_SIZE, EdgeCircle, StatusRing } from './EdgeCircle';
import { type ScoreTone, scoreToneColor } from './scoreTone';

export interface FloatingScoreBadgeProps {
  /** Null when nothing was scored. */
  readonly scorePercent: number | null;
  /**
   * The counts appear only when both this and totalSteps are given; zero is a value and still
   * shows.
   */
  readonly correctSteps?: number;
  readonly totalSteps?: number;
  /**
   * Missing or zero leaves out the N/A line.
   */
  readonly naSteps?: number;
  readonly stepNoun?: string;
  /**
   * Replaces the whole label, which is otherwise "Total" followed by stepNoun.
   */
  readonly totalLabel?: string;
  readonly helpText?: string;
  /**
   * Counts as met when left out. When false, the warning colour and icon take over and scoreTone
   * has no effect.
   */
  readonly isMinTrialsMet?: boolean;
  readonly scoreTone?: ScoreTone;
}

/**
 * Low and neutral share an icon, so only the colour tells them apart.
 */
const RING_ICONS = { good: 'checkmark-sharp', low: 'remove', neutral: 'remove' } as const;

/**
 * One colour serves both the ring and the score, so the two can't disagree. A null score reads N/A
 * but still takes the colour of the tone passed in, which is "good" by default.
 */
export function FloatingScoreBadge(props: FloatingScoreBadgeProps) {
  const {
    scorePercent,
    correctSteps,
    totalSteps,
    helpText,
    isMinTrialsMet = true,
    scoreTone = 'good',
  } = props;
  const palette = usePalette();
  // Decides on both side columns together. The left one is rendered even when it has no warning to
  // show, because it balances the counts on the right and keeps the score in the middle.
  const hasCounts = correctSteps !== undefined && totalSteps !== undefined;
  const color = isMinTrialsMet ? scoreToneColor(scoreTone, palette) : palette.warningTextOnTint;
  return (
    <View style={[styles.badge, { backgroundColor: palette.surface }]}>
      <EdgeCircle>
        <StatusRing color={color} icon={isMinTrialsMet ? RING_ICONS[scoreTone] : 'warning'} />
      </EdgeCircle>
      <View style={styles.row}>
        {hasCounts ? (
          <View style={styles.side}>
            {isMinTrialsMet ? null : (
              <Text style={[typography.caption1, { color: palette.warningTextOnTint }]}>
                {'Minimum trials\nare not met'}
              </Text>
            )}
          </View>
        ) : null}
        <Text style={[styles.score, { color }]}>{scorePercent === null ? 'N/A' : `${scorePercent}%`}</Text>
        {hasCounts ? <Counts {...props} palette={palette} /> : null}
      </View>
      {helpText ? (
        <Text testID="score-help" style={[styles.help, { color: palette.textSecondary }]}>
          {helpText}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * With stepNoun "Trials" the lines read "Correct Trials" and "Total Trials". The labels also serve
 * as React keys, so a totalLabel must differ from the other labels.
 */
function Counts(props: FloatingScoreBadgeProps & { readonly palette: ThemePalette }) {
  const { stepNoun = 'Steps', totalLabel = `Total ${stepNoun}`, naSteps = 0, palette } = props;
  const lines = [
    [`Correct ${stepNoun}`, props.correctSteps],
    [totalLabel, props.totalSteps],
    ...(naSteps > 0 ? [[`N/A ${stepNoun}`, naSteps]] : []),
  ];
  return (
    <View style={styles.side}>
      {lines.map(([label, count]) => (
        <Text key={label} style={[styles.count, { color: palette.textSecondary }]}>
          {`${label} `}
          <Text style={styles.number}>{count}</Text>
        </Text>
      ))}
    </View>
  );
}

/**
 * The top margin leaves room for the upper half of the circle, and the top padding keeps the row
 * clear of the lower half. The zero flexBasis makes the two sides equally wide whatever their
 * text.
 */
const styles = StyleSheet.create({
  badge: {
    marginTop: EDGE_CIRCLE_SIZE / 2,
    paddingTop: EDGE_CIRCLE_SIZE / 2 + spacing.xs,
    paddingBottom: spacing.smd,
    paddingHorizontal: spacing.md,
    borderRadius: 14,
  },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
  side: { flex: 1, flexBasis: 0 },
  score: { ...typography.title1, fontWeight: '700' },
  count: { ...typography.caption1, textAlign: 'right' },
  number: { fontWeight: '700' },
  help: { ...typography.caption1, textAlign: 'center', marginTop: spacing.xs },
});
