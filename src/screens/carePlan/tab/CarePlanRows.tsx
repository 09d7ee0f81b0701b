// The rows of the care plan list: groups that fold, goals and behaviours, and their targets. A goal and its targets make
// one card.
import { memo } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { UnreadCommentBadge, withUnreadCommentLabel } from '../../../components/headers/unreadComments';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { Icon } from '../../../components/icons/Icon';
import { ListChevron } from '../../../components/lists/ListChevron';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type {
  CarePlanGoalRow,
  CarePlanGroupRow,
  CarePlanTargetRow,
} from '../../../queries/carePlan/carePlanTree';
import { cardCorners } from '../cardRows';
import { isBehaviorRow } from '../carePlanRowIds';

/**
 * Handlers take the row or its id as an argument, so the list can give the same function to all
 * rows. A closure made for each row would defeat `memo` below.
 */
interface RowProps<Row> {
  readonly row: Row;
  readonly onPress: (row: Row) => void;
  readonly onRowLayout: (rowId: string, event: LayoutChangeEvent) => void;
}

export interface GroupRowProps extends RowProps<CarePlanGroupRow> {
  readonly isCollapsed: boolean;
}

/**
 * Rendered again only if the row object, the folded flag or a handler changes, so folding one
 * group leaves the headings of the others alone.
 */
export const GroupRow = memo(function GroupRow(props: GroupRowProps) {
  const { row, isCollapsed, onPress, onRowLayout } = props;
  const palette = usePalette();
  // The space above the name is padding and not margin, because the height reported by `onLayout`
  // does not include margins and the row offsets would come out too small.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${row.label} section, ${isCollapsed ? 'collapsed' : 'expanded'}`}
      accessibilityState={{ expanded: !isCollapsed }}
      onPress={() => onPress(row)}
      onLayout={(event) => onRowLayout(row.id, event)}
      style={styles.group}
    >
      <Text style={[styles.groupName, { color: palette.text }]}>{row.label}</Text>
      <Icon
        name={isCollapsed ? 'chevron-forward' : 'chevron-down'}
        size={20}
        color={palette.primaryTextStrong}
      />
    </Touchable>
  );
});

/**
 * Tells whether target rows follow in the list, and with that where the card ends. The number in
 * the badge comes from `childCount` instead.
 */
export interface GoalRowProps extends RowProps<CarePlanGoalRow> {
  readonly hasTargets: boolean;
}

/**
 * Draws the top of a card. Without targets it also gets the bottom corners and the space below;
 * with two targets, the first adds a separator and the second closes the card.
 */
export const GoalRow = memo(function GoalRow({ row, hasTargets, onPress, onRowLayout }: GoalRowProps) {
  const palette = usePalette();
  // The outer view is measured, so the space below a lone goal counts towards its height. A row
  // without a goal id can not be pressed, as there would be nothing to open, and a count of zero
  // shows no badge.
  return (
    <View
      onLayout={(event) => onRowLayout(row.id, event)}
      style={[styles.cardPart, !hasTargets && styles.goalAlone]}
    >
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={`${isBehaviorRow(row) ? 'Behavior' : 'Goal'}: ${row.label}`}
        disabled={!row.goalId}
        onPress={() => onPress(row)}
        style={[
          styles.row,
          cardCorners.top,
          !hasTargets && cardCorners.bottom,
          { backgroundColor: palette.surface },
        ]}
      >
        <View style={styles.texts}>
          <Text numberOfLines={2} style={[styles.goalName, { color: palette.text }]}>
            {row.label}
          </Text>
          {row.subtitle ? (
            <Text numberOfLines={1} style={[typography.caption2, { color: palette.textSecondary }]}>
              {row.subtitle}
            </Text>
          ) : null}
        </View>
        {row.childCount > 0 ? (
          <View style={[styles.count, { backgroundColor: palette.controlFill }]}>
            <Text style={[styles.countText, { color: palette.textSecondary }]}>{row.childCount}</Text>
          </View>
        ) : null}
        <ListChevron />
      </Touchable>
    </View>
  );
});

/**
 * `isLast` means the last target of its card, not the last row of the list.
 */
export interface TargetRowProps extends RowProps<CarePlanTargetRow> {
  readonly isLast: boolean;
  readonly hasUnreadComment: boolean;
}

/**
 * Continues the card begun by the goal row above, so it never rounds its top corners.
 */
export const TargetRow = memo(function TargetRow(props: TargetRowProps) {
  const { row, isLast, hasUnreadComment, onPress, onRowLayout } = props;
  const palette = usePalette();
  // Renamed because `Icon` is already imported here; the capital letter is needed for JSX to treat
  // it as a component.
  const { Icon: StatusIcon, color } = goalStatusDisplay(row.status);
  // The unread comment is worked into the label too, so it does not depend on seeing the badge.
  // The separator is left out under the last target, where the card ends.
  return (
    <View
      onLayout={(event) => onRowLayout(row.id, event)}
      style={[styles.cardPart, isLast && styles.spaceBelow]}
    >
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={withUnreadCommentLabel(`Target: ${row.label}`, hasUnreadComment)}
        onPress={() => onPress(row)}
        style={[styles.row, isLast && cardCorners.bottom, { backgroundColor: palette.surface }]}
      >
        <StatusIcon size={18} color={color} />
        <View style={styles.texts}>
          <Text style={[typography.body, { color: palette.textSecondary }]}>{row.label}</Text>
          {hasUnreadComment ? <UnreadCommentBadge /> : null}
        </View>
        <ListChevron />
      </Touchable>
      {isLast ? null : <View style={[styles.separator, { backgroundColor: palette.separator }]} />}
    </View>
  );
});

/**
 * The gaps between cards are bottom padding, which keeps them inside the measured row heights. The
 * separator is positioned absolutely and adds no height. The count badge is a circle of 24 for a
 * short number and widens to a pill for a longer one.
 */
const styles = StyleSheet.create({
  group: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 44,
    marginHorizontal: spacing.md,
    paddingTop: spacing.sm,
  },
  groupName: { ...typography.title3, flex: 1, minWidth: 0 },
  cardPart: { paddingHorizontal: spacing.md },
  goalAlone: { paddingBottom: spacing.md },
  spaceBelow: { paddingBottom: spacing.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 50,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  goalName: { ...typography.headline },
  count: { minWidth: 24, height: 24, borderRadius: 12, paddingHorizontal: 6, justifyContent: 'center' },
  countText: { ...typography.caption1, fontWeight: '600', textAlign: 'center' },
  separator: {
    position: 'absolute',
    bottom: 0,
    left: 62,
    right: spacing.md,
    height: StyleSheet.hairlineWidth,
  },
});
