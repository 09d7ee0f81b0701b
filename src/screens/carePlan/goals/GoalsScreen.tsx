// A step on the way to new targets: the clinician chooses one of the own goals of a sub-domain, adds one, or opens the
// library. An edit mode renames and deletes own goals.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useRef } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { SelectableText } from '../../../components/display/SelectableText';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader, type ScreenHeaderProps } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { usePullToRefresh } from '../../../components/lists/usePullToRefresh';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { placeText } from '../placeText';
import { GoalChoice } from './GoalChoice';
import { GoalEditList } from './GoalEditList';
import { useGoalAdding } from './useGoalAdding';
import { type GoalEdits, useGoalEdits } from './useGoalEdits';
import { useGoals } from './useGoals';

/**
 * useGoals holds the stored list, useGoalEdits lays the unsaved changes over it, and useGoalAdding
 * runs the add row. Both modes show that same row, so goals can also be added in the middle of an
 * edit.
 */
export function GoalsScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'Goals'>>();
  const navigation = useNavigation();
  const palette = usePalette();
  const scroll = useRef<ScrollView>(null);
  // A ref and not state: GoalChoice reports where its list begins, and noting that needs no new
  // render.
  const listTop = useRef(0);
  const { goals, hasLibrary, isLoading, isUnknown, reload, add } = useGoals(
    params.subDomainConceptId,
    params.carePlanId,
  );
  const edits = useGoalEdits(goals, reload);
  // The same reload serves the pull, the header's refresh action, the retry after a failed read
  // and the end of a save.
  const { refreshControl, refreshAction } = usePullToRefresh(reload);
  const adding = useGoalAdding(add, () => {
    // GoalChoice is not on the screen during an edit, so the noted position would belong to a list
    // that isn't shown.
    if (edits.isEditing) return;
    // Waits for the next frame, which gives the new row time to be drawn before the list moves.
    requestAnimationFrame(() => {
      // Stops a little above the list. A list that begins nearer to the top than spacing.md would
      // give a negative target, which becomes 0.
      scroll.current?.scrollTo({ y: Math.max(0, listTop.current - spacing.md), animated: true });
    });
  });

  // A missing parameter counts as no right to edit, since only a true value passes.
  const isEditor = params.canEditCarePlan === true;
  const edit = { text: 'Edit', label: 'Edit custom goals', onPress: edits.start };
  // The edit mode swaps the whole header, so Back and refresh are out of reach until the edit is
  // saved or cancelled. Edit itself is offered only to an editor, and only when there is a goal to
  // edit.
  const header: ScreenHeaderProps = edits.isEditing
    ? editHeader(edits)
    : {
        title: 'Add Targets',
        subtitle: 'Goal',
        onBack: navigation.goBack,
        trailingActions: [refreshAction, ...(isEditor && goals.length > 0 ? [edit] : [])],
      };
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat {...header} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.loading} />
      ) : isUnknown ? (
        <ReadFailure onRetry={reload} />
      ) : (
        <ScrollView
          ref={scroll}
          dataSet={EDGE_TO_EDGE}
          testID="goals-scroll"
          keyboardShouldPersistTaps="handled"
          refreshControl={edits.isEditing ? undefined : refreshControl}
          contentContainerStyle={styles.content}
        >
          {params.subDomainName ? (
            <SelectableText style={[styles.place, { color: palette.text }]}>
              {placeText(params.domainName, params.subDomainName)}
            </SelectableText>
          ) : null}
          {edits.isEditing ? (
            <GoalEditList edits={edits} addRow={adding.row} />
          ) : (
            <GoalChoice
              goals={goals}
              hasLibrary={hasLibrary}
              adding={adding}
              onListTop={(top) => {
                listTop.current = top;
              }}
            />
          )}
        </ScrollView>
      )}
      <SavingOverlay visible={edits.isSaving} theme={palette} />
    </View>
  );
}

/**
 * The save action is disabled while a save runs and while nothing is pending, so a press can start
 * neither a second write nor an empty one.
 */
const editHeader = (edits: GoalEdits): ScreenHeaderProps => ({
  title: 'Custom Goals',
  leadingAction: { text: 'Cancel', label: 'Cancel editing', onPress: edits.cancel },
  trailingActions: [
    {
      text: edits.isSaving ? 'Saving…' : 'OK',
      label: 'Save edits',
      disabled: edits.isSaving || !edits.hasEdits,
      onPress: edits.save,
    },
  ],
});

const styles = StyleSheet.create({
  screen: { flex: 1 },
  loading: { flex: 1 },
  content: { paddingBottom: spacing.xl },
  place: { ...typography.headline, fontWeight: '700', paddingHorizontal: spacing.md, paddingTop: spacing.md },
});
