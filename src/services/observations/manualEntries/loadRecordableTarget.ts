// A target with everything that an entry made outside a session asks about it.

import { BASELINE_DTT_OBSERVATION_CATEGORY_ID } from '../../../config/clinicalIds';
import { TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT, taTaughtSteps } from '../../../config/taskAnalysis';
import { isTaPromptingStepRulesEnabled } from '../../../ground/flags/combinedFlags';
import {
  loadTargetConfigurationForm,
  type TargetConfigurationForm,
} from '../../../queries/targets/targetConfigurationForm';
import { measureKindOfForm } from '../../../shared/measures/MEASURES';
import type { RecordedForm } from '../../../shared/measures/Measure';
import { durationTypeOf } from '../../../shared/time/durations';
import { addPromptWorkflow } from '../loading/addPromptWorkflow';
import type { TargetListItem } from '../TargetListItem';
import { numberedSteps } from '../taskAnalysisSteps';

export interface RecordableTarget {
  readonly target: TargetListItem;
  readonly form: TargetConfigurationForm;
}

/** Null for an unknown target. Stored data keep the form in which they were taken. The category is that of the phase in which data are recorded. */
export async function loadRecordableTarget(
  targetId: string,
  formOfMeasure: RecordedForm,
  categoryInAnyCase: string | null,
): Promise<RecordableTarget | null> {
  const categoryId = categoryInAnyCase?.toLowerCase() ?? null;
  const form = await loadTargetConfigurationForm(targetId);
  if (!form) return null;
  const durationType = durationTypeOf(form.durationType);
  // A rate that is entered by hand has a time of its own, never that of a session.
  const formOfMeasureDetail = measureKindOfForm(formOfMeasure, { durationType });
  const steps = numberedSteps(form.steps);
  // In baseline the learner tries the whole chain.
  const isBaseline = categoryId === BASELINE_DTT_OBSERVATION_CATEGORY_ID;
  const taught = isBaseline ? steps : taTaughtSteps(steps, form.chaining, form.stepsTaught);
  const target: TargetListItem = {
    id: form.id,
    name: form.name,
    type: 'skill',
    formOfMeasure,
    formOfMeasureDetail,
    observationCategoryId: categoryId,
    status: form.lifecycleStatus,
    achievementStatusId: form.achievementStatusId,
    sortOrder: 0,
    totalTrials: 0,
    correctTrials: 0,
    score: null,
    hasObservations: false,
    isMinimumTrialsMet: false,
    minTrials: form.minimumTrials,
    expectedTrials: form.expectedTrials,
    durationType,
    ratePeriod: form.ratePeriod === 1 ? 'perHour' : 'perMinute',
    taPrompting: formOfMeasure === 'taskAnalysis' && form.isPrompting && isTaPromptingStepRulesEnabled(),
    taChaining: form.chaining,
    taStopAtFirstIncorrect: form.baselineProbe === TA_BASELINE_PROBE_STOP_AT_FIRST_INCORRECT,
    taskAnalysisSteps: taught,
    ...(taught.length < steps.length && { taAllSteps: steps }),
  };
  await addPromptWorkflow([target]);
  return { target, form };
}
