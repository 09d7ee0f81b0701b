// What the narrative of a supervision says about the two items that are told together with what is ticked beneath them:
// the analysis of the learner's data, and the direct observation of the learner.
import {
  checkedListEntries,
  isChecked,
  itemFreeText,
  labelledSentence,
  listedItemSentence,
  listUnder,
  typedText,
} from './checklistSentences';
import type { NoteChecklistItem } from './noteFormTypes';
import { withFinalPeriod } from './textRules';

/** Ids of checklist items. */
export const CARE_PLAN_ANALYSIS_ID = 'sup-3';
/**
 * These ids tie the children of an item to the phrases below. Changing one makes its child count
 * as unticked.
 */
export const CARE_PLAN_UPDATES_ID = 'sup-4';
export const CURRENT_PROGRESS_ID = 'sup-5';
export const DIRECT_OBSERVATION_ID = 'sup-6';
const PROBED_SKILLS_ID = 'sup-7';
const SKILL_ACQUISITION_ID = 'sup-8';
const BEHAVIOR_REDUCTION_ID = 'sup-9';

const UNNAMED_LEARNER = 'the student';
const SKILLS = 'Observed and supported skill acquisition';
const BEHAVIORS = 'Observed and supported behavior reduction';
const BOTH = 'Observed and supported skill acquisition and behavior reduction';

/**
 * Ticked updates replace the plain opening, and text typed on the analysis itself is then not
 * told. Progress and the user's own entries follow on separate lines.
 */
export function carePlanAnalysisNarrative(item: NoteChecklistItem): string {
  // The name comes from the label, so a reworded label yields "the student".
  const name = /Analyzed data in (.+?)'s care plan/.exec(item.label)?.[1] ?? UNNAMED_LEARNER;
  const updates = checkedChild(item, CARE_PLAN_UPDATES_ID);
  const progress = checkedChild(item, CURRENT_PROGRESS_ID);
  const lines = [
    updates
      ? listedItemSentence(`Analyzed data and made updates to ${name}'s care plan`, updates)
      : labelledSentence(`Analyzed data in ${name}'s care plan`, typedText(item)),
  ];
  if (progress) lines.push(listedItemSentence(`Evaluated ${name}'s current progress`, progress));
  return [...lines, ...typedEntries(item)].join('\n');
}

/**
 * Chooses between telling the ticked children alone and putting the lead before them; the branches
 * run from the most specific case to the most general.
 */
export function directObservationNarrative(item: NoteChecklistItem): string {
  const name = /Observed and supported (.+?) directly/.exec(item.label)?.[1] ?? UNNAMED_LEARNER;
  const lead = `Observed and supported ${name} directly`;
  const probed = checkedChild(item, PROBED_SKILLS_ID);
  const skills = checkedChild(item, SKILL_ACQUISITION_ID);
  const behaviors = checkedChild(item, BEHAVIOR_REDUCTION_ID);
  const others = typedEntries(item);
  const isObserved = Boolean(skills ?? behaviors);
  if (!probed && !isObserved && others.length === 0) return `${lead}.`;

  const isDetailed = hasDetails(skills) || hasDetails(behaviors);
  const probeText = typedText(probed);
  // Empty when neither skills nor behaviors are ticked.
  const details = observedLines(skills, behaviors);
  // With no details anywhere, probe and observation merge into one sentence, which needs the lead
  // only if typed entries follow.
  if (probed && !probeText && isObserved && !isDetailed) {
    const probedToo = `Probed skills, ${observedPhrase(skills, behaviors)}.`;
    return others.length > 0 ? [`${lead}. ${probedToo}`, ...others].join('\n') : probedToo;
  }
  if (probed) {
    return [`${lead}. ${labelledSentence('Probed skills', probeText)}`, ...details, ...others].join('\n');
  }
  // Without a probe or typed entries something must have been observed, or the first return would
  // have applied, so details has a line here.
  if (others.length === 0) return details.join('\n');
  // The first detail shares the lead's line; with typed entries alone the lead stands by itself.
  const [first, ...rest] = details;
  return [first ? `${lead}. ${first}` : `${lead}.`, ...rest, ...others].join('\n');
}

/**
 * An unticked child is treated like an absent one, so its text and list are ignored.
 */
const checkedChild = (item: NoteChecklistItem, id: string): NoteChecklistItem | undefined =>
  item.children?.find((child) => child.id === id && child.checked);

const typedEntries = ({ userAddedChildren = [] }: NoteChecklistItem): string[] =>
  userAddedChildren.filter(isChecked).map(({ label }) => withFinalPeriod(label.trim()));

const hasDetails = (item: NoteChecklistItem | undefined): boolean =>
  Boolean(itemFreeText(item)) || checkedListEntries(item).length > 0;

function observedPhrase(
  skills: NoteChecklistItem | undefined,
  behaviors: NoteChecklistItem | undefined,
): string {
  // Expects at least one of the two to be ticked; with neither it would name behavior reduction.
  const observed = skills && behaviors ? BOTH : skills ? SKILLS : BEHAVIORS;
  return observed.charAt(0).toLowerCase() + observed.slice(1);
}

function observedLines(
  skills: NoteChecklistItem | undefined,
  behaviors: NoteChecklistItem | undefined,
): string[] {
  const skillLine = skills && listedItemSentence(SKILLS, skills);
  const behaviorLine = behaviors && listedItemSentence(BEHAVIORS, behaviors);
  // With at most one of them ticked there is nothing to merge.
  if (!skillLine || !behaviorLine) return [skillLine, behaviorLine].filter((line) => line !== undefined);

  const skillList = checkedListEntries(skills);
  const behaviorList = checkedListEntries(behaviors);
  if (!hasDetails(skills) && !hasDetails(behaviors)) return [`${BOTH}.`];
  // Two lists share one heading, skills first. If only one side has a list, or the details are
  // free text, each keeps its own line.
  if (skillList.length > 0 && behaviorList.length > 0) {
    return [listUnder(`${BOTH}:`, [...skillList, ...behaviorList])];
  }
  return [skillLine, behaviorLine];
}
