// The steps of a task analysis, in the order in which the task is done, and how they are taught. The steps of a library
// target go back to the screen that opened this one, which saves them with the rest of it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { TA_CHAINING_TOTAL_TASK } from '../../../config/taskAnalysis';
import { getAppDataWriteEpoch } from '../../../database/base/appDataWriteEpoch';
import { generateId } from '../../../ground/ids/ids';
import { spacing } from '../../../ground/theme/themeTokens';
import { type ChainingSettings, saveTaskAnalysisSteps } from '../../../queries/targets/saveTaskAnalysisSteps';
import { loadLibraryTargetConfig } from '../../../queries/targets/targetConfig';
import { loadStepsForTargets } from '../../../queries/targets/targetDetails';
import { loadTargetDataState } from '../../../queries/targets/targetHistory';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { EditScreen } from './EditScreen';
import { LoadingScreen } from './LoadingScreen';
import { ChainingSection } from './steps/ChainingSection';
import { handOverStepNames, pendingStepNames } from './steps/libraryStepNames';
import { isBlankStep, type ListedStep, StepList } from './steps/StepList';

/**
 * What the form starts from, in the same shape for a learner's target and for a library target.
 */
interface SavedSteps {
  readonly steps: readonly ListedStep[];
  /** The answers that were recorded name the steps. */
  readonly isFixed: boolean;
}

const TITLE = 'Steps';
const NAME = 'TaskAnalysisStepsConfigScreen';

/**
 * Serves two kinds of target. With a targetId the steps are read from and saved to the database;
 * without one they belong to a library target, and their names travel between this screen and the
 * one that opened it.
 */
export function TaskAnalysisStepsConfigScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'TaskAnalysisStepsConfig'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  const { targetId, planDefGoalId, sourceRouteKey, hasData = false } = params;
  // Taken once on mount, to tell later whether something was written since the screen was opened.
  const [openedAt] = useState(getAppDataWriteEpoch);
  const load = useCallback(async (): Promise<SavedSteps | null> => {
    if (targetId) {
      // A stored step's id is also its key, so the same step keeps its key when read again. A
      // missing text becomes an empty one.
      const stored = await loadStepsForTargets([targetId]);
      const steps = stored.map(({ stepId, detailText }) => ({
        key: stepId,
        id: stepId,
        text: detailText ?? '',
      }));
      // What the screen below knew holds until something is written: a session may record data meanwhile.
      const isAsOpened = openedAt === getAppDataWriteEpoch();
      // Opened and read at epoch 4, hasData from the route is used; if the epoch has moved to 5,
      // the database is asked, as answers may have been recorded that fix the steps.
      return { steps, isFixed: isAsOpened ? hasData : (await loadTargetDataState(targetId)).hasData };
    }
    const pending = pendingStepNames(navigation, sourceRouteKey);
    // Names handed over earlier but not yet saved come first. An empty list of them counts too and
    // isn't replaced by the stored steps, as only null or undefined falls through.
    const names =
      pending ?? (await loadLibraryTargetConfig(planDefGoalId ?? ''))?.steps.map(({ text }) => text) ?? null;
    // Null leads to "Target not found.", but an empty list is truthy and opens a form without
    // steps. The names have no ids, so each gets a new key to be told apart by, even from a
    // namesake.
    return names && { steps: names.map((text) => ({ key: generateId(), id: null, text })), isFixed: hasData };
  }, [targetId, planDefGoalId, sourceRouteKey, hasData, openedAt, navigation]);
  const { value, ...loaded } = useLoaded(NAME, load);
  // Only a learner's target is followed; the steps of a library target stay as they were at
  // opening.
  useFollowStoredData(() => void loaded.readAgain(), targetId !== undefined);
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;
  return <StepsForm {...value} />;
}

/**
 * Keeps the edited list and the chaining apart, and saves both together for a learner's target.
 */
function StepsForm({ steps: storedSteps, isFixed }: SavedSteps) {
  const { params } = useRoute<RouteProp<StudentsParams, 'TaskAnalysisStepsConfig'>>();
  const { targetId, sourceRouteKey } = params;
  // Comes from the route and not from the load. It is a new object on each render, which is why
  // the fields are compared below and not the objects.
  const savedChaining = {
    chaining: params.chaining ?? TA_CHAINING_TOTAL_TASK,
    stepsTaught: params.stepsTaught ?? null,
  };
  const navigation = useNavigation<CarePlanNavigation>();
  const readableColumn = useReadableColumnStyle();
  /** With the steps that they were made from: others may change those meanwhile. */
  const [edit, setEdit] = useState<Record<'listed' | 'savedSteps', readonly ListedStep[]> | null>(null);
  // Until the first edit both lists follow the stored steps. From then on they come from the edit,
  // and each later change carries the same savedSteps along, so a re-read moves neither the list
  // nor what it is compared with.
  const { listed, savedSteps } = edit ?? { listed: storedSteps, savedSteps: storedSteps };
  // Blank rows stay in the list on screen but don't count as steps: they are neither saved nor
  // included in the step count.
  const steps = listed.filter((step) => !isBlankStep(step));
  const [chaining, setChaining] = useState(savedChaining);
  // Compared place by place, so order matters: A, B turned into B, A differs at the first key. A
  // changed text counts as well, and so does a change in the chaining alone.
  const isDirty =
    steps.length !== savedSteps.length ||
    steps.some(({ key, text }, index) => key !== savedSteps[index]?.key || text !== savedSteps[index].text) ||
    chaining.chaining !== savedChaining.chaining ||
    chaining.stepsTaught !== savedChaining.stepsTaught;
  const save = async () => {
    // Trimmed only here, so that spaces aren't taken away while someone is typing. The id goes
    // along to tie the text to its stored step.
    const named = steps.map(({ id, text }) => ({ id, text: text.trim() }));
    // Only the names go back for a library target; its chaining isn't offered on this screen.
    // Nothing is written to the database here.
    if (!targetId) {
      const names = named.map(({ text }) => text);
      handOverStepNames(navigation, sourceRouteKey, names);
      return;
    }
    // Steps may have been removed after the number was chosen, so it is limited on saving: 5
    // taught out of 3 left becomes 3, and with no steps left it becomes 1. Null stays null.
    const edited = { steps: named, chaining: withinSteps(chaining, steps.length) };
    // The second state is the one the edits were made from, not the latest that was read, so the
    // save can compare the two.
    await saveTaskAnalysisSteps(targetId, edited, { steps: savedSteps, chaining: savedChaining });
  };
  return (
    <EditScreen
      name={NAME}
      title={TITLE}
      isDirty={isDirty}
      canSave={isDirty && steps.every(({ text }) => text.trim() !== '')}
      onSave={save}
      sourceRouteKey={sourceRouteKey}
    >
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <StepList
          steps={listed}
          isFixed={isFixed}
          onChange={(changed) => setEdit({ listed: changed, savedSteps })}
        />
        {targetId ? (
          <ChainingSection value={chaining} stepCount={steps.length} onChange={setChaining} />
        ) : null}
      </CaretFollowingScrollView>
    </EditScreen>
  );
}

/** No more can be taught than there are; steps that are added later aren't taught at once. */
const withinSteps = ({ chaining, stepsTaught }: ChainingSettings, stepCount: number): ChainingSettings => ({
  chaining,
  stepsTaught: stepsTaught === null ? null : Math.min(stepsTaught, Math.max(1, stepCount)),
});

const styles = StyleSheet.create({ content: { paddingTop: spacing.sm, paddingBottom: spacing.xl } });
