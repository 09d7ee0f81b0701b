// What a learner works on at present, beside the screen of one target or objective: a clinician goes from one to the next
// without the screens piling up. Search and folded groups are remembered for each learner.
import { useNavigation } from '@react-navigation/native';
import { useCallback, useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { type Loaded, useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import {
  type CarePlanTargetRow,
  type CarePlanTreeRow,
  loadCarePlanTree,
} from '../../../queries/carePlan/carePlanTree';
import { createSidePaneMemory } from '../../../stores/sidePaneMemory';
import { LearnerSearchField } from '../../learners/LearnerSearchField';
import { PaneSectionHeader } from '../../observations/pane/PaneSectionHeader';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { targetIdOf } from '../carePlanRowIds';
import { filterPaneRows } from './filterPaneRows';
import { PaneGoalRow, PaneTargetRow } from './PaneGoalRows';

export interface CarePlanTargetsPaneProps {
  readonly patientId: string;
  /** The target or objective that the screen beside the pane shows. */
  readonly selectedTargetId: string;
  /**
   * Handed on to the screen that a row opens, so that the permission isn't lost on the way from
   * target to target.
   */
  readonly canEditCarePlan?: boolean;
  readonly isDisabled?: boolean;
}

const FAILURE = {
  name: 'CarePlanTargetsPane',
  message: 'care plan pane query failed',
  level: 'warn',
} as const;

/**
 * Both memories live outside the component, because opening another target replaces the whole
 * screen and the pane with it. The entries are kept by `patientId`.
 */
const searchTexts = createSidePaneMemory<string>();
const collapsedGroupIds = createSidePaneMemory<ReadonlySet<string>>();

export function CarePlanTargetsPane(props: CarePlanTargetsPaneProps) {
  const { patientId, isDisabled = false } = props;
  const palette = usePalette();
  // Keeps its identity until the learner changes, so an ordinary render doesn't start another
  // load.
  const load = useCallback(() => loadCarePlanTree(patientId, 'inProgress', false), [patientId]);
  const plan = useLoaded(FAILURE, load);
  // Also what the screen beside it has just saved: that disables the pane for as long as it is being edited.
  useFollowStoredData(() => void plan.readAgain(), !isDisabled);
  // The aria state and the paler look only show that the pane is disabled. The search field, the
  // group headers and the target rows each get `isDisabled` as well, to refuse input themselves.
  return (
    <View
      testID="care-plan-targets-pane"
      aria-disabled={isDisabled}
      style={[
        styles.pane,
        { backgroundColor: palette.surface, borderRightColor: palette.separator },
        isDisabled && styles.disabled,
      ]}
    >
      <Text accessibilityRole="header" aria-level={2} style={[styles.title, { color: palette.text }]}>
        Care plan
      </Text>
      <PaneContent key={patientId} {...props} plan={plan} />
    </View>
  );
}

/**
 * Mounted anew for each learner through the `key` that the pane sets. The two states below read
 * their memory only on mount, so without that key the search and folded groups of the previous
 * learner would stay.
 */
function PaneContent(
  props: CarePlanTargetsPaneProps & { readonly plan: Loaded<readonly CarePlanTreeRow[]> },
) {
  const { patientId, plan, selectedTargetId, canEditCarePlan = false, isDisabled = false } = props;
  const palette = usePalette();
  const navigation = useNavigation<CarePlanNavigation>();
  const [search, setSearch] = useState(searchTexts.get(patientId) ?? '');
  // Holds the ids of the folded groups, not the open ones, so a learner without a memory starts
  // with everything unfolded.
  const [collapsed, setCollapsed] = useState(collapsedGroupIds.get(patientId) ?? new Set<string>());
  // Filtering walks through the whole tree, so it is repeated only when the tree, the search or
  // the folded groups change. Until the plan is there it works on an empty list.
  const rows = useMemo(
    () => filterPaneRows(plan.value ?? [], search, collapsed),
    [plan.value, search, collapsed],
  );

  // Written twice on purpose: the memory serves the next pane for this learner, the state redraws
  // this one.
  const changeSearch = (text: string) => {
    searchTexts.set(patientId, text);
    setSearch(text);
  };
  const toggleGroup = useEventCallback((groupId: string) => {
    // A copy, since the present set is both the state and the remembered value. Changing it in
    // place would hand React the same object, and nothing would be redrawn.
    const next = new Set(collapsed);
    // `delete` tells whether the group was folded, which decides the direction: with a and b
    // folded, toggling a leaves b, and toggling c gives a, b and c.
    if (!next.delete(groupId)) next.add(groupId);
    collapsedGroupIds.set(patientId, next);
    setCollapsed(next);
  });
  const open = useEventCallback((row: CarePlanTargetRow) => {
    // Replacing the screen keeps the stack at the same height however many targets are visited, so
    // going back leads to where the first was opened from. The two routes differ in the name of
    // their id, hence the separate calls.
    const shared = { canEditCarePlan, patientId };
    const id = targetIdOf(row);
    if (row.isBehaviorChild) navigation.replace('ObjectiveDetails', { objectiveId: id, ...shared });
    else navigation.replace('TargetConfiguration', { targetId: id, ...shared });
  });

  const renderRow = ({ item }: { readonly item: CarePlanTreeRow }) => {
    if (item.type === 'goalHeader') return <PaneGoalRow label={item.label} subtitle={item.subtitle} />;
    if (item.type === 'target') {
      // Compared by the target's id, which `targetIdOf` takes from the row; the row's own `id`
      // serves as the key in the list.
      const isSelected = targetIdOf(item) === selectedTargetId;
      return <PaneTargetRow row={item} isSelected={isSelected} isDisabled={isDisabled} onOpen={open} />;
    }
    // Goals and targets have returned above, so what is left is a group header, whose `id` is also
    // what the set of folded groups holds.
    return (
      <PaneSectionHeader
        sectionId={item.id}
        title={item.label}
        inCapitals
        isExpanded={!collapsed.has(item.id)}
        isDisabled={isDisabled}
        onToggle={toggleGroup}
      />
    );
  };
  // A loaded plan comes first, even an empty one, which shows the text for no match. The failure
  // with its retry appears only when there is no plan to show, and the spinner when there is
  // neither plan nor failure.
  return (
    <>
      <LearnerSearchField
        value={search}
        onChangeText={changeSearch}
        placeholder="Search targets"
        accessibilityLabel="Search care plan targets"
        isDisabled={isDisabled}
      />
      {plan.value ? (
        <FlatList
          data={rows}
          extraData={[selectedTargetId, isDisabled, collapsed]}
          keyExtractor={({ id }) => id}
          renderItem={renderRow}
          initialNumToRender={40}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={styles.list}
          ListEmptyComponent={
            <Text style={[styles.empty, { color: palette.textSecondary }]}>No targets match</Text>
          }
        />
      ) : plan.hasFailed ? (
        <ReadFailure onRetry={plan.readAgain} />
      ) : (
        <Spinner size="small" color={palette.primary} style={styles.loading} />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  pane: { width: 248, borderRightWidth: StyleSheet.hairlineWidth },
  disabled: { opacity: 0.45 },
  title: {
    ...typography.headline,
    paddingHorizontal: spacing.smd,
    paddingTop: spacing.md,
    paddingBottom: spacing.smd,
  },
  list: { paddingBottom: spacing.md },
  loading: { padding: spacing.md },
  empty: { ...typography.caption1, padding: spacing.smd },
});
