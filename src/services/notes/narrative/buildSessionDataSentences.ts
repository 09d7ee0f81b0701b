// Turns what was recorded and ticked in a session into the sentences of its narrative, one text for each session data
// item. A note without a template prints them one after another; a configured template prints them in its fields.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { CategorizedInsight } from '../insights/CategorizedInsight';
import type { NoteTemplateType } from '../template/noteTemplateType';
import { checklistItemNarrative } from './checklistItemNarrative';
import { isChecked } from './checklistSentences';
import { INSIGHT_CATEGORY_LABELS, SCORE_INSIGHT_CATEGORIES } from './insightCategories';
import type { AdditionalActivity, NoteChecklistItem, ParticipantEntry } from './noteFormTypes';
import { isContactParticipantId } from './participantIds';
import type { SessionDataSentences } from './sessionDataSentences';
import { CARE_PLAN_UPDATES_ID, CURRENT_PROGRESS_ID } from './supervisionNarrative';
import { joinWithAnd, withFinalPeriod } from './textRules';

export interface NamedTechnique {
  readonly id: string;
  readonly name: string;
}

type DataItem = keyof typeof SESSION_DATA_ITEMS;
type ItemTexts = Partial<Record<DataItem, string>>;

/**
 * Which fields are read depends on templateType; buildSessionDataSentences takes one of two
 * separate paths.
 */
export interface NarrativeSources {
  readonly templateType: NoteTemplateType;
  readonly participants: readonly ParticipantEntry[];

  /** These two tell nothing in a direct treatment. */
  readonly checklistItems: readonly NoteChecklistItem[];
  readonly additionalActivities: readonly AdditionalActivity[];

  /** These tell nothing elsewhere. */
  readonly techniques: readonly NamedTechnique[];
  readonly selectedTechniqueIds: readonly string[];
  readonly insights: readonly CategorizedInsight[];
  /** How many skill targets the session lists. */
  readonly skillTargetCount?: number;
  /** The target comments that were marked for the narrative. */
  readonly includedComments?: readonly string[];
}

/**
 * The texts are first gathered under the names of the data items and only then filed under their
 * codes, so the helpers below needn't know the codes.
 */
export function buildSessionDataSentences(sources: NarrativeSources): SessionDataSentences {
  const { templateType, participants, insights } = sources;
  const isDirectTreatment = templateType === 'directTreatment';
  const texts: ItemTexts = isDirectTreatment
    ? {
        ...treatmentParticipants(participants),
        ...skillTexts(insights, sources.skillTargetCount),
        interventionTechniques: techniquesText(sources),
        problemBehaviors: problemBehaviorsText(insights),
        targetComments: commentsText(sources.includedComments),
        sessionInsights: scoresText(insights),
      }
    : {
        ...sessionParticipants(participants),
        sessionSummaryChecklist: checklistText(sources),
      };
  // Helpers answer with an empty text, or leave the item out, when there is nothing to tell. Both
  // are dropped here, so a code that is present in byCode has a text to print.
  const spoken = Object.entries(texts).filter(([, text]) => text);
  return {
    byCode: Object.fromEntries(spoken.map(([item, text]) => [SESSION_DATA_ITEMS[item as DataItem], text])),
    separator: isDirectTreatment ? '\n' : '\n\n',
  };
}

const plural = (count: number): string => (count === 1 ? '' : 's');

// --- Participants -----------------------------------------------------------------------------------

function presentNames(participants: readonly ParticipantEntry[]): string {
  // Entries that are unticked or have a blank name are left out. If nobody remains, both callers
  // tell nothing about participants.
  return joinWithAnd(
    participants.filter(({ checked, name }) => checked && name.trim()).map(({ name }) => name),
  );
}

function treatmentParticipants(participants: readonly ParticipantEntry[]): ItemTexts {
  const names = presentNames(participants);
  if (!names) return {};
  // Roles read with an article, as in "The Learner participated in this session."; people's names
  // do without it in participantContacts.
  const participantRoles = `The ${names} participated in this session.`;
  const namesPeople = participants.some(({ id }) => isContactParticipantId(id));
  return {
    participantRoles,
    participantContacts: namesPeople ? `${names} participated in this session.` : participantRoles,
  };
}

function sessionParticipants(participants: readonly ParticipantEntry[]): ItemTexts {
  const names = presentNames(participants);
  if (!names) return {};
  const text = `Session Participants: ${withFinalPeriod(names.trimEnd())}`;
  // Outside direct treatment both items carry the same text, so a template may use either.
  return { participantRoles: text, participantContacts: text };
}

// --- Direct treatment -------------------------------------------------------------------------------

function skillTexts(insights: readonly CategorizedInsight[], listedTargets = 0): ItemTexts {
  // An insight counts as a skill unless its status is 'behavior', so one without a status counts
  // too.
  const skills = insights.filter(({ targetStatus }) => targetStatus !== 'behavior');
  if (skills.length === 0) return {};
  // A missing or zero count falls back to the insights themselves. Three skills with 8 listed
  // targets give "3 out of 8", without a count "3 out of 3".
  const total = listedTargets > 0 ? listedTargets : skills.length;
  // Insights without a subdomain add nothing, and each area is named once, in the order of its
  // first insight.
  const areas = [...new Set(skills.flatMap(({ subdomain }) => subdomain || []))];
  return {
    skillTargetCount: `${skills.length} out of ${total} skill acquisition targets were addressed.`,
    skillAreas:
      areas.length > 0
        ? `We addressed skills in the following area${plural(areas.length)}: ${joinWithAnd(areas)}.`
        : '',
  };
}

function techniquesText({ techniques, selectedTechniqueIds }: NarrativeSources): string {
  // The names follow the order of the techniques, not the order of selection, and a selected id
  // that no technique has is passed over.
  const names = techniques.filter(({ id }) => selectedTechniqueIds.includes(id)).map(({ name }) => name);
  if (names.length === 0) return '';
  return `Intervention techniques used during the session included: ${joinWithAnd(names)}.`;
}

function problemBehaviorsText(insights: readonly CategorizedInsight[]): string {
  // Goes by the category, while skillTexts goes by targetStatus; the two fields are read
  // independently.
  const behaviors = insights.filter(({ category }) => category === 'problemBehavior');
  // Repeated names count once, and both the number and the grammar follow the distinct names: two
  // insights for one behavior still give "1 problem behavior posed as a barrier".
  const names = [...new Set(behaviors.map(({ name }) => name))];
  if (names.length === 0) return '';
  const barriers = names.length === 1 ? 'a barrier' : 'barriers';
  const subject = `${names.length} problem behavior${plural(names.length)}`;
  return `${subject} posed as ${barriers} to treatment during the session: ${joinWithAnd(names)}.`;
}

/**
 * Each comment takes a line of its own and is closed as a sentence; those that come out empty
 * leave no blank line.
 */
const commentsText = (comments: readonly string[] = []): string =>
  comments
    .map((comment) => withFinalPeriod(comment.trim()))
    .filter(Boolean)
    .join('\n');

/**
 * One line for improving scores and one for regressing scores, in that order; incomplete ones are
 * not told here. A category without insights gets no line.
 */
function scoresText(insights: readonly CategorizedInsight[]): string {
  const lines = SCORE_INSIGHT_CATEGORIES.map((category) => {
    // Unlike the problem behaviors, insights that share a name are all listed, since each has its
    // own score.
    const entries = insights
      .filter((insight) => insight.category === category)
      .map(({ name, scoreString }) => `${name} (${scoreString})`);
    return entries.length > 0 ? `${INSIGHT_CATEGORY_LABELS[category]}: ${entries.join(', ')}.` : '';
  });
  return lines.filter(Boolean).join('\n');
}

// --- Other kinds of session -------------------------------------------------------------------------

function checklistText({ templateType, checklistItems, additionalActivities }: NarrativeSources): string {
  // Only supervision leaves these two items out; in any other session they are told like the rest
  // of the checklist.
  const isToldElsewhere = ({ id }: NoteChecklistItem) =>
    templateType === 'supervision' && (id === CARE_PLAN_UPDATES_ID || id === CURRENT_PROGRESS_ID);
  // Checklist items come first, each with what is ticked beneath it, then the additional
  // activities, which are just their label as a sentence.
  const entries = [
    ...checklistItems
      .filter((item) => item.checked && !isToldElsewhere(item))
      .map((item) => checklistItemNarrative(item, templateType)),
    ...additionalActivities.filter(isChecked).map(({ label }) => withFinalPeriod(label)),
  ];
  // An item can take several lines, so a blank line is what sets one entry apart from the next.
  return entries.filter(Boolean).join('\n\n');
}
