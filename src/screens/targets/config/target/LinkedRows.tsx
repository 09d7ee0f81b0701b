// Rows that lead to settings with screens of their own. Those belong to the target as it is stored, so that a new form of
// measure is saved before its own settings open.
import { useNavigation } from '@react-navigation/native';
import { TA_CHAINING_LABELS } from '../../../../config/taskAnalysis';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import type { TargetForm } from './useTargetForm';

interface LinkedRowProps {
  readonly form: TargetForm;
}

const SAVE_FIRST = 'Save first';

/**
 * False from the moment another measure is picked until it is saved. Picking the stored measure
 * again makes it true without a save, as only the two values are compared.
 */
const isStoredMeasure = ({ saved, values }: TargetForm): boolean =>
  values.formOfMeasure === saved.form.formOfMeasure;

export function StepsRow({ form }: LinkedRowProps) {
  const { id, steps, chaining, stepsTaught } = form.saved.form;
  const navigation = useNavigation<CarePlanNavigation>();
  const canOpen = isStoredMeasure(form);
  // Those who can't edit get the steps written out in place of a link. The chaining label comes
  // first and the steps are numbered from 1, as in "1. Wash hands"; a step without text keeps its
  // number, so that the count stays right.
  if (!form.isEditable) {
    const lines = steps.map(({ detailText }, index) => `${index + 1}. ${detailText ?? ''}`);
    const value = [TA_CHAINING_LABELS[chaining], ...lines].join('\n');
    return <ConfigurationRow label="Steps" value={value} valueFlex alignTop />;
  }
  return (
    <ConfigurationRow
      label="Steps"
      value={canOpen ? `${steps.length} · ${TA_CHAINING_LABELS[chaining] ?? ''}` : SAVE_FIRST}
      disabled={!canOpen}
      onPress={() =>
        navigation.navigate('TaskAnalysisStepsConfig', {
          targetId: id,
          chaining,
          stepsTaught: stepsTaught ?? undefined,
          hasData: form.hasData,
        })
      }
    />
  );
}

/**
 * For those who can't edit, this row stays in place but disabled, and its value still tells
 * whether a workflow is configured. The value is read from the stored form, so it can't speak for
 * a measure that was just picked; "Save first" stands there instead.
 */
export function PromptingRow({ form }: LinkedRowProps) {
  const { id: targetId, isPrompting } = form.saved.form;
  const navigation = useNavigation<CarePlanNavigation>();
  const canOpen = isStoredMeasure(form);
  return (
    <ConfigurationRow
      label="Prompting Workflow"
      value={canOpen ? (isPrompting ? 'Configured' : 'Not configured') : SAVE_FIRST}
      disabled={!form.isEditable || !canOpen}
      onPress={() => navigation.navigate('PromptingWorkflowConfig', { targetId })}
    />
  );
}
