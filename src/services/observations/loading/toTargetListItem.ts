// Turns the configuration of a session's targets into rows of its list, without data yet.
import { isTaPromptingStepRulesEnabled } from '../../../ground/flags/combinedFlags';
import { isBehaviorTargetConfigured } from '../../../queries/carePlan/isBehaviorTargetConfigured';
import type { SessionBehaviorTarget, SessionSkillTarget } from '../../../queries/sessions/sessionTargets';
import { MEASURES, measureKindOfCode } from '../../../shared/measures/MEASURES';
import type { MeasureForm, MeasureKind, MeasureSettings } from '../../../shared/measures/Measure';
import type { TargetListItem } from '../TargetListItem';
import { observationCategoryForPhase } from '../targetRules';

/**
 * Each row starts from these values because sharedFields spreads them first. The null score means
 * nothing has been scored yet, which is different from a score of 0.
 */
const NO_DATA = {
  score: null,
  totalTrials: 0,
  correctTrials: 0,
  isMinimumTrialsMet: false,
  hasObservations: false,
} as const;

export function skillListItem(target: SessionSkillTarget): TargetListItem {
  const code = target.fomCode ?? '';
  // Prompting is stored as a number, and anything above 0 counts as on. Both measure lookups below
  // get these same settings, so the form and its detail come from the same kind.
  const settings = { ...target, isPrompting: target.isPromptingTarget > 0 };
  const formOfMeasureDetail = measureDetailForCode(code, settings);
  return {
    ...sharedFields(target),
    name: target.name || 'Unnamed Target',
    type: 'skill',
    goalName: target.carePlanTitle,
    domainName: target.domainName,
    subDomainName: target.subDomainName,
    formOfMeasure: formOfMeasureForCode(code, settings),
    formOfMeasureDetail,
    status: target.latestStatus ?? 'in-progress',
    isConfigured: target.isConfigured,
    minimumScore: target.minimumScore,
    taPrompting:
      formOfMeasureDetail === 'task_analysis' && settings.isPrompting && isTaPromptingStepRulesEnabled(),
    _carePlanTitle: target.carePlanTitle,
  };
}

/**
 * Empty names are skipped as well as null ones, so the objective's name can step in. The form is
 * read from the code alone, while the detail also takes the target's settings into account.
 */
export function behaviorListItem(target: SessionBehaviorTarget): TargetListItem {
  // Stands in for a null code only. It contains neither word that behaviorFormForCode searches
  // for, so the search can't turn it into a duration or a rate.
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

/**
 * Both callers spread this first, so a field of the same name that they set afterwards wins. Every
 * row gets sortOrder 0, which says nothing about its place yet. Without expectedTrials the minimum
 * is used: null with a minimum of 5 gives 5, but a stored 0 stays 0.
 */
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

/** How a target is measured; without a known code it is counted. */
export const measureDetailForCode = (code: string, settings?: MeasureSettings): MeasureKind =>
  measureKindOfCode(code, settings) ?? 'count';

/**
 * Goes through the detailed kind, so an unknown code ends up with the form that belongs to
 * 'count'.
 */
export const formOfMeasureForCode = (code: string, settings?: MeasureSettings): MeasureForm =>
  MEASURES[measureDetailForCode(code, settings)].form;

/** Of behaviours, a code that is not known may still say how they are measured. */
function behaviorFormForCode(code: string): MeasureForm {
  const form = formOfMeasureForCode(code);
  // An unknown code also arrives here as 'count', so only that result leads on to the search in
  // the text.
  if (form !== 'count') return form;
  // Case is ignored and a match anywhere is enough. Duration is tested first, so a text with both
  // words is a duration.
  if (/duration/i.test(code)) return 'duration';
  return /rate/i.test(code) ? 'rate' : 'count';
}
