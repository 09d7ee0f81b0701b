// One learner of the pane, with shortcuts to the tabs of the selected one.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { Avatar } from '../../components/display/Avatar';
import { useHover } from '../../components/hooks/useHover';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { rightClickProps } from '../../components/page/rightClickProps';
import { useCopyMenu } from '../../components/toasts/CopyMenuProvider';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { LEARNER_PANE_TABS, type LearnerDetailsTab } from '../../routes/LearnerDetailsTab';
import type { StudentListItem } from '../../stores/useStudentsStore';
import { learnerDisplayName, learnerInitials, namesakeText } from './learnerName';

/**
 * Draws one learner as a pressable row with avatar, name and an optional second line, followed by
 * a strip of tab buttons when the learner is selected. A press hands the learner's id and episode
 * of care to onSelect; a long press or right click opens the copy menu for the displayed name. The
 * strip is a sibling of the pressable part, not its child, so a press on a tab goes to onSelectTab
 * without selecting the learner as well.
 */
export interface LearnerPaneRowProps {
  readonly learner: StudentListItem;
  readonly isSelected: boolean;
  readonly isDisabled: boolean;
  readonly onSelect: (learnerId: string, episodeOfCareId: string | null) => void;
  readonly selectedTab?: LearnerDetailsTab;
  /**
   * Without it even the selected row has no tab buttons.
   */
  readonly onSelectTab?: (tab: LearnerDetailsTab) => void;
}

/**
 * The memo compares props shallowly, so a row is drawn again for a new learner object or a new
 * callback, even if their content is the same. Hover and palette come from hooks and get past the
 * memo.
 */
export const LearnerPaneRow = memo(function LearnerPaneRow(props: LearnerPaneRowProps) {
  const { learner, isSelected, isDisabled, onSelect, onSelectTab } = props;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  const { isHovered, hoverProps } = useHover();
  const name = learnerDisplayName(learner);
  // When there is such a text, it is both the second line and the end of the accessible label,
  // after a comma. Otherwise the label is the name alone.
  const namesake = namesakeText(learner);
  // Selection wins over hover, and a disabled row doesn't answer to hover. In the remaining case
  // the value is false, which a style array ignores.
  const highlight = isSelected
    ? { backgroundColor: palette.surfaceHighlight }
    : isHovered && !isDisabled && { backgroundColor: palette.separatorLight };
  return (
    <View {...hoverProps} style={[styles.row, highlight]}>
      <Touchable
        testID={`learner-pane-row-${learner.id}`}
        accessibilityRole="button"
        accessibilityLabel={namesake ? `${name}, ${namesake}` : name}
        accessibilityState={{ selected: isSelected, disabled: isDisabled }}
        disabled={isDisabled}
        onPress={() => onSelect(learner.id, learner.episodeOfCareId ?? null)}
        onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
        {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
        style={styles.learner}
      >
        <Avatar initials={learnerInitials(learner)} name={name} size={26} color={palette.text} />
        <View style={styles.texts}>
          <Text style={[styles.name, isSelected && styles.selectedName, { color: palette.text }]}>
            {name}
          </Text>
          {namesake ? (
            <Text style={[typography.caption1, { color: palette.textSecondary }]}>{namesake}</Text>
          ) : null}
        </View>
      </Touchable>
      {isSelected && onSelectTab ? (
        <TabShortcuts {...{ name, isDisabled, onSelectTab }} selectedTab={props.selectedTab} />
      ) : null}
    </View>
  );
});

interface TabShortcutsProps {
  readonly name: string;
  readonly isDisabled: boolean;
  readonly selectedTab?: LearnerDetailsTab;
  /**
   * Required here, though optional on the row: the row draws the strip only after checking that
   * the callback is there.
   */
  readonly onSelectTab: (tab: LearnerDetailsTab) => void;
}

/**
 * Draws one round button for each entry of LEARNER_PANE_TABS, in that order. The buttons show only
 * an icon, so the label carries both the tab and the learner's name, ending for instance in "tab
 * for Mia Stone".
 */
function TabShortcuts({ name, isDisabled, selectedTab, onSelectTab }: TabShortcutsProps) {
  const palette = usePalette();
  return (
    <View role="tablist" style={styles.tabs}>
      {LEARNER_PANE_TABS.map(({ key, icon, label }) => {
        // Without a selectedTab this is false for each key, and the strip shows no tab as the
        // present one. The selected icon takes the surface colour to stand out from its primary
        // fill.
        const isSelected = key === selectedTab;
        return (
          <Touchable
            key={key}
            testID={`learner-pane-tab-${key}`}
            accessibilityRole="tab"
            accessibilityLabel={`${label} tab for ${name}`}
            accessibilityState={{ selected: isSelected, disabled: isDisabled }}
            disabled={isDisabled}
            onPress={() => onSelectTab(key)}
            style={[styles.tab, isSelected && { backgroundColor: palette.primary }]}
          >
            <Icon name={icon} size={14} color={isSelected ? palette.surface : palette.textSecondary} />
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * In a browser a flex item doesn't shrink below its content by default; minWidth: 0 lifts that, so
 * a long name wraps instead of pushing the tab buttons out of the row. A tab of 26 by 26 with
 * radius 13 is a circle.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 40,
    marginHorizontal: spacing.sm,
    paddingRight: spacing.xs,
    borderRadius: 8,
  },
  learner: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingVertical: 7,
    paddingLeft: spacing.sm,
  },
  texts: { flex: 1, minWidth: 0 },
  name: { ...typography.subhead, fontSize: 13 },
  selectedName: { fontWeight: '600' },
  tabs: { flexDirection: 'row', gap: 2 },
  tab: { width: 26, height: 26, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
});
