// Takes the newest recorded item back.
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isDurationDetail } from '../../../services/observations/scores';
import { isSkillCountTarget } from '../../../services/observations/targetRules';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useTargetStopwatch } from '../stopwatch/TargetStopwatch';
import { accentTextColor } from './EntryButton';
import type { EntryProps } from './EntryProps';
import { itemNoun } from './measureWords';

/**
 * The stopwatch hook is called for every measure, also those that aren't timed, because hooks must
 * run in the same order before the early returns.
 */
export function UndoRow({ target, figures }: EntryProps) {
  const palette = usePalette();
  const { isRunning } = useTargetStopwatch();
  const { formOfMeasureDetail: detail } = target;
  // A confirmed zero leaves no item behind, yet it can be taken back, so it keeps the row on
  // screen with an empty list.
  const hasConfirmedZero = isSkillCountTarget(target) && target.confirmedZero === true;
  // `figures.items` has already lost what doesn't count: a lone event of value 0 doesn't bring the
  // row up.
  if (figures.items.length === 0 && !hasConfirmedZero) return null;
  // Only a running time hides the row; while it is paused, the last duration can be undone.
  if (isDurationDetail(detail) && isRunning) return null;
  // For example "Undo Last Trial" for discrete trials, and "Undo Last Count" or "Undo Last
  // Occurrence" for a count, by the type of the target.
  const label = `Undo Last ${itemNoun(target)}`;
  const color =
    detail === 'rate_observation_period' ? palette.primaryTextStrong : accentTextColor(target, palette);
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={detail === 'dtt_prompting' ? 'Undo last observation' : label}
      onPress={() => useDataCollectionStore.getState().undoLastObservation(target.id)}
      style={styles.row}
    >
      <Text style={[typography.callout, { color }]}>{label}</Text>
      <Icon name="arrow-undo" size={18} color={color} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'center',
    gap: spacing.sm,
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
});
