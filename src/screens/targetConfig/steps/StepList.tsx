/*
 * Shows a numbered list of steps whose contents belong to the caller. A rename, removal, move or
 * addition builds a new array and hands it to onChange, and the result appears once the caller
 * passes it back as steps. The only state kept here is the draft of a step being added. With
 * isFixed set, the remove buttons, the reordering callback and the add row are left out, while the
 * text inputs keep working.
 */
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { InlineAddRow } from '../../../components/controls/InlineAddRow';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../components/theme/themeTokens';
import { generateId } from '../../../shared/ids';
import { ReorderableList } from '../../../shims/web/ReorderableList';
import { FormSection } from '../../behaviors/configuration/FormSection';
import { RemoveCircleButton } from '../../dataCollection/RemoveCircleButton';
import { withMovedItem } from '../withMovedItem';

export interface ListedStep {
  /**
   * Keys the rows and picks the step to rename or remove, so it must be unique in the list and
   * stay the same while the text is edited. The id can't serve for this, as it is null for new
   * steps.
   */
  readonly key: string;
  /** Null for a step that isn't stored yet. */
  readonly id: string | null;
  /**
   * Trimmed when a step is added, but passed on as typed by a rename, so it can become empty.
   */
  readonly text: string;
}

interface StepListProps {
  readonly steps: readonly ListedStep[];
  /** Steps can be renamed, but neither added, removed nor moved. */
  readonly isFixed: boolean;
  readonly onChange: (steps: readonly ListedStep[]) => void;
}

export function StepList({ steps, isFixed, onChange }: StepListProps) {
  const palette = usePalette();
  // Null means that the add row is closed, and '' that it is open with nothing typed yet.
  const [added, setAdded] = useState<string | null>(null);
  const add = () => {
    // Undefined while the row is closed and '' for a draft of blanks, and neither adds a step. A
    // draft of " Wash " is added as "Wash".
    const text = added?.trim();
    if (text) onChange([...steps, { key: generateId(), id: null, text }]);
    // Also runs when nothing was added, so submitting a blank draft closes the row.
    setAdded(null);
  };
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
            {isFixed ? null : (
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
              placeholder="Describe the step"
              placeholderTextColor={palette.textTertiaryStronger}
              accessibilityLabel={`Step ${index + 1}`}
              style={[styles.input, { color: palette.text }]}
            />
          </View>
        )}
      />
      {isFixed ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          Steps with recorded data can be renamed, but not added, removed or moved.
        </Text>
      ) : (
        <View style={styles.add}>
          <InlineAddRow
            isActive={added !== null}
            text={added ?? ''}
            label="Add step"
            placeholder="Describe the step"
            onOpen={() => setAdded('')}
            onChangeText={setAdded}
            onSubmit={add}
            hideDivider
          />
        </View>
      )}
    </FormSection>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  input: { ...typography.body, flex: 1, minWidth: 0, minHeight: 40 },
  empty: { ...typography.subhead, padding: spacing.md },
  note: { ...typography.footnote, padding: spacing.md },
  add: { paddingHorizontal: spacing.md },
});
