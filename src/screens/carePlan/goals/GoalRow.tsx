/*
 * Draws one goal as a list row: a press hands the whole goal to onPress, a long press offers its
 * name for copying. The row keeps no state of its own, so the two flags from the parent alone
 * decide what is marked as new.
 */
import { memo } from 'react';
import { Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { ThemedListRow } from '../../../components/lists/GroupedList';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { typography } from '../../../ground/theme/themeTokens';
import type { UserGoal } from '../../../queries/carePlan/goalBank';

export interface GoalRowProps {
  readonly goal: UserGoal;
  /**
   * Changes only the spoken label. The tint and the word "Added" hang on isHighlighted, so a row
   * can still be announced as just added after its tint has gone.
   */
  readonly isJustAdded: boolean;
  readonly isHighlighted: boolean;
  readonly onPress: (goal: UserGoal) => void;
}

export const GoalRow = memo(function GoalRow(props: GoalRowProps) {
  const { goal, isJustAdded, isHighlighted, onPress } = props;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  return (
    <ThemedListRow
      label={goal.name}
      onPress={() => onPress(goal)}
      onLongPress={(event) => showCopyMenu(goal.name, event?.nativeEvent.pageX, event?.nativeEvent.pageY)}
      accessibilityLabel={`Goal: ${goal.name}${isJustAdded ? ', just added' : ''}`}
      accessibilityHint="Long press to copy the goal name"
      style={isHighlighted && { backgroundColor: palette.surfaceHighlight }}
      trailing={
        isHighlighted ? (
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Added</Text>
        ) : undefined
      }
    />
  );
});
