// The edit mode of a behaviour.
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { RING_ROOM } from '../../../components/fields/fieldRowStyles';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { maxLengthFor, useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ListChevron } from '../../../components/lists/ListChevron';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { CategoryPicker } from './CategoryPicker';
import type { BehaviorDraft, BehaviorEditing } from './useBehaviorEditing';

/**
 * Edits the category, name and texts of a behaviour and offers its removal. The form holds none of
 * the values itself: it shows the draft, and each field reports its own part through change in the
 * editing hook, which also supplies the categories and the removal. Only whether the category
 * picker is open is kept here. Saving and cancelling are not offered in the form.
 */
interface BehaviorFormProps {
  readonly draft: BehaviorDraft;
  readonly editing: BehaviorEditing;
  /** A longer name than is allowed today may stay. */
  readonly savedName: string;
  /** The behaviour has no objectives. */
  readonly canRemove: boolean;
}

/**
 * Removal needs canRemove, which the caller derives from the loaded objectives; the button stays
 * visible but disabled without it.
 */
export function BehaviorForm({ draft, editing, savedName, canRemove }: BehaviorFormProps) {
  const palette = usePalette();
  // Kept apart from the draft, so opening or closing the picker never counts as an edit.
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  // Measured by the saved name and not by the draft, so the limit doesn't shrink while a long name
  // is being shortened.
  const maxLength = maxLengthFor(useCharacterLimit('behavior'), savedName);
  // Takes just the fields that changed: typing a name passes only name, and the other texts of the
  // draft stay out of the call.
  const { change } = editing;
  // For the two rows written out below, category and name; TextField builds the same style for
  // itself.
  const label = [styles.label, { color: palette.textSecondary }];
  // The picker is a sibling of the scroll view, not part of its content. With
  // keyboardShouldPersistTaps set to handled, a tap on a button works at once while the keyboard
  // is open, instead of only closing it. Without a category the row shows a prompt in a paler
  // colour, and the accessibility hint stays undefined.
  return (
    <>
      <ScrollView
        testID="behavior-edit-scroll"
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.content}
      >
        <GroupedList separatorInset={spacing.md}>
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Select category"
            accessibilityHint={draft.category?.name}
            onPress={() => setIsPickerOpen(true)}
            style={styles.category}
          >
            <Text style={label}>Category</Text>
            <Text
              numberOfLines={1}
              style={[
                styles.categoryName,
                { color: draft.category ? palette.primaryTextStrong : palette.textTertiaryStronger },
              ]}
            >
              {draft.category?.name ?? 'Select a category'}
            </Text>
            <ListChevron />
          </Touchable>
          <View style={styles.field}>
            <Text style={label}>Behavior</Text>
            <TextInput
              value={draft.name}
              onChangeText={(name) => change({ name })}
              maxLength={maxLength}
              placeholder="Enter name"
              placeholderTextColor={palette.textTertiaryStronger}
              autoCapitalize="sentences"
              accessibilityLabel="Behavior name"
              style={[styles.input, { color: palette.text }]}
            />
          </View>
          <TextField
            label="Topography"
            value={draft.topography}
            onChange={(topography) => change({ topography })}
          />
        </GroupedList>
        <SectionHeader title="Behavior Intervention Plan" />
        <GroupedList separatorInset={spacing.md}>
          <TextField
            label="Antecedent Intervention"
            spokenLabel="Antecedent intervention"
            value={draft.antecedentIntervention}
            onChange={(antecedentIntervention) => change({ antecedentIntervention })}
          />
          <TextField
            label="Consequential Intervention"
            spokenLabel="Consequential intervention"
            value={draft.consequentialIntervention}
            onChange={(consequentialIntervention) => change({ consequentialIntervention })}
          />
        </GroupedList>
        <GroupedList>
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Remove behavior"
            accessibilityState={{ disabled: !canRemove }}
            disabled={!canRemove}
            onPress={editing.remove}
            style={[styles.remove, !canRemove && styles.disabled]}
          >
            <Text style={[typography.body, { color: palette.errorTextStrong }]}>Remove behavior</Text>
          </Touchable>
        </GroupedList>
      </ScrollView>
      <CategoryPicker
        visible={isPickerOpen}
        categories={editing.categories}
        chosenId={draft.category?.id}
        onChoose={(category) => change({ category })}
        onClose={() => setIsPickerOpen(false)}
      />
    </>
  );
}

/**
 * What a field for a longer text needs; value and onChange make it controlled, so it shows only
 * what the draft holds.
 */
interface TextFieldProps {
  readonly label: string;
  /**
   * The accessible name of the input where it should differ from the visible label, as in
   * "Antecedent intervention" for "Antecedent Intervention". Tests and screen readers find the
   * field by it.
   */
  readonly spokenLabel?: string;
  readonly value: string;
  readonly onChange: (text: string) => void;
}

/**
 * Without a spokenLabel the visible label serves for both, as it does for the topography.
 */
function TextField({ label, spokenLabel = label, value, onChange }: TextFieldProps) {
  const palette = usePalette();
  // The input's style goes in through this hook, which is why the input below sets none of its
  // own. The result is spread first, so the props written after it win over any of the same name.
  const growing = useAutoGrowTextArea({ value, style: [styles.textArea, { color: palette.text }] });
  return (
    <View style={styles.field}>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <TextInput
        {...growing}
        multiline
        value={value}
        onChangeText={onChange}
        placeholder="Describe"
        placeholderTextColor={palette.textTertiaryStronger}
        textAlignVertical="top"
        accessibilityLabel={spokenLabel}
      />
    </View>
  );
}

/**
 * The category name takes the space left by its label and the chevron; minWidth 0 lets it shrink
 * below the width of its text, so that a long name is cut to one line instead of pushing the
 * chevron out. In input and textArea the keys after RING_ROOM win over the same keys in it. The
 * disabled style only dims the row: what stops the press is the disabled prop.
 */
const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.lg },
  category: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 50,
    paddingHorizontal: spacing.md,
  },
  categoryName: { ...typography.body, flex: 1, minWidth: 0, textAlign: 'right' },
  field: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  label: { ...typography.caption1, fontWeight: '600' },
  input: { ...typography.body, ...RING_ROOM, minHeight: 32 },
  textArea: { ...typography.body, ...RING_ROOM, minHeight: 100, paddingVertical: spacing.xs },
  remove: { minHeight: 50, alignItems: 'center', justifyContent: 'center' },
  disabled: { opacity: 0.45 },
});
