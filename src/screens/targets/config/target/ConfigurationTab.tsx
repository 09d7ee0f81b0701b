// The configuration of a target, edited in place by who may change the care plan.
import { StyleSheet } from 'react-native';
import { InfoBanner } from '../../../../components/banners/InfoBanner';
import { CaretFollowingScrollView } from '../../../../components/fields/CaretFollowingScrollView';
import { ToggleSwitch } from '../../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { isTaChained } from '../../../../config/taskAnalysis';
import { isTaPromptingStepRulesEnabled } from '../../../../ground/flags/combinedFlags';
import { spacing } from '../../../../ground/theme/themeTokens';
import type { MissingConfigField } from '../../../../shared/targets/configurationCompleteness';
import { fieldVisibilityForMeasureType } from '../../../../shared/targets/measureFields';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { MasterySection } from '../form/MasterySection';
import { InstructionsSection, MeasureSection } from '../form/MeasureSection';
import { NameField } from '../form/NameField';
import { PhaseField } from '../form/PhaseField';
import { ProvidersField } from '../form/ProvidersField';
import { SavingProblem } from '../form/SavingProblem';
import { useMeasureOptions, useProviderOptions } from '../form/useTargetOptions';
import { RemoveButton } from '../RemoveButton';
import { PhaseProgressionSection } from '../rules/PhaseProgressionSection';
import { StepRulesSection } from '../rules/StepRulesSection';
import { BaselineProbeField } from './BaselineProbeField';
import { DefaultConfigurationRow, offersDefaultConfiguration } from './DefaultConfigurationRow';
import { PromptingRow, StepsRow } from './LinkedRows';
import { MasteryDateField } from './MasteryDateField';
import { TargetChart } from './TargetChart';
import type { TargetForm } from './useTargetForm';

interface ConfigurationTabProps {
  /**
   * Holds both the saved target and the values being edited, along with what the user may do. The
   * tab has no state of its own for them.
   */
  readonly form: TargetForm;
}

/**
 * Lays out the sections and joins each to the form: a section shows a value from `form` and
 * reports an edit through `change`, which takes only the part that changed. Which sections appear
 * follows from the measure, the chaining, the progression and a feature flag.
 */
export function ConfigurationTab({ form }: ConfigurationTabProps) {
  // `saved` is needed next to `values` wherever a field has to know what is stored, such as the
  // name or the measure that existing data were recorded with.
  const { saved, values, progression, isEditable, change } = form;
  const readableColumn = useReadableColumnStyle();
  // One object for the measure, mastery and instruction sections, so the names they use for their
  // fields share one space.
  const field = useExpandedField();
  const options = useMeasureOptions(values.interventionTechniqueIds, saved.form.id);
  // The props that these three sections have in common. They get `change` itself, so they must
  // report parts of the values as the form names them.
  const section = { values, field, isEditable, onChange: change };
  // Follows the measure being edited, so the rows for steps and prompting come and go as soon as
  // another one is picked.
  const { showSteps, showPromptingWorkflow } = fieldVisibilityForMeasureType(values.formOfMeasure);
  // Mixes both sources: whether there are steps comes from the edited measure, the chaining from
  // the saved target. Picking a measure without steps thus ends the chained state here at once,
  // while the stored chaining stays as it is.
  const isChained = showSteps && isTaChained(saved.form.chaining);
  // The saving problem stands outside the scroll view, so it doesn't scroll away. Prompting is
  // linked for a measure with a prompting workflow, or for one with steps when the flag is on.
  // Without a progression neither rule section appears; the step rules also need the flag and a
  // chained task. The phase rules get the mastery criteria from the edited values, so default
  // rules start from what is on the screen.
  return (
    <>
      <SavingProblem problem={form.problem} />
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <TargetChart target={saved} />
        <MissingFields missing={form.missing} />
        <GeneralSection form={form} />
        <MeasureSection {...section} options={options} recordedWith={form.hasData ? saved.form : null}>
          {showSteps ? <StepsRow form={form} /> : null}
          {showSteps ? (
            <BaselineProbeField
              value={values.baselineProbe}
              isEditable={isEditable}
              onChange={(baselineProbe) => change({ baselineProbe })}
            />
          ) : null}
          {showPromptingWorkflow || (showSteps && isTaPromptingStepRulesEnabled()) ? (
            <PromptingRow form={form} />
          ) : null}
        </MeasureSection>
        <MasterySection {...section} progression={progression} />
        {progression ? (
          <PhaseProgressionSection
            ownerId={saved.form.id}
            mastery={{ score: values.masteryThreshold, count: values.consecutiveSessions }}
            config={progression}
            isChained={isChained}
            isEditable={isEditable}
            onChange={(config) => change({ progression: config })}
          />
        ) : null}
        {progression && isTaPromptingStepRulesEnabled() && isChained ? (
          <StepRulesSection
            targetId={saved.form.id}
            rules={form.stepRules}
            isEditable={isEditable}
            onChange={(stepRules) => change({ stepRules })}
          />
        ) : null}
        <InstructionsSection {...section} />
        {offersDefaultConfiguration(form) ? <DefaultConfigurationRow form={form} /> : null}
        {form.canRemove ? (
          <RemoveButton noun="target" hasData={form.hasData} onConfirmed={form.remove} />
        ) : null}
      </CaretFollowingScrollView>
    </>
  );
}

/** What a target still needs. */
function MissingFields({ missing }: { readonly missing: readonly MissingConfigField[] }) {
  // Called before the early return, because hooks must run in the same order on each render.
  const palette = usePalette();
  // A complete target gets no banner, and no empty space in its place.
  if (missing.length === 0) return null;
  // Names the missing fields in the order given, for example "Missing: A, B".
  return (
    <InfoBanner
      message="The configuration is incomplete."
      detail={`Missing: ${missing.map(({ label }) => label).join(', ')}`}
      theme={palette}
      style={{ marginHorizontal: spacing.md, marginVertical: spacing.sm }}
      testID="missing-target-fields"
    />
  );
}

/**
 * The fields that don't depend on the measure. The phase has its own permission, `canChangePhase`,
 * apart from `isEditable` for the rest, so the two must not be merged.
 */
function GeneralSection({ form }: ConfigurationTabProps) {
  const { saved, values, isEditable, change } = form;
  // `retry` goes to the providers field, which can call it when it is opened without providers to
  // offer.
  const { providers, retry } = useProviderOptions(saved.form.id);
  // A picked phase is reported under the single key `phase`, although the field reads its current
  // phase from `values` as a whole. The provider field also gets the stored ids with their names,
  // besides the list of providers to choose from.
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
        onChange={(phase) => change({ phase })}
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

/**
 * Vertical padding only; the column style from the hook comes after it in the array and wins where
 * both set the same property.
 */
const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
});
