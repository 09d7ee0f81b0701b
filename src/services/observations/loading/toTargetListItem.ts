// Turns the configuration of a session's targets into rows of its list, without data yet.
import { ABC_OBSERVATION_FOM_CODE } from '../../../config/codeSystems';
import { isTaPromptingStepRulesEnabled } from '../../../ground/flags/combinedFlags';
import { isBehaviorTargetConfigured } from '../../../queries/carePlan/isBehaviorTargetConfigured';
import type { SessionBehaviorTarget, SessionSkillTarget } from '../../../queries/sessions/sessionTargets';
import { toDurationMeasureDetail } from '../../../shared/time/durations';
import { ABC_MEASURE_DETAIL, ABC_MEASURE_KIND } from '../abcMeasureRules';
import type { MeasureDetail } from '../scores';
import type { DataCollectionForm, TargetListItem } from '../TargetListItem';
import { observationCategoryForPhase } from '../targetRules';

interface MeasureOptions {
  /** Prompt fading is configured. */
  readonly isPrompting?: boolean;
  readonly durationType?: string | null;
  readonly isRateSessionDuration?: boolean;
}

const NO_DATA = {
  score: null,
  totalTrials: 0,
  correctTrials: 0,
  isMinimumTrialsMet: false,
  hasObservations: false,
} as const;

export function skillListItem(target: SessionSkillTarget): TargetListItem {
  const code = target.fomCode ?? '';
  const options = { ...target, isPrompting: target.isPromptingTarget > 0 };
  const formOfMeasureDetail = measureDetailForCode(code, options);
  return {
    ...sharedFields(target),
    name: target.name || 'Unnamed Target',
    type: 'skill',
    goalName: target.carePlanTitle,
    domainName: target.domainName,
    subDomainName: target.subDomainName,
    formOfMeasure: formOfMeasureForCode(code, options),
    formOfMeasureDetail,
    status: target.latestStatus ?? 'in-progress',
    isConfigured: target.isConfigured,
    minimumScore: target.minimumScore,
    taPrompting:
      formOfMeasureDetail === 'task_analysis' && options.isPrompting && isTaPromptingStepRulesEnabled(),
    _carePlanTitle: target.carePlanTitle,
  };
}

export function behaviorListItem(target: SessionBehaviorTarget): TargetListItem {
  const code = target.fomCode ?? 'Count';
  return {
    ...sharedFields(target),
    name: target.behaviorName || target.objectiveName || 'Unnamed Behavior',
    type: 'behavior',
    goalName: target.objectiveName,
    domainName: target.categoryName,
    formOfMeasure: behaviorFormForCode(code),
    formOfMeasureDetail: measureDetailForCode(code, target),
    status: target.latestStatus ?? 'Active',
    isConfigured: isBehaviorTargetConfigured(target),
    topography: target.topography,
    antecedentIntervention: target.antecedentIntervention,
    consequentialIntervention: target.consequentialIntervention,
  };
}

function sharedFields(target: SessionSkillTarget | SessionBehaviorTarget) {
  return {
    ...NO_DATA,
    id: target.goalId,
    achievementStatusId: target.achievementStatusId,
    createdAfterSession: target.createdAfterSession,
    observationCategoryId: observationCategoryForPhase(target.latestStatus, target.achievementStatusId),
    sortOrder: 0,
    sdInstructions: target.sdInstructions,
    instructions: target.instructions,
    requiredMaterial: target.requiredMaterial,
    minTrials: target.minTrials,
    expectedTrials: target.expectedTrials ?? target.minTrials,
    consecutiveSessions: target.consecutiveSessions,
    durationType: target.durationType,
    observationPeriodSeconds: target.observationPeriodSeconds,
    ratePeriod: target.ratePeriod,
    isRateSessionDuration: target.isRateSessionDuration,
    maxCount: target.maxCount,
    maxDuration: target.maxDuration,
    maxRatePerSession: target.maxRatePerSession,
    activePromptLevelId: target.activePromptLevelId,
    _priorityCode: target.priorityCode,
  };
}

export function formOfMeasureForCode(code: string, { isPrompting }: MeasureOptions = {}): DataCollectionForm {
  switch (code) {
    case 'DTT':
      return isPrompting ? 'prompt' : 'dtt';
    case 'TaskAnalysis':
      return 'taskAnalysis';
    case 'SkillAcquisitionDuration':
    case 'Duration':
      return 'duration';
    case 'SkillAcquisitionRate':
    case 'Rate':
      return 'rate';
    case ABC_OBSERVATION_FOM_CODE:
      return ABC_MEASURE_KIND;
    default:
      return 'count';
  }
}

export function measureDetailForCode(code: string, options: MeasureOptions = {}): MeasureDetail {
  switch (formOfMeasureForCode(code, options)) {
    case 'dtt':
      return 'dtt';
    case 'prompt':
      return 'dtt_prompting';
    case 'taskAnalysis':
      return 'task_analysis';
    case 'duration':
      return toDurationMeasureDetail(options.durationType) ?? 'duration_average';
    case 'rate':
      return options.isRateSessionDuration ? 'rate_session_duration' : 'rate_observation_period';
    case ABC_MEASURE_KIND:
      return ABC_MEASURE_DETAIL;
    default:
      return 'count';
  }
}

/** Of behaviours, a code that is not known may still say how they are measured. */
function behaviorFormForCode(code: string): DataCollectionForm {
  const form = formOfMeasureForCode(code);
  if (form !== 'count') return form;
  if (/duration/i.test(code)) return 'duration';
  return /rate/i.test(code) ? 'rate' : 'count';
}
