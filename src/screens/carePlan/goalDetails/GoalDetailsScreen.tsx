// One goal of a learner's care plan: its targets by phase, the way to more of them, and the goal's name.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { FloatingAddButton } from '../../../components/buttons/FloatingAddButton';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { GoalDetailsHeader } from './GoalDetailsHeader';
import { GoalEditForm } from './GoalEditForm';
import { GoalTargetList } from './GoalTargetList';
import { useGoalDetails } from './useGoalDetails';
import { useGoalEditing } from './useGoalEditing';

/**
 * Joins two hooks: `useGoalDetails` owns the stored goal and `useGoalEditing` owns the draft of
 * its name. The body shows one of four things: a spinner, a failure with a retry, the edit form or
 * the target list. The header stays in place through all of them.
 */
export function GoalDetailsScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'GoalDetails'>>();
  const { goalId, carePlanId, subDomainName, episodeOfCareId } = params;
  // A missing parameter means read-only, since only an explicit true opens editing.
  const isEditor = params.canEditCarePlan === true;
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const { goal, unread, isLoading, isUnknown, readAgain, setName } = useGoalDetails(goalId);
  // Editing waits for this, because a draft started earlier would begin with the empty name of a
  // goal that isn't loaded.
  const isReady = !isLoading && !isUnknown;
  // `setName` becomes the callback for a successful rename, so the new name shows without waiting
  // for another read.
  const editing = useGoalEditing(goalId, goal, setName);
  // Shared by the header and the floating button. It reads `goal` when pressed, so the definition
  // id and name are those of the latest render.
  const addTargets = () =>
    navigation.navigate('Targets', {
      goalId,
      carePlanId,
      goalDefinitionId: goal.definitionId,
      canEditCarePlan: isEditor,
      goalName: goal.name,
      subDomainName,
      comingFrom: 'GoalDetails',
      episodeOfCareId,
    });
  // Loading is tested before failure, so a retry that reports loading shows the spinner instead of
  // the old failure. Readers get null for `unread`, which leaves their rows without marks. The
  // floating button is limited to narrow layouts and disappears in edit mode, where the form takes
  // the place of the list.
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <GoalDetailsHeader editing={isEditor && isReady ? editing : null} onAddTargets={addTargets} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.loading} />
      ) : isUnknown ? (
        <ReadFailure onRetry={readAgain} />
      ) : (
        <View style={[styles.body, isDesktop && styles.desktopBody]}>
          {editing.isSaving ? <SavingBanner /> : null}
          {editing.isEditing ? (
            <GoalEditForm editing={editing} savedName={goal.name} />
          ) : (
            <GoalTargetList goal={goal} unread={isEditor ? unread : null} />
          )}
        </View>
      )}
      {isEditor && isReady && !editing.isEditing && !isDesktop ? (
        <FloatingAddButton accessibilityLabel="Add targets" bottom={24} onPress={addTargets} />
      ) : null}
    </View>
  );
}

/**
 * Sits above the form while a rename is being stored. The status role lets screen readers announce
 * it without moving the focus.
 */
function SavingBanner() {
  const palette = usePalette();
  return (
    <View
      testID="goal-details-saving-banner"
      role="status"
      style={[styles.banner, { backgroundColor: palette.surface }]}
    >
      <Spinner size="small" color={palette.primary} />
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>Saving…</Text>
    </View>
  );
}

/**
 * On desktop the body fills the width up to the maximum and is centred beyond that; elsewhere it
 * just takes the remaining height.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  loading: { flex: 1 },
  body: { flex: 1 },
  desktopBody: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    padding: spacing.sm,
  },
});
