// The levels of help from the one that is tried first. Those that every target has keep their places.
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { LockIcon } from '../../../../components/icons/LockIcon';
import { ReorderableList } from '../../../../components/lists/ReorderableList';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { TargetPromptLevel } from '../../../../queries/targets/promptingWorkflow';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import { RemoveCircleButton } from '../../../observations/RemoveCircleButton';
import type { WorkflowForm } from './useWorkflowForm';
import { promptLevelLabel } from './workflowEdits';

interface PromptLevelListProps {
  /**
   * Needed only to tell the library screen which target to add to.
   */
  readonly targetId: string;
  /**
   * Supplies the levels with unsaved edits applied; removing and moving go back to it and are
   * stored only by its save.
   */
  readonly form: WorkflowForm;
}

/**
 * Cuts the levels into three runs: shared ones before the first own level, the target's own, and
 * the remaining shared ones. Only the middle run goes into the reorderable list, which is what
 * keeps the shared levels fixed.
 */
export function PromptLevelList({ targetId, form }: PromptLevelListProps) {
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  const { levels } = form;
  // Is -1 when the target has no level of its own, and both slices below have to handle that.
  const firstOwn = levels.findIndex(({ isShared }) => !isShared);
  const own = levels.filter(({ isShared }) => !isShared);
  // For shared A, own B, own C, shared D, this gives A, then B and C as own, then D as after. A
  // shared level that stood between B and C would be drawn below C.
  const before = firstOwn < 0 ? levels : levels.slice(0, firstOwn);
  // Without the check, slice(-1) would return the last level, and a list of shared levels only
  // would show it twice with the same id.
  const after = firstOwn < 0 ? [] : levels.slice(firstOwn).filter(({ isShared }) => isShared);
  // The list gets only the own levels, so the positions it reports count among those, which is how
  // form.moveLevel reads them. Passing all levels would shift every move by the number of shared
  // ones above. The note on the order disappears when fading isn't across sessions, because the
  // form then gives no fading levels.
  return (
    <FormSection title="PROMPT LEVELS">
      {before.map((level) => (
        <SharedLevelRow key={level.id} level={level} />
      ))}
      {own.length > 0 ? (
        <ReorderableList
          data={own}
          scrollEnabled={false}
          keyExtractor={({ id }) => id}
          onReordered={form.moveLevel}
          renderItem={({ item }) => (
            <View style={styles.row}>
              <RemoveCircleButton
                accessibilityLabel={`Remove ${item.name}`}
                onPress={() => form.removeLevel(item.id)}
              />
              <LevelTexts level={item} />
            </View>
          )}
        />
      ) : null}
      {after.map((level) => (
        <SharedLevelRow key={level.id} level={level} />
      ))}
      {form.fadingLevels.length > 0 ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>{fadingOrder(form.fadingLevels)}</Text>
      ) : null}
      {featureFlagService.isEnabled('enablePromptLibrary') ? (
        <ConfigurationRow
          label="Add from library"
          labelColor={palette.primaryTextStrong}
          onPress={() => navigation.navigate('PromptLibrary', { targetId })}
        />
      ) : null}
    </FormSection>
  );
}

/** The list alone doesn't tell from which end prompts fade. */
function fadingOrder(levels: readonly TargetPromptLevel[]): string {
  // Independent is taken out wherever it stands, in any case, and put back at the end, so it is
  // named exactly once. Full, Independent, Partial reads as Full → Partial → Independent.
  const names = levels.map(({ name }) => name).filter((name) => name.toLowerCase() !== 'independent');
  // Independent is named even if it isn't among the levels passed in.
  return `Prompts fade in this order: ${[...names, 'Independent'].join(' → ')}`;
}

/**
 * Has neither a remove button nor a place in the reorderable list; the lock shows why this row
 * can't be changed.
 */
function SharedLevelRow({ level }: { readonly level: TargetPromptLevel }) {
  return (
    <View style={styles.row}>
      <LevelTexts level={level} />
      <LockIcon size={14} />
    </View>
  );
}

/**
 * Shared and own rows both use it, so their texts stay alike. A null or empty description leaves
 * only the first line.
 */
function LevelTexts({ level }: { readonly level: TargetPromptLevel }) {
  const palette = usePalette();
  return (
    <View style={styles.texts}>
      <Text style={[typography.body, { color: palette.text }]}>{promptLevelLabel(level)}</Text>
      {level.description ? (
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{level.description}</Text>
      ) : null}
    </View>
  );
}

/**
 * The texts take the width that the button or the lock leaves over, and the zero minWidth lets
 * long descriptions wrap there.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  texts: { flex: 1, minWidth: 0 },
  note: { ...typography.footnote, padding: spacing.md },
});
