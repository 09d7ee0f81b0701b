// When and by what the help of a prompted target fades.
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { ToggleSwitch } from '../../../../components/fields/ToggleSwitch';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { useExpandedField } from '../../../behaviors/configuration/useExpandedField';
import { OptionPickerField } from '../pickers/OptionPickerField';
import type { WorkflowForm } from './useWorkflowForm';
import { FADING_OPTIONS, isAcrossSessions, promptLevelLabel, STRATEGY_OPTIONS } from './workflowEdits';

/**
 * Upper limit of the prompt delay, in the seconds that the field's suffix shows.
 */
const MAX_DELAY_SECONDS = 60;

/**
 * Every field shows a value from the form and hands its edit straight back, so nothing entered
 * here is lost when a row disappears. The section stores nothing itself; that waits for the form's
 * save.
 */
export function FadingSection({ form }: { readonly form: WorkflowForm }) {
  // Each edit passes change a part with a single field, which leaves the other fields of the
  // workflow as they are.
  const { workflow, change } = form;
  // Read from the edited workflow, so the rows below appear and disappear as soon as another kind
  // of fading is picked.
  const fadesAcrossSessions = isAcrossSessions(workflow);
  // Both conditions are needed. Nothing here resets autoFade when the kind of fading changes, so
  // it can still be true while fading isn't across sessions, and the score and session rows would
  // then show without the switch that governs them.
  const fadesByItself = fadesAcrossSessions && workflow.autoFade;
  const palette = usePalette();
  // Rows get their expansion props by key, so each one needs a key of its own.
  const field = useExpandedField();
  // The rows built on OptionPickerField take their first option as soon as they are opened with a
  // null value. For "Active Prompt" this means that opening it while no level is active already
  // chooses the first one offered. Levels named "no", in any case, aren't offered; if such a level
  // is the active one, the row shows "Select" and opening it changes nothing.
  return (
    <FormSection title="PROMPT FADING">
      <OptionPickerField
        {...field.of('fading')}
        label="Prompts Fade"
        value={workflow.fadingId}
        options={FADING_OPTIONS}
        onChange={(fadingId) => change({ fadingId })}
      />
      <OptionPickerField
        {...field.of('strategy')}
        label="Strategy"
        value={workflow.strategyId}
        options={STRATEGY_OPTIONS}
        onChange={(strategyId) => change({ strategyId })}
      />
      <NumberStepper
        {...field.of('delay')}
        label="Prompt Delay"
        valueSuffix="s"
        max={MAX_DELAY_SECONDS}
        nullDefault={0}
        value={workflow.delaySeconds}
        onChange={(delaySeconds) => change({ delaySeconds })}
        theme={palette}
      />
      {fadesAcrossSessions ? (
        // One level holds for a whole session, until the scores allow the next.
        <OptionPickerField
          {...field.of('active')}
          label="Active Prompt"
          value={form.activeLevelId}
          options={form.levels
            .filter(({ name }) => name.toLowerCase() !== 'no')
            .map((level) => ({ label: promptLevelLabel(level), value: level.id }))}
          onChange={form.chooseActiveLevel}
        />
      ) : null}
      {fadesAcrossSessions ? (
        <ConfigurationRow
          label="Fade Automatically"
          trailingAccessory={
            <ToggleSwitch
              value={workflow.autoFade}
              onValueChange={(autoFade) => change({ autoFade })}
              accessibilityLabel="Automatic fading toggle"
            />
          }
        />
      ) : null}
      {fadesByItself ? (
        <NumberStepper
          {...field.of('score')}
          label="Minimum Score"
          valueSuffix="%"
          max={100}
          nullDefault={80}
          value={workflow.minimumScore}
          onChange={(minimumScore) => change({ minimumScore })}
          theme={palette}
        />
      ) : null}
      {fadesByItself ? (
        <NumberStepper
          {...field.of('sessions')}
          label="Consecutive Sessions"
          min={1}
          max={30}
          nullDefault={1}
          value={workflow.consecutiveSessions}
          onChange={(consecutiveSessions) => change({ consecutiveSessions })}
          theme={palette}
        />
      ) : null}
    </FormSection>
  );
}
