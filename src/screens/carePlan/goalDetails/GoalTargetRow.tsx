/*
 * Draws one target as a pressable card row with its status icon, description, form of measure and
 * unread mark. A press reports the target's id to the parent, while a long press or a right click
 * opens a menu to copy the description at that point. The row holds no state: everything shown
 * comes from its props, and the parent decides what opening means.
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
import { lightTheme, typography } from '../../../ground/theme/themeTokens';
import type { GoalTarget } from '../../../queries/carePlan/carePlanGoals';
import { goalStatusColor } from '../../../shared/targets/goalStatusBadge';
import { formOfMeasureLabel } from '../../../shared/targets/measureRules';
import { cardRowStyle } from '../cardRows';

export interface GoalTargetRowProps {
  /**
   * Its status is the one derived while loading, which picks both the icon and its colour.
   */
  readonly target: GoalTarget;
  /** Places in the card that the targets of a phase make. */
  readonly isFirst: boolean;
  /**
   * True together with `isFirst` when the phase has just one target.
   */
  readonly isLast: boolean;
  /**
   * Feeds both the badge and the spoken label, so the mark isn't only visual.
   */
  readonly hasUnreadComment: boolean;
  /**
   * Takes the id so that one function can serve all rows.
   */
  readonly onPress: (targetId: string) => void;
}

/**
 * `memo` compares props shallowly, so it helps only while `target` and `onPress` keep their
 * identity. A reload builds new target objects, and then the rows render again.
 */
export const GoalTargetRow = memo(function GoalTargetRow(props: GoalTargetRowProps) {
  const { target, hasUnreadComment, onPress } = props;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  const { Icon } = goalStatusDisplay(target.status);
  // The props of the right click are spread before `style`, so the card's style wins over one
  // among them. `cardRowStyle` gets all props because it needs the row's place in the card.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={withUnreadCommentLabel(`Target: ${target.description}`, hasUnreadComment)}
      onPress={() => onPress(target.id)}
      onLongPress={({ nativeEvent }) =>
        showCopyMenu(target.description, nativeEvent.pageX, nativeEvent.pageY)
      }
      {...rightClickProps((x, y) => showCopyMenu(target.description, x, y))}
      style={cardRowStyle(palette, props)}
    >
      <Icon size={16} color={goalStatusColor(target.status, lightTheme)} />
      <View style={styles.texts}>
        <Text style={[typography.body, { color: palette.textSecondary }]}>{target.description}</Text>
        {target.formOfMeasure ? (
          <Text style={[typography.caption1, { color: palette.textSecondary }]}>
            {formOfMeasureLabel(target.formOfMeasure)}
          </Text>
        ) : null}
        {hasUnreadComment ? <UnreadCommentBadge /> : null}
      </View>
      <ListChevron />
    </Touchable>
  );
});

/**
 * `minWidth: 0` lets long descriptions wrap instead of pushing the chevron out.
 */
const styles = StyleSheet.create({
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
