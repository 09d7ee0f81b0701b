// How a target's prompts fade: the strategy, the levels of help, and what fades them by itself.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback } from 'react';
import { StyleSheet, Text } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { listPromptLevelsForTarget, loadPromptingWorkflow } from '../../../queries/targets/promptingWorkflow';
import { findPromptLevelInForce } from '../../../queries/targets/targetPrompts';
import type { StudentsParams } from '../../../routes/routes';
import { EditScreen } from './EditScreen';
import { LoadingScreen } from './LoadingScreen';
import { FadingSection } from './prompting/FadingSection';
import { PromptLevelList } from './prompting/PromptLevelList';
import { type SavedWorkflow, useWorkflowForm } from './prompting/useWorkflowForm';

const TITLE = 'Prompting Workflow';
const NAME = 'PromptingWorkflowConfigScreen';

/**
 * Loads the workflow, its levels and the level in force as one value, and leaves editing to
 * WorkflowFormView, which is mounted only once there is such a value.
 */
export function PromptingWorkflowConfigScreen() {
  const { targetId } = useRoute<RouteProp<StudentsParams, 'PromptingWorkflowConfig'>>().params;
  // The three reads run together and succeed or fail together, so the form doesn't start from a
  // workflow without its levels. The callback changes only with the target.
  const load = useCallback(async (): Promise<SavedWorkflow> => {
    const [workflow, levels, inForce] = await Promise.all([
      loadPromptingWorkflow(targetId),
      listPromptLevelsForTarget(targetId),
      findPromptLevelInForce(targetId),
    ]);
    // A target may have no level in force; the missing result becomes null here, so the form has
    // one way to say "none".
    return { workflow, levels, activeLevelId: inForce?.levelId ?? null };
  }, [targetId]);
  const { value, ...loaded } = useLoaded(NAME, load);
  // The library adds levels to the target, and colleagues may change its prompting.
  useFollowStoredData(() => void loaded.reload());
  // The loader yields an object even when there are no levels or none is in force, so such a
  // target gets the form and not this screen.
  if (!value) {
    return <LoadingScreen title={TITLE} loaded={loaded} notFound="Could not load this workflow." />;
  }
  // There is no key here: a reload hands the new data to the form that is already mounted, and its
  // state lives on. It is up to useWorkflowForm to bring the two together.
  return <WorkflowFormView targetId={targetId} saved={value} />;
}

interface WorkflowFormViewProps {
  readonly targetId: string;
  readonly saved: SavedWorkflow;
}

/**
 * One form object is shared by the fading section, the level list and the screen's save button.
 * Calling useWorkflowForm again in one of the sections would give it separate state, and its edits
 * would not reach this save.
 */
function WorkflowFormView({ targetId, saved }: WorkflowFormViewProps) {
  const readableColumn = useReadableColumnStyle();
  const palette = usePalette();
  const form = useWorkflowForm(targetId, saved);
  // Labels of what is missing, joined into one line such as "Missing: A, B". The line is left out
  // when the list is empty, and its alert role lets screen readers announce it. Whether saving is
  // possible is decided by canSave, not by this text.
  const { missing } = form;
  return (
    <EditScreen name={NAME} title={TITLE} isDirty={form.isDirty} canSave={form.canSave} onSave={form.save}>
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <FadingSection form={form} />
        {missing.length > 0 ? (
          <Text role="alert" style={[styles.missing, { color: palette.errorTextStrong }]}>
            {`Missing: ${missing.map(({ label }) => label).join(', ')}`}
          </Text>
        ) : null}
        <PromptLevelList targetId={targetId} form={form} />
      </CaretFollowingScrollView>
    </EditScreen>
  );
}

const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  missing: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
