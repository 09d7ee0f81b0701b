/*
 * Edits the ordered steps of a task as a list of text fields. The steps belong to the caller:
 * typing, removing, moving and adding each produce a new list for `onChange`, and only the key of
 * the step added last is held here, to focus its field. Adding also clears out blank steps, so
 * they don't pile up. When the list is fixed, nothing may be placed between stored steps.
 */
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ReorderableList } from '../../../../components/lists/ReorderableList';
import { generateId } from '../../../../ground/ids/ids';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { RemoveCircleButton } from '../../../observations/RemoveCircleButton';
import { withMovedItem } from '../withMovedItem';

export interface ListedStep {
  /**
   * Identifies the row while it is edited. It can't be replaced by `id`, which is null for each
   * new step, nor by the position, which changes when steps move.
   */
  readonly key: string;
  /** Null for a step that isn't stored yet. */
  readonly id: string | null;
  readonly text: string;
}

interface StepListProps {
  readonly steps: readonly ListedStep[];
  /** Stored steps can be renamed, but neither removed nor moved; new ones follow behind them. */
  readonly isFixed: boolean;
  /**
   * Gets the complete list in its new order, which may still contain a blank step; `isBlankStep`
   * lets the caller recognise it.
   */
  readonly onChange: (steps: readonly ListedStep[]) => void;
}

/** An added step that was never described. */
export const isBlankStep = ({ id, text }: ListedStep): boolean => id === null && text.trim() === '';

export function StepList({ steps, isFixed, onChange }: StepListProps) {
  const palette = usePalette();
  // Key of the step added last. Its field takes the focus when it appears.
  const [addedKey, setAddedKey] = useState<string | null>(null);
  /** Return leads on to the next step, so that a whole task can be typed at once. */
  const addAfter = (previous: ListedStep | undefined) => {
    // Return on a blank step does nothing, as another blank one would be of no use. In a fixed
    // list it works only on the last step, because an insertion further up would move the stored
    // steps behind it.
    if (previous && (isBlankStep(previous) || (isFixed && previous !== steps.at(-1)))) return;
    // Drops new steps left blank. A stored step whose text was cleared has an id and therefore
    // stays.
    const described = steps.filter((step) => !isBlankStep(step));
    const added = { key: generateId(), id: null, text: '' };
    // Set in the same handler as the list, so that the key is known when the new row first
    // renders; `autoFocus` acts only when a field mounts.
    setAddedKey(added.key);
    // The place is looked up in the list without blanks, since dropping them shifts the positions.
    // With A, a blank and B, Return on A gives A, new, B; "Add step" gives A, B, new. `previous`
    // isn't blank at this point, so it is found.
    onChange(described.toSpliced(previous ? described.indexOf(previous) + 1 : described.length, 0, added));
  };
  // In a fixed list there is no reordering, and the remove button is left out for steps with an
  // id; those added since can still be removed.
  return (
    <FormSection title="STEPS">
      <ReorderableList
        data={steps}
        scrollEnabled={false}
        keyExtractor={({ key }) => key}
        onReordered={isFixed ? undefined : (from, to) => onChange(withMovedItem(steps, from, to))}
        ListEmptyComponent={
          <Text style={[styles.empty, { color: palette.textSecondary }]}>There are no steps yet.</Text>
        }
        renderItem={({ item, index }) => (
          <View style={styles.row}>
            {isFixed && item.id !== null ? null : (
              <RemoveCircleButton
                accessibilityLabel={`Remove step ${index + 1}`}
                onPress={() => onChange(steps.filter(({ key }) => key !== item.key))}
              />
            )}
            <Text style={[typography.body, { color: palette.textSecondary }]}>{`${index + 1}.`}</Text>
            <TextInput
              value={item.text}
              onChangeText={(text) =>
                onChange(steps.map((step) => (step.key === item.key ? { ...step, text } : step)))
              }
              onSubmitEditing={() => addAfter(item)}
              blurOnSubmit={false}
              autoFocus={item.key === addedKey}
              placeholder="Describe the step"
              placeholderTextColor={palette.textTertiaryStronger}
              accessibilityLabel={`Step ${index + 1}`}
              style={[styles.input, { color: palette.text }]}
            />
          </View>
        )}
      />
      <ConfigurationRow
        label="Add step"
        labelColor={palette.primaryTextStrong}
        showChevron={false}
        accessibilityLabel="Add step"
        onPress={() => addAfter(undefined)}
      />
      {isFixed ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          Steps with recorded data can be renamed, but not removed or moved.
        </Text>
      ) : null}
    </FormSection>
  );
}

/**
 * The negative margin of the input offsets its padding, so the text keeps its distance to the
 * number.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  input: {
    ...typography.body,
    flex: 1,
    minWidth: 0,
    minHeight: 40,
    marginLeft: -spacing.xs,
    paddingHorizontal: spacing.xs,
    borderRadius: borderRadius.xs,
  },
  empty: { ...typography.subhead, padding: spacing.md },
  note: { ...typography.footnote, padding: spacing.md },
});
