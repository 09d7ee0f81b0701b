/*
 * Draws one untaught step as a dimmed StepRow with a fixed note at its end, and wraps both in one
 * accessible group so that a screen reader gets a single label instead of separate texts.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { typography } from '../../../ground/theme/themeTokens';
import type { TaskAnalysisStep } from '../../../services/observations/TargetListItem';
import { StepRow } from './StepRow';

export interface DoneWithHelpStepRowProps {
  readonly step: TaskAnalysisStep;
  readonly isLast: boolean;
}

/** A step that isn't taught yet: somebody helps the learner through it, and it doesn't count. */
export function DoneWithHelpStepRow({ step, isLast }: DoneWithHelpStepRowProps) {
  const palette = usePalette();
  const { stepNumber, description } = step;
  return (
    <View
      accessible
      role="group"
      accessibilityLabel={`Step ${stepNumber}, ${description}, done with help, not scored`}
    >
      <StepRow text={`${stepNumber}. ${description}`} isDone isLast={isLast}>
        <Text style={[styles.note, { color: palette.textTertiaryStrong }]}>Done with help · not scored</Text>
      </StepRow>
    </View>
  );
}

/**
 * The note keeps its full width; a long description gives way, since the text in StepRow has flex
 * 1.
 */
const styles = StyleSheet.create({ note: { ...typography.caption1, flexShrink: 0 } });
