// The rows below a group of the pane: goals, and their targets, which open.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useHover } from '../../../components/hooks/useHover';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CarePlanTargetRow } from '../../../queries/carePlan/carePlanTree';

export interface PaneGoalRowProps {
  readonly label: string;
  readonly subtitle?: string;
}

/**
 * Both props are strings and compare by value, so reading the plan again doesn't redraw a goal
 * whose texts are the same. An empty subtitle takes up no line.
 */
export const PaneGoalRow = memo(function PaneGoalRow({ label, subtitle }: PaneGoalRowProps) {
  const palette = usePalette();
  return (
    <View style={styles.goal}>
      <Text numberOfLines={2} style={[styles.goalName, { color: palette.text }]}>
        {label}
      </Text>
      {subtitle ? (
        <Text numberOfLines={1} style={[typography.caption2, { color: palette.textSecondary }]}>
          {subtitle}
        </Text>
      ) : null}
    </View>
  );
});

export interface PaneTargetRowProps {
  readonly row: CarePlanTargetRow;
  readonly isSelected: boolean;
  readonly isDisabled: boolean;
  /**
   * Gets the row back, so one handler can serve the whole list. Its identity should stay the same
   * between renders, or the memoized rows are all redrawn.
   */
  readonly onOpen: (row: CarePlanTargetRow) => void;
}

/**
 * Selection outranks hovering: a selected row keeps its highlight under the pointer, and a
 * disabled one doesn't react to it at all.
 */
export const PaneTargetRow = memo(function PaneTargetRow(props: PaneTargetRowProps) {
  const { row, isSelected, isDisabled, onOpen } = props;
  const palette = usePalette();
  const { isHovered, hoverProps } = useHover();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`Open ${row.label}`}
      accessibilityState={{ selected: isSelected, disabled: isDisabled }}
      disabled={isDisabled}
      onPress={() => {
        // The selected row stays pressable but does nothing, since its screen is already open.
        // Opening it again would replace that screen by a fresh one and drop its state.
        if (!isSelected) onOpen(row);
      }}
      {...hoverProps}
      style={[
        styles.target,
        isSelected && { backgroundColor: palette.surfaceHighlight },
        isHovered && !isSelected && !isDisabled && { backgroundColor: palette.controlFill },
      ]}
    >
      <View style={styles.status}>
        <TargetStatus status={row.status} />
      </View>
      <Text
        style={[
          styles.targetName,
          { color: isSelected ? palette.accentTextStrong : palette.textSecondary },
          isSelected && styles.selectedName,
        ]}
      >
        {row.label}
      </Text>
    </Touchable>
  );
});

function TargetStatus({ status }: { readonly status: string }) {
  const palette = usePalette();
  // Without a status there is no icon to look up, so a neutral dot takes its place.
  if (!status) return <View style={[styles.dot, { backgroundColor: palette.textTertiary }]} />;
  // The display knows a running target as 'in-progress', so 'active' is translated first; other
  // values are looked up as they are.
  const { Icon, color } = goalStatusDisplay(status === 'active' ? 'in-progress' : status);
  return <Icon size={12} color={color} />;
}

/**
 * The status column is as wide as its icon, 12, and centers the smaller dot of 6, so the names
 * begin at the same place with either. `minWidth: 0` lets a long name shrink to the space left and
 * wrap instead of widening the row.
 */
const styles = StyleSheet.create({
  goal: { paddingHorizontal: spacing.smd, paddingTop: spacing.sm, paddingBottom: 2 },
  goalName: { ...typography.caption1, fontWeight: '600' },
  target: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingVertical: 6,
    paddingLeft: spacing.lg,
    paddingRight: spacing.sm,
  },
  status: { width: 12, alignItems: 'center' },
  dot: { width: 6, height: 6, borderRadius: 3 },
  targetName: { ...typography.caption1, flex: 1, minWidth: 0 },
  selectedName: { fontWeight: '600' },
});
