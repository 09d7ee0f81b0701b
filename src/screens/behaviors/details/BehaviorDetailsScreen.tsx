// One problem behaviour on a learner's care plan: what it is, its objectives and its intervention plan. An editor changes its
// texts here and adds objectives.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { HeaderActionButton } from '../../../components/headers/HeaderActionButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { BehaviorPlan } from '../../../services/behaviors/behaviorPlans';
import { LearnerSplitView } from '../../learners/LearnerSplitView';
import { BehaviorForm } from './BehaviorForm';
import { BehaviorHeader } from './BehaviorHeader';
import { BehaviorView } from './BehaviorView';
import { type LoadedBehavior, useBehaviorDetails } from './useBehaviorDetails';
import { type BehaviorEditing, useBehaviorEditing } from './useBehaviorEditing';

/**
 * Shows one behaviour and switches between reading and editing it in place. The screen loads the
 * behaviour, hands its plan and the reload function to the editing hook, and picks what to show: a
 * spinner, the details, a failed read or a missing behaviour. Within the details the draft is the
 * switch: while there is one, the form and its Cancel and OK buttons replace the view with Back
 * and Edit.
 */
const TITLE = 'Behavior Details';

export function BehaviorDetailsScreen() {
  const palette = usePalette();
  const { behavior, isLoading, hasFailed, reload } = useBehaviorDetails();
  // Missing while nothing was found as well as after a failed read; hasFailed tells the two apart
  // below.
  const { plan } = behavior;
  // Called before it is known whether there is a plan, because hooks must run in the same order on
  // each render.
  const editing = useBehaviorEditing(plan, reload);
  // Loading is tested first, so the spinner also takes the place of a plan that is already there.
  // The saving overlay lies outside the choice and can cover whichever branch is shown.
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : plan ? (
        <LoadedDetails plan={plan} behavior={behavior} editing={editing} />
      ) : (
        <>
          <BehaviorHeader title={TITLE} left={<BackButton />} />
          {hasFailed ? (
            <ReadFailure onRetry={reload} />
          ) : (
            <Text style={[styles.notFound, { color: palette.textSecondary }]}>Behavior not found.</Text>
          )}
        </>
      )}
      <SavingOverlay visible={editing.isSaving} theme={palette} />
    </View>
  );
}

/**
 * The plan is passed beside the behaviour that contains it because the screen has already ruled
 * out a missing one; the details needn't test for it again.
 */
interface LoadedDetailsProps {
  readonly plan: BehaviorPlan;
  readonly behavior: LoadedBehavior;
  readonly editing: BehaviorEditing;
}

function LoadedDetails({ plan, behavior, editing }: LoadedDetailsProps) {
  const { params } = useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>();
  // An empty name in the params falls back to the plan's too, which ?? would not do.
  const patientName = params.patientName || plan.patientName;
  // Null outside edit mode. While it is set, the split view is locked as well, so that the learner
  // isn't switched in the middle of an edit.
  const { draft } = editing;
  const edit = { text: 'Edit', label: 'Edit behavior', onPress: editing.start };
  // Takes the place of the back button during an edit, so that leaving the form goes through the
  // editing hook, which can ask about unsaved changes.
  const cancel = { text: 'Cancel', label: 'Cancel editing', onPress: editing.cancel };
  return (
    <LearnerSplitView patientId={params.patientId} interactionLocked={draft !== null}>
      {draft ? (
        <>
          <BehaviorHeader
            title={patientName}
            subtitle="Edit Behavior"
            left={<HeaderActionButton isLeading action={cancel} />}
            right={<SaveButton editing={editing} />}
          />
          <BehaviorForm
            draft={draft}
            editing={editing}
            savedName={plan.name}
            canRemove={behavior.objectives.length === 0}
          />
        </>
      ) : (
        <>
          <BehaviorHeader
            title={patientName}
            subtitle={TITLE}
            left={<BackButton />}
            right={params.canEditCarePlan ? <HeaderActionButton action={edit} /> : null}
          />
          <BehaviorView plan={plan} behavior={behavior} patientName={patientName} />
        </>
      )}
    </LearnerSplitView>
  );
}

/**
 * Serves the view as well as the screen without a plan, where the user would otherwise have no way
 * back in the header.
 */
function BackButton() {
  const { goBack } = useNavigation();
  return (
    <HeaderActionButton isLeading action={{ icon: 'chevron-back', label: 'Go back', onPress: goBack }} />
  );
}

function SaveButton({ editing }: { readonly editing: BehaviorEditing }) {
  const palette = usePalette();
  // Replaces the button for as long as the save runs, so it can't be pressed twice.
  if (editing.isSaving) return <Spinner size="small" color={palette.primary} />;
  // Disabled until the draft differs from what is stored; typing the old text again disables it
  // once more.
  const save = { text: 'OK', label: 'Save behavior', disabled: !editing.hasChanged, onPress: editing.save };
  return <HeaderActionButton action={save} />;
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  notFound: { ...typography.body, padding: spacing.lg, textAlign: 'center' },
});
