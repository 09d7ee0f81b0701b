// A target with everything that an entry made outside a session asks about it.

import { taTaughtSteps } from '../../../config/taskAnalysis';
import {
  loadTargetConfigurationForm,
  type TargetConfigurationForm,
} from '../../../queries/targetConfigurationForm';
import { isTaPromptingStepRulesEnabled } from '../../flags/combinedFlags';
import { addPromptWorkflow } from '../loading/addPromptWorkflow';
import { formOfMeasureForCode, measureDetailForCode } from '../loading/toTargetListItem';
import type { TargetListItem, TaskAnalysisStep } from '../TargetListItem';

/**
 * The list item together with the form that it was built from, so that a caller needs no second
 * load for settings that the item leaves out.
 */
export interface RecordableTarget {
  readonly target: TargetListItem;
  readonly form: TargetConfigurationForm;
}

/** Null for an unknown target. */
export async function loadRecordableTarget(targetId: string): Promise<RecordableTarget | null> {
  const form = await loadTargetConfigurationForm(targetId);
  if (!form) return null;
  const code = form.formOfMeasure ?? '';
  // Both measure lookups get the same options, so the form of measure and its detail can't be
  // derived from different settings.
  const options = { isPrompting: form.isPrompting, durationType: durationTypeOf(form.durationType) };
  const formOfMeasureDetail = measureDetailForCode(code, options);
  const steps = form.steps.map(
    ({ stepId, sequence, detailText }): TaskAnalysisStep => ({
      id: stepId,
      stepNumber: sequence ?? 0,
      description: detailText ?? '',
    }),
  );
  const taught = taTaughtSteps(steps, form.chaining, form.stepsTaught);
  // Without a session there are no entries to count, so totals, score and the minimum start out
  // empty. Rate period 1 means per hour; all else, null included, means per minute. `taAllSteps`
  // is present only when some steps are left out: with 3 of 5 steps taught, `taskAnalysisSteps`
  // holds 3 and `taAllSteps` holds 5.
  const target: TargetListItem = {
    id: form.id,
    name: form.name,
    type: 'skill',
    formOfMeasure: formOfMeasureForCode(code, options),
    formOfMeasureDetail,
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
    durationType: durationTypeOf(form.durationType),
    ratePeriod: form.ratePeriod === 1 ? 'perHour' : 'perMinute',
    taPrompting:
      formOfMeasureDetail === 'task_analysis' && form.isPrompting && isTaPromptingStepRulesEnabled(),
    taChaining: form.chaining,
    taskAnalysisSteps: taught,
    ...(taught.length < steps.length && { taAllSteps: steps }),
  };
  // The result of this call is not used, so what it adds reaches the caller only through this
  // `target` object. It has to finish before the return.
  await addPromptWorkflow([target]);
  return { target, form };
}

/**
 * Code 0 is a real choice, the average, so a plain truthiness test would lose it. Null and other
 * codes give null.
 */
function durationTypeOf(code: number | null) {
  if (code === 1) return 'TotalDuration';
  return code === 0 ? 'AverageDuration' : null;
}
