// The steps of a task analysis, in the order in which the task is done, and how they are taught. The steps of a library
// target go back to the screen that opened this one, which saves them with the rest of it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { TA_CHAINING_TOTAL_TASK } from '../../../config/taskAnalysis';
import { generateId } from '../../../ground/ids/ids';
import type { ReplaceableTexts } from '../../../ground/platform/saveOverShown';
import { spacing } from '../../../ground/theme/themeTokens';
import { type ChainingSettings, saveTaskAnalysisSteps } from '../../../queries/targets/saveTaskAnalysisSteps';
import { loadLibraryTargetConfig } from '../../../queries/targets/targetConfig';
import { loadStepsForTargets } from '../../../queries/targets/targetDetails';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { EditScreen } from './EditScreen';
import { LoadingScreen } from './LoadingScreen';
import { ChainingSection } from './steps/ChainingSection';
import { handOverStepNames, pendingStepNames } from './steps/libraryStepNames';
import { isBlankStep, type ListedStep, StepList } from './steps/StepList';

const TITLE = 'Steps';
const NAME = 'TaskAnalysisStepsConfigScreen';

export function TaskAnalysisStepsConfigScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'TaskAnalysisStepsConfig'>>();
  const navigation = useNavigation<CarePlanNavigation>();
  const { targetId, planDefGoalId, sourceRouteKey } = params;
  const load = useCallback(async (): Promise<ListedStep[] | null> => {
    if (targetId) {
      const steps = await loadStepsForTargets([targetId]);
      return steps.map(({ stepId, detailText }) => ({ key: stepId, id: stepId, text: detailText ?? '' }));
    }
    const pending = pendingStepNames(navigation, sourceRouteKey);
    const names =
      pending ?? (await loadLibraryTargetConfig(planDefGoalId ?? ''))?.steps.map(({ text }) => text) ?? null;
    return names?.map((text) => ({ key: generateId(), id: null, text })) ?? null;
  }, [targetId, planDefGoalId, sourceRouteKey, navigation]);
  const { value, ...loaded } = useLoaded(NAME, load);
  if (!value) return <LoadingScreen title={TITLE} loaded={loaded} notFound="Target not found." />;
  return <StepsForm savedSteps={value} />;
}

function StepsForm({ savedSteps }: { readonly savedSteps: readonly ListedStep[] }) {
  const { params } = useRoute<RouteProp<StudentsParams, 'TaskAnalysisStepsConfig'>>();
  const { targetId, hasData = false, sourceRouteKey } = params;
  const savedChaining = {
    chaining: params.chaining ?? TA_CHAINING_TOTAL_TASK,
    stepsTaught: params.stepsTaught ?? null,
  };
  const navigation = useNavigation<CarePlanNavigation>();
  const readableColumn = useReadableColumnStyle();
  const [listed, setListed] = useState(savedSteps);
  const steps = listed.filter((step) => !isBlankStep(step));
  const [chaining, setChaining] = useState(savedChaining);
  const isDirty =
    steps.length !== savedSteps.length ||
    steps.some(({ key, text }, index) => key !== savedSteps[index]?.key || text !== savedSteps[index].text) ||
    chaining.chaining !== savedChaining.chaining ||
    chaining.stepsTaught !== savedChaining.stepsTaught;
  const save = async (replaceable: ReplaceableTexts) => {
    const named = steps.map(({ id, text }) => ({ id, text: text.trim() }));
    if (!targetId) {
      const names = named.map(({ text }) => text);
      handOverStepNames(navigation, sourceRouteKey, names);
      return;
    }
    const edited = { steps: named, chaining: withinSteps(chaining, steps.length) };
    const shown = savedSteps.map(({ id, text }) => ({ id, text: replaceable[id ?? ''] ?? text }));
    await saveTaskAnalysisSteps(targetId, edited, { steps: shown, chaining: savedChaining });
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
        {/* The answers that were recorded name the steps. */}
        <StepList steps={listed} isFixed={hasData} onChange={setListed} />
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
