// Puts a learner's targets and behaviours on a sheet: in its order, each in the form in which its data are written down.
import type { SessionBehaviorTarget, SessionSkillTarget } from '../../../queries/sessions/sessionTargets';
import type { TargetStep } from '../../../queries/targets/targetDetails';
import { FORMS, measureFormOfCode } from '../../../shared/measures/MEASURES';
import type { MeasureForm } from '../../../shared/measures/Measure';
import type { PaperDataModel, PaperPromptTarget, PaperTargetGroup } from './paperDataModel';
import {
  paperDataPriorityCode,
  paperDataPriorityPlace,
  paperDataStatusCode,
  paperDataStatusLabel,
  paperDataStatusPlace,
} from './paperDataStatus';

/**
 * Turns targets, behaviours and steps that were already chosen into the plain object a sheet is
 * laid out from, without changing its input. The skills are sorted once and then split by written
 * form into four lists, so every list keeps the sheet's order and each skill lands in exactly one.
 * The split rests on the measure form found for a skill's code; sorting and output both take the
 * phase from the same label, so a target's place and its printed status agree. Missing texts
 * become empty strings in some lists and stay null in others, as the model's types ask.
 */
export interface PaperDataContent {
  readonly generatedAt: Date;
  /** As stored; a learner's sheet has none. */
  readonly sessionDate: string | null;
  readonly learnerName: string;
  readonly providerName: string | null;
  readonly skills: readonly SessionSkillTarget[];
  readonly behaviors: readonly SessionBehaviorTarget[];
  readonly steps: readonly TargetStep[];
}

/** The older option codes of forms that aren't written down as counts. */
const OLDER_CODES = new Map<string | null, MeasureForm>([
  ['862590002', 'prompt'],
  ['862590004', 'dtt'],
  ['862590005', 'taskAnalysis'],
]);

export function assemblePaperDataModel(content: PaperDataContent): PaperDataModel {
  const generatedAt = content.generatedAt.toISOString();
  // toSorted returns a new array, so the caller's readonly list stays as it was. Filtering keeps
  // this order, which is why the four lists need no sorting of their own.
  const skills = content.skills.toSorted(inSheetOrder);
  const written = (form: WrittenForm) => skills.filter((skill) => writtenForm(skill) === form);
  // Steps are matched by goal and keep the order in which they were passed in. A step without text
  // still yields an entry with an empty name, so the number of steps is right.
  const stepsOf = ({ goalId }: SessionSkillTarget) =>
    content.steps
      .filter((step) => step.goalId === goalId)
      .map(({ detailText }) => ({ Name: detailText ?? '' }));
  return {
    GenerationDateTime: generatedAt,
    DateOfSessionGeneratedFrom: content.sessionDate || generatedAt,
    ProviderName: content.providerName,
    LearnerInitials: learnerInitials(content.learnerName),
    DttTargets: written('trials').map((skill) => targetGroup(skill, [])),
    PromptTargets: written('prompts').map(promptTarget),
    TaskAnalysisTargets: written('steps').map((skill) => targetGroup(skill, stepsOf(skill))),
    SkillCountTargets: written('count').map((skill) => ({
      ...placeInPlan(skill),
      Instructions: skill.instructions,
    })),
    Behaviors: content.behaviors
      .toSorted((first, second) => first.behaviorName.localeCompare(second.behaviorName))
      .map(({ behaviorName, categoryName, topography }) => ({
        BehaviorName: behaviorName,
        CategoryName: categoryName ?? '',
        Topography: topography ?? '',
      })),
  };
}

/** The first letters of the first and the last name. */
export function learnerInitials(name: string): string {
  const parts = name.split(/\s+/).filter(Boolean);
  // Middle names drop out: "one two three" gives OT. A single name gives one letter and a blank
  // name gives an empty string.
  const ends = parts.length > 1 ? [parts[0], parts.at(-1)] : parts;
  return ends.map((part) => (part ?? '').charAt(0).toUpperCase()).join('');
}

/**
 * The older codes are asked only when the measure table doesn't know the code. The result is
 * undefined for a code that neither knows.
 */
const formOf = ({ fomCode }: Pick<SessionSkillTarget, 'fomCode'>): MeasureForm | undefined =>
  measureFormOfCode(fomCode) ?? OLDER_CODES.get(fomCode);

export const isTaskAnalysis = (skill: Pick<SessionSkillTarget, 'fomCode'>): boolean =>
  formOf(skill) === 'taskAnalysis';

type WrittenForm = 'trials' | 'prompts' | 'steps' | 'count';

function writtenForm(skill: SessionSkillTarget): WrittenForm {
  const form = formOf(skill);
  // An unknown form must be caught before FORMS is indexed with it. It is written down as a count,
  // like each form whose unit isn't a percentage.
  if (!form || FORMS[form].unit !== 'percent') return 'count';
  // Asked before prompting, so a task analysis keeps its steps even when isPromptingTarget is
  // above 0.
  if (form === 'taskAnalysis') return 'steps';
  return form === 'prompt' || skill.isPromptingTarget > 0 ? 'prompts' : 'trials';
}

const statusOf = ({ latestStatus, achievementStatusId }: SessionSkillTarget) =>
  paperDataStatusLabel(latestStatus, achievementStatusId);

function inSheetOrder(first: SessionSkillTarget, second: SessionSkillTarget): number {
  const byText = (read: (skill: SessionSkillTarget) => string | null) =>
    (read(first) ?? '').localeCompare(read(second) ?? '');
  // Each criterion counts only when all before it differ by 0. Baseline (place 0) against Active
  // (place 1) gives -1 and settles the order, whatever the priorities and names say.
  return (
    paperDataStatusPlace(statusOf(first)) - paperDataStatusPlace(statusOf(second)) ||
    paperDataPriorityPlace(first.priorityCode) - paperDataPriorityPlace(second.priorityCode) ||
    byText(({ domainName }) => domainName) ||
    byText(({ subDomainName }) => subDomainName) ||
    byText(({ goalName }) => goalName) ||
    byText(({ name }) => name)
  );
}

/**
 * The caller supplies the steps, because trial targets share this shape but carry an empty list.
 */
function targetGroup(skill: SessionSkillTarget, steps: { Name: string }[]): PaperTargetGroup {
  return {
    DomainName: skill.domainName,
    SubDomainName: skill.subDomainName ?? '',
    GoalName: skill.goalName ?? '',
    GoalTarget: {
      DiscriminativeStimulus: skill.sdInstructions ?? '',
      ExpectedTrials: skill.expectedTrials,
      MinimumTrials: skill.minTrials,
      GoalPriority: paperDataPriorityCode(skill.priorityCode),
      GoalStatus: paperDataStatusCode(statusOf(skill)),
      Instructions: skill.instructions ?? '',
      Name: skill.name,
      RequiredMaterials: skill.requiredMaterial ?? '',
      Steps: steps,
    },
  };
}

const promptTarget = (skill: SessionSkillTarget): PaperPromptTarget => ({
  ...placeInPlan(skill),
  DiscriminativeStimulus: skill.sdInstructions,
  Instructions: skill.instructions,
  RequiredMaterials: skill.requiredMaterial,
  ExpectedTrials: skill.expectedTrials,
  MinimumTrials: skill.minTrials,
});

const placeInPlan = (skill: SessionSkillTarget) => ({
  TargetStatusAndPriority: {
    Status: paperDataStatusCode(statusOf(skill)),
    Priority: paperDataPriorityCode(skill.priorityCode),
  },
  TargetBreadcrumb: {
    Domain: skill.domainName,
    Subdomain: skill.subDomainName ?? '',
    GoalName: skill.goalName ?? '',
    TargetName: skill.name,
  },
});
