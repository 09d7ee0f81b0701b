/*
 * Draws a labelled switch whose value lives in the data collection store, not in the row. The row
 * subscribes to that value, so a change made elsewhere redraws it, and it writes back through the
 * store's setter. The composer and the editor of a saved comment both draw this row, so they work
 * on one and the same setting.
 */
import { StyleSheet, Text, View } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { ToggleSwitch } from '../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';

/** Takes the comment into the text of the session's note. */
export function NarrativeSwitchRow() {
  const palette = usePalette();
  // Selects the one field, so other changes in the store, such as each typed character, don't
  // redraw the row.
  const isIncluded = useDataCollectionStore((state) => state.targetCommentIncludeInNarrative);
  return (
    <View testID="target-comment-narrative-toggle-row" style={styles.row}>
      <LocalFlagMarker flag="enableTargetCommentsInNarrative" />
      <Text style={[styles.label, { color: palette.text }]}>Include in Session Note Narrative</Text>
      <ToggleSwitch
        value={isIncluded}
        accessibilityLabel="Include in session note narrative"
        onValueChange={(include) =>
          useDataCollectionStore.getState().setTargetCommentIncludeInNarrative(include)
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 40 },
  label: { ...typography.subhead, flex: 1 },
});
