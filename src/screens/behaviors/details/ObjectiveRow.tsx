/*
 * Draws one objective of a behaviour as a row with its status icon, its name and, if asked, an
 * unread mark. A press reports the objective's id to the parent, while a long press or a right
 * click opens a copy menu for the name at the pointer. The row decides nothing about unread
 * comments or navigation; both come in through its props.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { UnreadCommentBadge, withUnreadCommentLabel } from '../../../components/headers/unreadComments';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { ListChevron } from '../../../components/lists/ListChevron';
import { rightClickProps } from '../../../components/page/rightClickProps';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { BehaviorObjectiveRow } from '../../../queries/carePlan/objectives';

interface ObjectiveRowProps {
  readonly objective: BehaviorObjectiveRow;
  readonly hasUnreadComment: boolean;
  /**
   * Gets the id, so the parent can pass the same function to all rows.
   */
  readonly onPress: (objectiveId: string) => void;
}

/**
 * Memoized with the default shallow comparison: a row is drawn again for its parent's sake only if
 * the objective object, the flag or the handler is a different one.
 */
export const ObjectiveRow = memo(function ObjectiveRow(props: ObjectiveRowProps) {
  const { objective, hasUnreadComment, onPress } = props;
  const { id, name, displayStatus } = objective;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  const { Icon, color } = goalStatusDisplay(displayStatus);
  // The name is cut after two lines on screen, but the copy menu and the accessibility label get
  // it whole.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={withUnreadCommentLabel(`Objective: ${name}`, hasUnreadComment)}
      onPress={() => onPress(id)}
      onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
      {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
      style={styles.row}
    >
      <Icon size={16} color={color} />
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[typography.body, { color: palette.textSecondary }]}>
          {name}
        </Text>
        {hasUnreadComment ? <UnreadCommentBadge /> : null}
      </View>
      <ListChevron />
    </Touchable>
  );
});

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 50,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
