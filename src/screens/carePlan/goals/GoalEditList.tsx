// The goals in edit mode: each name can be changed or deleted. New goals are added at once.
import { StyleSheet } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { maxLengthFor, useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { NameEditRow } from '../NameEditRow';
import { ADD_GOAL_ROW } from './GoalChoice';
import type { GoalAdding } from './useGoalAdding';
import type { GoalEdits } from './useGoalEdits';

interface GoalEditListProps {
  /**
   * Holds the drafts: rows report changes here and store nothing themselves.
   */
  readonly edits: GoalEdits;
  /**
   * Just the row part of the adding state, as this mode shows neither captions nor highlights.
   */
  readonly addRow: GoalAdding['row'];
}

/**
 * Lists the goals in the order of `editedGoals`, with the add row last rather than first. Rows are
 * keyed by concept id, because a key made from the name would change with typing, remount the row
 * and lose the focus.
 */
export function GoalEditList({ edits, addRow }: GoalEditListProps) {
  const palette = usePalette();
  const limit = useCharacterLimit('goal');
  return (
    <GroupedList separatorInset={0} style={styles.fullWidth}>
      {edits.editedGoals.map((goal) => (
        <NameEditRow
          key={goal.conceptId}
          label={goal.name}
          theme={palette}
          maxLength={maxLengthFor(limit, goal.name)}
          onLabelChange={(name) => edits.rename(goal, name)}
          onDelete={() => edits.remove(goal)}
        />
      ))}
      <InlineAddRow {...ADD_GOAL_ROW} {...addRow} maxLength={limit} />
    </GroupedList>
  );
}

/**
 * Removes the card's side margins and rounded corners, so the rows run from edge to edge.
 */
const styles = StyleSheet.create({
  fullWidth: { marginHorizontal: 0, borderRadius: 0 },
});
