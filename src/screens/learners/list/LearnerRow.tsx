/*
 * Shows one learner as a pressable row: the name and, where another learner shares it, the birth
 * date that tells them apart. A press hands the learner to the list, while a long press or a right
 * click opens a menu to copy the name. The same name and namesake text also make up the label for
 * screen readers. The row keeps no state of its own and is memoized, as the list can be thousands
 * long.
 */
import { memo } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { rightClickProps } from '../../../components/page/rightClickProps';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentListItem } from '../../../stores/useStudentsStore';
import { learnerDisplayName, namesakeText } from '../learnerName';

export interface LearnerRowProps {
  readonly learner: StudentListItem;
  /**
   * Gets the learner as its argument, so that the list can share one function among its rows.
   */
  readonly onPress: (learner: StudentListItem) => void;
}

/**
 * `memo` skips a row whose `learner` and `onPress` are the same objects as before. A list that
 * passes a new function at each render would undo that.
 */
export const LearnerRow = memo(function LearnerRow({ learner, onPress }: LearnerRowProps) {
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  // Taken apart to set the last name in bold: "Ann" and "Lee" give "Ann " and a bold "Lee". The
  // display name stands in when both parts are missing.
  const { firstName, lastName } = learner;
  const name = learnerDisplayName(learner);
  const namesake = namesakeText(learner);
  return (
    <Touchable
      testID={`student-row-${learner.id}`}
      accessibilityRole="button"
      accessibilityLabel={namesake ? `${name}, ${namesake}` : name}
      onPress={() => onPress(learner)}
      onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
      {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
      style={[styles.row, { backgroundColor: palette.surface }]}
    >
      <Text style={[typography.body, { color: palette.text }]}>
        {firstName || lastName ? (
          <>
            {firstName ? `${firstName} ` : ''}
            <Text style={styles.lastName}>{lastName}</Text>
          </>
        ) : (
          name
        )}
      </Text>
      {namesake ? (
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{namesake}</Text>
      ) : null}
    </Touchable>
  );
});

const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  lastName: { fontWeight: '600' },
});
