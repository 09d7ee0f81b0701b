// The learners at the left of a learner's screens on a wide desktop window. It lists what the Learners screen last listed
// and narrows that down by itself.

import { useEffect, useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { LONG_LIST_WINDOW } from '../../components/lists/longList';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { findStudentsByName } from '../../queries/learners/learners';
import type { LearnerDetailsTab } from '../../routes/LearnerDetailsTab';
import { useStudentsStore } from '../../stores/useStudentsStore';
import { LearnerPaneRow } from './LearnerPaneRow';
import { LearnerSearchField } from './LearnerSearchField';

/**
 * Shows a searchable column of learners from the students store, with the number of all of them in
 * its head. The search text is local state: the search field changes it, a memo derives the shown
 * rows from it, and the store stays as it was. Rows report a press through onSelect, and only the
 * selected one is given the means to switch tabs. Disabling the pane dims it and is passed on to
 * both the field and the rows.
 */
export interface LearnerListPaneProps {
  readonly selectedId: string;
  /**
   * Also called for a press on the learner that is already selected, so the caller decides whether
   * that does anything.
   */
  readonly onSelect: (learnerId: string, episodeOfCareId: string | null) => void;
  readonly selectedTab?: LearnerDetailsTab;
  /** Gives the selected learner shortcuts to the tabs. */
  readonly onSelectTab?: (tab: LearnerDetailsTab) => void;
  readonly isDisabled?: boolean;
}

const SEARCH_LEARNERS = 'Search learners';

export function LearnerListPane(props: LearnerListPaneProps) {
  const { selectedId, onSelect, selectedTab, onSelectTab, isDisabled = false } = props;
  const palette = usePalette();
  const students = useStudentsStore((state) => state.students);
  const [search, setSearch] = useState('');
  // Runs once on mount and loads only into an empty store, so a list that is already there is
  // kept. Reading through getState takes no subscription, which is why the effect has nothing to
  // depend on.
  useEffect(() => {
    const store = useStudentsStore.getState();
    if (store.students.length === 0) void store.loadStudents();
  }, []);
  // The trimmed text decides: '  ' becomes '' and gives back the students array itself, while '
  // leo ' searches for 'leo'. The field keeps the text as typed.
  const shown = useMemo(() => {
    const wanted = search.trim();
    return wanted ? findStudentsByName(students, wanted) : students;
  }, [students, search]);
  return (
    <View
      testID="learner-list-pane"
      aria-disabled={isDisabled}
      style={[
        styles.pane,
        { backgroundColor: palette.surface, borderRightColor: palette.separator },
        isDisabled && styles.disabled,
      ]}
    >
      <View style={styles.head}>
        <Text accessibilityRole="header" aria-level={2} style={[styles.title, { color: palette.text }]}>
          Learners
        </Text>
        <Text style={[styles.count, { color: palette.textSecondary, backgroundColor: palette.controlFill }]}>
          {students.length}
        </Text>
      </View>
      <LearnerSearchField
        value={search}
        onChangeText={setSearch}
        placeholder={SEARCH_LEARNERS}
        accessibilityLabel={SEARCH_LEARNERS}
        isDisabled={isDisabled}
      />
      <FlatList
        windowSize={LONG_LIST_WINDOW}
        data={shown}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        renderItem={({ item }) => {
          // The selection is read from the closure, so renderItem must be a new function when
          // selectedId changes; with a stable one, FlatList would see equal props and keep the old
          // highlight. Spreading false adds no props, so the other rows get neither selectedTab
          // nor onSelectTab.
          const isSelected = item.id === selectedId;
          return (
            <LearnerPaneRow
              {...{ isSelected, isDisabled, onSelect }}
              learner={item}
              {...(isSelected && { selectedTab, onSelectTab })}
            />
          );
        }}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { width: 264, borderRightWidth: StyleSheet.hairlineWidth },
  disabled: { opacity: 0.45 },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingTop: spacing.md,
    paddingBottom: spacing.smd,
  },
  title: { ...typography.headline },
  count: {
    ...typography.caption1,
    fontWeight: '600',
    minWidth: 24,
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: 10,
    overflow: 'hidden',
    textAlign: 'center',
  },
});
