// The head of a trial: its number and how it went. Pressing it shows or hides the steps.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { scoreTone, scoreToneColor } from '../score/scoreTone';
import type { TaskAnalysisTrialCardProps } from './trialRows';
import { summarizeTrial, type TrialSummary } from './trialSummary';

/**
 * The whole row is one button. The component holds no open or closed state: a press only hands
 * trial.id to onToggle, and the row changes once the owner passes a new isExpanded. Without
 * onToggle a press does nothing.
 */
export function TrialHeader({ trial, isExpanded, masteryScore, onToggle }: TaskAnalysisTrialCardProps) {
  const palette = usePalette();
  const summary = summarizeTrial(trial);
  // An incomplete trial loses its number in the title. The state is spoken after the title, so
  // trial 3 with some answers is announced as "Trial 3, in-progress".
  const title = summary.state === 'incomplete' ? 'Incomplete Trial' : `Trial ${trial.trialNumber}`;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${title}, ${summary.state}`}
      accessibilityState={{ expanded: isExpanded }}
      onPress={() => onToggle?.(trial.id)}
      style={styles.header}
    >
      <Text style={[styles.title, { color: palette.text }]}>{title}</Text>
      <Standing summary={summary} masteryScore={masteryScore} />
      <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={18} color={palette.textTertiary} />
    </Touchable>
  );
}

interface StandingProps extends Pick<TaskAnalysisTrialCardProps, 'masteryScore'> {
  readonly summary: TrialSummary;
}

/**
 * Shows one of three things: nothing, a count such as 2/5 while steps are still open, or the score
 * once each step has its answer.
 */
function Standing({ summary, masteryScore }: StandingProps) {
  const palette = usePalette();
  const { state, isComplete, answered, total, score } = summary;
  // A trial without steps also stops here, since it has no answers; otherwise it would read 0/0.
  if (state === 'incomplete' || answered === 0) return null;
  const label = [typography.footnote, { color: palette.textSecondary }];
  if (!isComplete) return <Text style={label}>{`${answered}/${total}`}</Text>;
  // A complete trial can still have a null score, when none of its steps counts. The tone is asked
  // for with that null, and the text falls back to N/A.
  const color = scoreToneColor(scoreTone(score, masteryScore), palette);
  return (
    <View style={styles.score}>
      <Text style={label}>Score</Text>
      <Text style={[styles.percent, { color }]}>{score === null ? 'N/A' : `${score}%`}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  title: { ...typography.headline, flex: 1 },
  score: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  percent: { ...typography.headline, fontWeight: '700' },
});
