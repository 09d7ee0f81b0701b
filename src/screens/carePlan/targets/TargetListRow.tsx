// A target of the list: chosen by a press, or already in the care plan. Its default configuration unfolds below it.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { rightClickProps } from '../../../components/page/rightClickProps';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { collapseLineBreaks } from '../../../shared/text/displayText';
import { CheckCircle } from '../CheckCircle';
import { TargetDefaults } from './TargetDefaults';
import { type GoalTargetItem, isInCarePlan } from './targetListItems';

export interface TargetListRowProps {
  readonly row: GoalTargetItem;
  readonly isChosen: boolean;
  readonly isExpanded: boolean;
  /**
   * Takes the id, so the list can hand the same function to all rows; a closure made for each row
   * would be new at each render and undo the memo.
   */
  readonly onToggle: (rowId: string) => void;
  /**
   * Gets null to fold the row.
   */
  readonly onExpand: (rowId: string | null) => void;
}

/**
 * The memo compares props by identity: a tick renders just the row whose isChosen changed, as long
 * as row objects and callbacks stay the same. The defaults are mounted only while the row is
 * unfolded, so a long list does not read the configuration of each target up front.
 */
export const TargetListRow = memo(function TargetListRow(props: TargetListRowProps) {
  const { row, isChosen, isExpanded, onToggle, onExpand } = props;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  // A target in the care plan can't be chosen again. It is announced as a button instead of a
  // checkbox, drawn as checked and disabled, and a press on its name unfolds it instead of
  // toggling a choice.
  const inPlan = isInCarePlan(row);
  // The name as stored is what is announced and copied; line breaks are collapsed for the visible
  // text alone.
  const name = row.description;
  // As the parent keeps a single id, unfolding this row folds any other that was open.
  const expand = () => onExpand(isExpanded ? null : row.id);
  return (
    <>
      <View style={styles.row}>
        <Touchable
          accessibilityRole={inPlan ? 'button' : 'checkbox'}
          accessibilityState={inPlan ? undefined : { checked: isChosen }}
          accessibilityLabel={`${name}${inPlan ? ', already in care plan' : ''}`}
          accessibilityHint="Long press to copy the target name"
          onPress={inPlan ? expand : () => onToggle(row.id)}
          onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
          {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
          style={styles.target}
        >
          <CheckCircle checked={inPlan || isChosen} disabled={inPlan} theme={palette} />
          <Text style={[styles.name, { color: inPlan ? palette.textSecondary : palette.text }]}>
            {collapseLineBreaks(name)}
          </Text>
        </Touchable>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={`${isExpanded ? 'Collapse' : 'Expand'} target details`}
          accessibilityState={{ expanded: isExpanded }}
          onPress={expand}
          style={styles.expand}
        >
          <Icon name={isExpanded ? 'chevron-up' : 'chevron-down'} size={20} color={palette.primary} />
        </Touchable>
      </View>
      {isExpanded ? (
        <View style={[styles.details, { borderTopColor: palette.separator }]}>
          <TargetDefaults row={row} />
        </View>
      ) : null}
    </>
  );
});

/**
 * The zero minimum widths let a long name shrink and wrap. On the web a flex item otherwise keeps
 * the width of its content and could push the expand button out of the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 50 },
  target: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 50,
    paddingLeft: spacing.md,
  },
  name: { ...typography.body, flex: 1, minWidth: 0 },
  expand: { width: 44, height: 44, marginRight: spacing.xs, alignItems: 'center', justifyContent: 'center' },
  details: { marginLeft: spacing.md, borderTopWidth: StyleSheet.hairlineWidth },
});
