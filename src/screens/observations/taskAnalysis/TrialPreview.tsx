// The first trial as it will be, shown while there is none: nothing in it can be used.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { DoneWithHelpStepRow } from './DoneWithHelpStepRow';
import { StepRow } from './StepRow';

/**
 * Works from the target alone, because there is no trial to read yet. No handler is passed to the
 * rows, so nothing can be recorded from here.
 */
export function TrialPreview({ target }: { readonly target: TargetListItem }) {
  const palette = usePalette();
  // Without taAllSteps the taught steps are the whole list, and without either only the title is
  // drawn. These defaults replace undefined, not null.
  const { taskAnalysisSteps: taught = [], taAllSteps: steps = taught } = target;
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      <Text style={[styles.title, { color: palette.text }]}>Trial 1</Text>
      {steps.map((step, index) => {
        const isLast = index === steps.length - 1;
        // A listed step that is not among the taught ones is drawn as done with help. With steps
        // a, b, c and b, c taught, a gets that row, b the highlight and the answers, and c a plain
        // row.
        if (!taught.some(({ id }) => id === step.id)) {
          return <DoneWithHelpStepRow key={step.id} step={step} isLast={isLast} />;
        }
        // The first taught step, which need not be the first one listed.
        const isFirst = step.id === taught[0]?.id;
        return (
          <StepRow
            key={step.id}
            text={`${step.stepNumber}. ${step.description}`}
            isHighlighted={isFirst}
            isLast={isLast}
            below={isFirst ? <FirstStep sd={target.sdInstructions} /> : null}
          />
        );
      })}
    </View>
  );
}

/**
 * The answers are plain views without press handlers, dimmed by their style and hidden from screen
 * readers. An empty or missing SD leaves out its line.
 */
function FirstStep({ sd }: { readonly sd?: string | null }) {
  const palette = usePalette();
  return (
    <>
      {sd ? <Text style={[typography.footnote, { color: palette.textSecondary }]}>{`SD: ${sd}`}</Text> : null}
      <View aria-hidden style={styles.answers}>
        {['Yes', 'No', 'N/A'].map((label) => (
          <View key={label} style={[styles.answer, { backgroundColor: palette.statusInProgress }]}>
            <Text style={styles.answerLabel}>{label}</Text>
          </View>
        ))}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  card: { borderRadius: 14, overflow: 'hidden' },
  title: { ...typography.headline, padding: spacing.md },
  answers: { flexDirection: 'row', gap: 1, borderRadius: 12, overflow: 'hidden', opacity: 0.4 },
  answer: { flex: 1, minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  answerLabel: { ...typography.headline, color: '#FFFFFF' },
});
