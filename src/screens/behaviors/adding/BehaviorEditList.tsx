// The clinician's behaviours in edit mode: each name can be changed or deleted. New ones are added at once.
import { ScrollView, StyleSheet, Text } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { maxLengthFor, useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { NameEditRow } from '../../carePlan/NameEditRow';
import { ADD_BEHAVIOR_ROW, NoBehaviors } from './BehaviorPicker';
import type { BehaviorChoice } from './useBehaviorChoice';
import type { BehaviorEdits } from './useBehaviorEdits';

interface BehaviorEditListProps {
  readonly edits: BehaviorEdits;
  readonly addRow: BehaviorChoice['addRow'];
  readonly categoryName: string | undefined;
  /** The clinician has no behaviour of the category. */
  readonly isEmpty: boolean;
}

const NOTE =
  "The changes made here will only affect your behavior list. They won't change behaviors that are already in the care plan.";

export function BehaviorEditList({ edits, addRow, categoryName, isEmpty }: BehaviorEditListProps) {
  const palette = usePalette();
  const limit = useCharacterLimit('behavior');
  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
      {categoryName ? <SectionHeader title={categoryName} /> : null}
      {isEmpty ? (
        <NoBehaviors />
      ) : (
        <>
          <GroupedList separatorHeight={0} style={styles.fullWidth}>
            {edits.behaviors.map((behavior) => (
              <NameEditRow
                key={behavior.id}
                label={edits.nameOf(behavior)}
                entityLabel="Behavior"
                theme={palette}
                maxLength={maxLengthFor(limit, behavior.name)}
                showSeparator
                onLabelChange={(name) => edits.rename(behavior, name)}
                onDelete={() => edits.remove(behavior.id)}
              />
            ))}
            <InlineAddRow {...ADD_BEHAVIOR_ROW} {...addRow} maxLength={limit} hideDivider />
          </GroupedList>
          <Text style={[styles.note, { color: palette.textSecondary }]}>{NOTE}</Text>
        </>
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { paddingBottom: spacing.lg },
  fullWidth: { marginHorizontal: 0, borderRadius: 0 },
  note: { ...typography.caption1, paddingHorizontal: spacing.md, paddingTop: spacing.sm },
});
