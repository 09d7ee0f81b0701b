// The buttons that answer a step: Yes and No, or the prompt levels, and "doesn't apply" beside them.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { useNarrowColumnStyle } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CollectionPromptLevel } from '../../../services/observations/TargetListItem';
import { AnswerBar } from './AnswerBar';
import { PromptLevelButton } from './PromptLevelButton';
import { orderTaPromptLevels } from './stepAnswers';

/**
 * The answer callbacks carry no step: the caller binds them to the step whose number is given
 * here, which serves only the accessibility labels.
 */
export interface StepAnswerControlsProps {
  readonly stepNumber: number;
  /** Answers with a prompt level instead of Yes or No. */
  readonly promptLevels?: readonly CollectionPromptLevel[];
  /** There is room for the levels side by side. */
  readonly isWide: boolean;
  readonly onYes: () => void;
  readonly onNo: () => void;
  readonly onNa: () => void;
  readonly onPrompt?: (level: CollectionPromptLevel) => void;
}

/**
 * Picks one of three layouts: Yes and No in a bar, the levels side by side in a bar, or the levels
 * as a column of buttons. N/A is there in each of them.
 */
export function StepAnswerControls(props: StepAnswerControlsProps) {
  const { stepNumber, promptLevels, isWide, onNa, onPrompt } = props;
  const narrowColumn = useNarrowColumnStyle();
  // Shared by the Yes/No row and the column. The wide row makes its own, without the accessibility
  // hint.
  const na = <NaButton stepNumber={stepNumber} onPress={onNa} isHinted />;
  // Levels without onPrompt couldn't be recorded, so both must be given before they replace Yes
  // and No.
  if (!promptLevels || !onPrompt) {
    return (
      <View style={[styles.row, narrowColumn]}>
        <YesNoBar {...props} />
        {na}
      </View>
    );
  }
  // Ordered once for both layouts, so a level keeps its place among the others when the width
  // changes.
  const levels = orderTaPromptLevels(promptLevels);
  // The bar has room for the names only. The descriptions of the levels are shown in the column
  // alone.
  if (isWide) {
    return (
      <View style={styles.row}>
        <AnswerBar
          segments={levels.map((level) => ({
            key: level.id,
            label: level.name,
            accessibilityLabel: `Step ${stepNumber} ${level.name}`,
            // Hands over the whole level and not just its id: the handler in the section also
            // reads isIndependent to tell whether the answer counts as a Yes.
            onPress: () => onPrompt(level),
            backgroundColor: level.backgroundColor,
            color: level.foregroundColor,
          }))}
        />
        <NaButton stepNumber={stepNumber} onPress={onNa} />
      </View>
    );
  }
  return (
    <View style={[styles.column, narrowColumn]}>
      {levels.map((level) => (
        <PromptLevelButton
          key={level.id}
          level={level}
          accessibilityLabel={`Step ${stepNumber} ${level.name}`}
          onPress={() => onPrompt(level)}
        />
      ))}
      {na}
    </View>
  );
}

/**
 * Both segments share one look, so the labels alone tell them apart. The line between them is
 * drawn by AnswerBar.
 */
function YesNoBar({ stepNumber, onYes, onNo }: StepAnswerControlsProps) {
  const backgroundColor = usePalette().statusInProgress;
  const look = { backgroundColor, color: '#FFFFFF' };
  return (
    <AnswerBar
      segments={[
        { key: 'yes', label: 'Yes', accessibilityLabel: `Step ${stepNumber} Yes`, onPress: onYes, ...look },
        { key: 'no', label: 'No', accessibilityLabel: `Step ${stepNumber} No`, onPress: onNo, ...look },
      ]}
    />
  );
}

interface NaButtonProps {
  readonly stepNumber: number;
  readonly onPress: () => void;
  readonly isHinted?: boolean;
}

/**
 * "Doesn't apply" is always visible. isHinted only decides whether a screen reader gets it as a
 * hint too, since the accessibility label says no more than N/A.
 */
function NaButton({ stepNumber, onPress, isHinted = false }: NaButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`Step ${stepNumber} N/A`}
      accessibilityHint={isHinted ? "Doesn't apply" : undefined}
      onPress={onPress}
      style={[styles.na, { backgroundColor: palette.controlFill }]}
    >
      <Text style={[styles.naLabel, { color: palette.text }]}>N/A</Text>
      <Text style={[typography.caption2, { color: palette.textSecondary }]}>Doesn't apply</Text>
    </Touchable>
  );
}

/**
 * Stretching makes N/A as tall as the bar beside it. The bar has flex 1 and takes the width that
 * N/A leaves.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'stretch', gap: spacing.sm },
  column: { gap: spacing.sm },
  na: {
    minHeight: 48,
    minWidth: 88,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.sm,
    borderRadius: 12,
  },
  naLabel: { ...typography.headline, fontWeight: '700' },
});
