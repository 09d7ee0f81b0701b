// The configuration of a target, edited in place by who may change the care plan.
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, Text } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/controls/CaretFollowingScrollView';
import { ToggleSwitch } from '../../../components/controls/ToggleSwitch';
import { useReadableColumnStyle } from '../../../components/hooks/layoutHooks';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { spacing, typography } from '../../../components/theme/themeTokens';
import { isTaChained, TA_CHAINING_LABELS } from '../../../config/taskAnalysis';
import {
  isPhaseProgressionEnabled,
  isTaPromptingStepRulesEnabled,
} from '../../../services/flags/combinedFlags';
import { fieldVisibilityForMeasureType } from '../../../shared/measureFields';
import { ConfigurationRow } from '../../behaviors/configuration/ConfigurationRow';
import { useExpandedField } from '../../behaviors/configuration/useExpandedField';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { supportsPhaseProgression } from '../../dataCollection/rules/phaseProgressionRules';
import { MasterySection } from '../form/MasterySection';
import { InstructionsSection, MeasureSection } from '../form/MeasureSection';
import { NameField } from '../form/NameField';
import { PhaseField } from '../form/PhaseField';
import { ProvidersField } from '../form/ProvidersField';
import { useMeasureOptions, useProviderOptions } from '../form/useTargetOptions';
import { RemoveButton } from '../RemoveButton';
import { PhaseProgressionSection } from '../rules/PhaseProgressionSection';
import { StepRulesSection } from '../rules/StepRulesSection';
import { BaselineProbeField } from './BaselineProbeField';
import { MasteryDateField } from './MasteryDateField';
import { MissingFields } from './MissingFields';
import { TargetChart } from './TargetChart';
import type { TargetForm } from './useTargetForm';

interface ConfigurationTabProps {
  /**
   * Holds two versions of the target side by side: `saved` is the target as stored, `values` is
   * what the fields show, edits included. Which of the two a line reads decides whether it reacts
   * before or after saving.
   */
  readonly form: TargetForm;
}

/**
 * Keeps no edits of its own: the sections read from the form and report changes back through its
 * callbacks. The chart is drawn from the stored target, while the measure, mastery and instruction
 * fields show the edited values.
 */
export function ConfigurationTab({ form }: ConfigurationTabProps) {
  const { saved, values, progression, isEditable, change } = form;
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // One expansion state, handed to the measure, mastery and instructions sections together, so
  // they must all receive this same object.
  const field = useExpandedField();
  // Follows the techniques as edited, not as stored, so choosing another technique asks for its
  // options before anything is saved.
  const options = useMeasureOptions(values.interventionTechniqueIds, saved.form.id);
  // Judged by the edited form of measure, so switching it shows or hides the progression rules
  // before saving. When false, the mastery section gets null in place of the rules. The step rules
  // depend on this as well, and also need their own flag and a chaining that counts as chained in
  // the stored target.
  const hasProgression = supportsPhaseProgression(isPhaseProgressionEnabled(), values.formOfMeasure);
  // The props that three sections have in common. `change` takes a part of the values, so a
  // section sends only what it altered.
  const section = { values, field, isEditable, onChange: change };
  return (
    <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
      <TargetChart target={saved} />
      <MissingFields missing={form.missing} />
      <GeneralSection form={form} />
      {form.problem ? (
        <Text role="alert" style={[styles.problem, { color: palette.errorTextStrong }]}>
          {form.problem}
        </Text>
      ) : null}
      <MeasureSection
        {...section}
        options={options}
        hasData={form.hasData}
        hasDurationType={saved.form.durationType !== null}
      >
        <LinkedSettings form={form} />
      </MeasureSection>
      <MasterySection {...section} progression={hasProgression ? progression : null} />
      {hasProgression ? (
        <PhaseProgressionSection
          config={progression}
          isEditable={isEditable}
          onChange={form.changeProgression}
        />
      ) : null}
      {hasProgression && isTaPromptingStepRulesEnabled() && isTaChained(saved.form.chaining) ? (
        <StepRulesSection rules={form.stepRules} isEditable={isEditable} onChange={form.changeStepRules} />
      ) : null}
      <InstructionsSection {...section} />
      {form.canRemove ? <RemoveButton noun="target" onConfirmed={form.remove} /> : null}
    </CaretFollowingScrollView>
  );
}

/**
 * Each field reports just its own property: switching the priority on sends { highPriority: true }
 * and nothing else. The phase field obeys canChangePhase where its neighbours obey isEditable, so
 * the two permissions must be kept apart.
 */
function GeneralSection({ form }: ConfigurationTabProps) {
  const { saved, values, isEditable, change } = form;
  // `retry` is handed to the providers field as onOpenEmpty, so an empty list can be asked for
  // again. The field gets the assigned ids from the edits, but the stored ids and names from the
  // saved form.
  const { providers, retry } = useProviderOptions(saved.form.id);
  return (
    <GroupedList separatorInset={spacing.md}>
      <NameField
        value={values.name}
        savedName={saved.form.name}
        isEditable={isEditable}
        onChange={(name) => change({ name })}
      />
      <PhaseField
        savedStatus={form.savedStatus}
        status={form.status}
        phase={values}
        hasData={form.hasData}
        hasActiveData={form.hasActiveData}
        isEditable={form.canChangePhase}
        onChange={change}
      />
      <ProvidersField
        assignedIds={values.providerIds}
        stored={{ ids: saved.form.providerIds, names: saved.form.providerNames }}
        providers={providers}
        isEditable={isEditable}
        onChange={(providerIds) => change({ providerIds })}
        onOpenEmpty={retry}
      />
      <ConfigurationRow
        label="High Priority"
        trailingAccessory={
          <ToggleSwitch
            value={values.highPriority}
            disabled={!isEditable}
            onValueChange={(highPriority) => change({ highPriority })}
            accessibilityLabel="High priority toggle"
          />
        }
      />
      <MasteryDateField
        value={values.targetMasteryDate}
        isEditable={isEditable}
        onChange={(targetMasteryDate) => change({ targetMasteryDate })}
      />
    </GroupedList>
  );
}

/** Settings with screens of their own. They belong to the target as it is stored, so its form of measure is saved first. */
function LinkedSettings({ form }: ConfigurationTabProps) {
  const { saved, values, isEditable, change } = form;
  // All of these are stored values, including formOfMeasure. The edited one is written
  // values.formOfMeasure below, and the two must not be mixed up.
  const { id, steps, chaining, stepsTaught, isPrompting, formOfMeasure } = saved.form;
  const navigation = useNavigation<CarePlanNavigation>();
  // Decided by the stored form of measure, because the linked screens are opened by target id and
  // work on what is stored.
  const { showPromptingWorkflow, showSteps } = fieldVisibilityForMeasureType(formOfMeasure);
  // True only while the stored form of measure has steps and the edit hasn't moved away from it.
  // Switching from task analysis to another form hides the rows at once. Switching to task
  // analysis doesn't show them until it is saved, since showSteps still follows the old form.
  const isTaskAnalysis = showSteps && values.formOfMeasure === formOfMeasure;
  // Either the form of measure has a prompting workflow by itself, or it is a task analysis and
  // the flag is on. Only the second case has already compared the edited form with the stored one,
  // which is why the row below compares them again.
  const hasPrompting = showPromptingWorkflow || (isTaskAnalysis && isTaPromptingStepRulesEnabled());
  // Hands over the stored chaining and number of steps taught. A null stepsTaught becomes
  // undefined, so that the optional route parameter counts as not given.
  const openSteps = () =>
    navigation.navigate('TaskAnalysisStepsConfig', {
      targetId: id,
      chaining,
      stepsTaught: stepsTaught ?? undefined,
      hasData: form.hasData,
    });
  // The steps row joins the stored count and the chaining label, so five steps read "5 · "
  // followed by the label. A chaining without a label leaves the end blank instead of printing
  // "undefined".
  return (
    <>
      {isTaskAnalysis ? (
        <ConfigurationRow
          label="Steps"
          value={`${steps.length} · ${TA_CHAINING_LABELS[chaining] ?? ''}`}
          disabled={!isEditable}
          onPress={openSteps}
        />
      ) : null}
      {isTaskAnalysis ? (
        <BaselineProbeField
          value={values.baselineProbe}
          isEditable={isEditable}
          onChange={(baselineProbe) => change({ baselineProbe })}
        />
      ) : null}
      {hasPrompting && values.formOfMeasure === formOfMeasure ? (
        <ConfigurationRow
          label="Prompting Workflow"
          value={isPrompting ? 'Configured' : 'Not configured'}
          disabled={!isEditable}
          onPress={() => navigation.navigate('PromptingWorkflowConfig', { targetId: id })}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  problem: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
