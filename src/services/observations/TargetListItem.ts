// One row of a session's list of targets: a skill target or a behaviour objective with everything that data entry asks
// about it and the totals of what was collected in the session, or the header above a group of them.
import type { MeasureForm, MeasureKind } from '../../shared/measures/Measure';
import type { OrderedPromptLevel } from '../../shared/targets/promptLevels';
import type { RatePeriod } from '../../shared/targets/rates';
import type { DurationType } from '../../shared/time/durations';

export interface CollectionPromptLevel extends OrderedPromptLevel {
  abbreviation: string;
  description?: string | null;
  /** A trial at this level counts as correct. */
  isIndependent: boolean;
  backgroundColor: string;
  foregroundColor: string;
}

export interface TaskAnalysisStep {
  /** The target's detail row that defines the step. */
  readonly id: string;
  readonly stepNumber: number;
  readonly description: string;
}

/** What decides how the answers of a task analysis are taken. */
export interface TaScoringSettings {
  taAnyOrder?: boolean;
  /** A chaining code. */
  taChaining?: number;
  taStopAtFirstIncorrect?: boolean;
  /** The phase that new data points are recorded in. */
  observationCategoryId?: string | null;
}

/** What was collected for the target in the session. */
export interface SessionSummary {
  totalTrials: number;
  correctTrials: number;
  /** Percent, milliseconds or a rate, by the form of measure. */
  score: number | null;
  /** The last answer, as shown. */
  lastResponse?: string;
  hasObservations: boolean;
  isMinimumTrialsMet: boolean;
  /** Somebody stated that nothing happened. */
  confirmedZero?: boolean;
  /** Of skill targets: there are entries. */
  hasComponentData?: boolean;
  /** Of skill targets: a stored count of zero. */
  hasExplicitZero?: boolean;
}

export interface PromptingFields {
  /** Those offered in the session, in order. */
  promptLevels?: CollectionPromptLevel[];
  /** The target's own. */
  definedPromptLevels?: CollectionPromptLevel[];
  promptFadingLabel?: string;
  promptFadingCodeId?: string;
  isPromptAcrossSessions?: boolean;
  promptStrategyLabel?: string;
  promptStrategyCodeId?: string;
  promptDelaySeconds?: number;
  activePromptLevelId?: string | null;
  activePromptLevelName?: string;
}

export interface TargetListItem extends SessionSummary, TaScoringSettings, PromptingFields {
  /** A goal: the skill target or the behaviour's objective. */
  readonly id: string;
  readonly name: string;
  readonly type: 'skill' | 'behavior';
  goalName?: string | null;
  domainName?: string | null;
  subDomainName?: string | null;
  formOfMeasure: MeasureForm;
  formOfMeasureDetail: MeasureKind;
  /** The lifecycle status at the session's time. */
  status: string;
  achievementStatusId?: string | null;
  isConfigured?: boolean;
  createdAfterSession?: boolean;
  sortOrder: number;

  sdInstructions?: string | null;
  instructions?: string | null;
  requiredMaterial?: string | null;
  interventionTechniques?: string;
  targetDefinition?: string | null;
  topography?: string | null;
  antecedentIntervention?: string | null;
  consequentialIntervention?: string | null;

  minTrials?: number | null;
  expectedTrials?: number | null;
  consecutiveSessions?: number | null;
  minimumScore?: number | null;
  durationType?: DurationType | null;
  ratePeriod?: RatePeriod | null;
  isRateSessionDuration?: boolean;
  observationPeriodSeconds?: number | null;
  maxCount?: number | null;
  /** Seconds. */
  maxDuration?: number | null;
  maxRatePerSession?: number | null;

  /** Answers of steps carry a prompt level. */
  taPrompting?: boolean;
  /** Those of the session: of a chained task the taught ones. */
  taskAnalysisSteps?: TaskAnalysisStep[];
  /** Only when the session shows fewer. */
  taAllSteps?: TaskAnalysisStep[];

  /** For the order of the list. */
  _priorityCode?: string | null;
  _carePlanTitle?: string | null;
}

/** What decides how the data points of a target are stored. */
export type MeasuredTarget = Pick<
  TargetListItem,
  'id' | 'formOfMeasureDetail' | 'durationType' | 'ratePeriod' | 'observationCategoryId'
>;

export interface GroupHeaderItem {
  readonly id: string;
  readonly title: string;
  readonly subtitle?: string;
  readonly subDomainLabel?: string;
  readonly type: 'header' | 'behaviors_header';
  /** A header before it shows the same title. */
  readonly hideTitle: boolean;
}

export type SessionListItem = GroupHeaderItem | TargetListItem;

export function isTarget(item: SessionListItem): item is TargetListItem {
  return 'formOfMeasure' in item;
}

export function isGroup(item: SessionListItem): item is GroupHeaderItem {
  return item.type === 'header' || item.type === 'behaviors_header';
}

/**
 * How a target is set up: that follows a supervisor's changes also while it is open, but for its answers. The steps of a
 * task analysis don't, as the trials of the session were begun with them.
 */
export type FollowedSettings = Omit<
  TargetListItem,
  keyof SessionSummary | 'taskAnalysisSteps' | 'taAllSteps'
>;

export function followedSettings(target: TargetListItem): FollowedSettings {
  const { taskAnalysisSteps, taAllSteps, ...others } = target;
  const { totalTrials, correctTrials, score, lastResponse, hasObservations, ...unscored } = others;
  const { isMinimumTrialsMet, confirmedZero, hasComponentData, hasExplicitZero, ...settings } = unscored;
  return settings;
}
