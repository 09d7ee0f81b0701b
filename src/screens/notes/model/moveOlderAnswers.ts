// Moves what was written in a form without template into the one that is shown now, so that nothing of it is left behind.
import { type NoteResponses, responseText } from '../../../services/notes/fields/noteResponses';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import { isConfigurableTemplateType } from '../../../services/notes/template/resolveNoteTemplate';
import type { NoteAnswers, NoteView } from './NoteState';
import { CARRIED_NOTES_KEY, findNotesSection, inOrder } from './noteSections';

type MovedAnswers = Pick<
  NoteAnswers,
  'narrativeText' | 'responses' | 'settingEvents' | 'preferences' | 'barriersAnswer' | 'barriersText'
>;

/**
 * Here key names the older answer, systemKey the section it belongs to, and title the label it
 * gets where no fitting field exists. Texts are appended in this order.
 */
const OLDER_TEXTS = [
  { key: 'settingEvents', systemKey: 'settingEvents', title: 'Setting Events' },
  { key: 'preferences', systemKey: 'preferencesReinforcers', title: 'Preferences and Reinforcers' },
  { key: 'barriersText', systemKey: 'barriers', title: 'Barriers to Treatment' },
] as const;

/**
 * Spread over the answers once their contents were moved, so that a later pass finds nothing to
 * append a second time.
 */
const NOTHING_OLDER = { settingEvents: '', preferences: '', barriersAnswer: null, barriersText: '' } as const;

export function moveOlderAnswers<Answers extends MovedAnswers>(answers: Answers, view: NoteView): Answers {
  const { mode, templateType, template, isTemplateMissing, isTemplatePinned } = view;
  if (mode !== 'noteForm' || !isConfigurableTemplateType(templateType)) return answers;
  if (isTemplateMissing) {
    return { ...answers, ...NOTHING_OLDER, narrativeText: gatherInText(answers) };
  }
  if (!template) return answers;
  const { sections } = template;
  const responses = moveIntoFields(answers, sections);
  // The narrative stays in place under a pinned template or when it is blank. Otherwise it follows
  // the older texts into carryTarget, and narrativeText is emptied so that the words don't stand
  // twice.
  if (isTemplatePinned || !answers.narrativeText.trim()) return { ...answers, ...NOTHING_OLDER, responses };
  return {
    ...answers,
    ...NOTHING_OLDER,
    narrativeText: '',
    responses: append(responses, carryTarget(sections), answers.narrativeText),
  };
}

const answerLabel = (answer: 'yes' | 'no'): string =>
  `Barriers to Treatment: ${answer === 'yes' ? 'Yes' : 'No'}`;

/**
 * Blank parts are left out. The narrative "Calm day", the preferences "Bubbles" and the answer
 * "no" give three paragraphs: "Calm day", "Preferences and Reinforcers: Bubbles" and "Barriers to
 * Treatment: No".
 */
function gatherInText(answers: MovedAnswers): string {
  const texts = OLDER_TEXTS.filter(({ key }) => answers[key].trim()).map(
    ({ key, title }) => `${title}: ${answers[key]}`,
  );
  const answer = answers.barriersAnswer ? answerLabel(answers.barriersAnswer) : '';
  return [answers.narrativeText.trim(), ...texts, answer].filter(Boolean).join('\n\n');
}

function moveIntoFields(answers: MovedAnswers, sections: readonly ConfiguredSection[]): NoteResponses {
  const fieldOf = (systemKey: string, type: ConfiguredField['type']) =>
    inOrder(sections.find((section) => section.systemKey === systemKey)?.fields ?? []).find(
      (field) => field.type === type,
    );
  let { responses } = answers;
  for (const { key, systemKey, title } of OLDER_TEXTS) {
    const text = answers[key];
    if (!text.trim()) continue;
    const field = fieldOf(systemKey, 'longText');
    // In its own section's field the text needs no label; in the shared target the title tells
    // what it was about.
    responses = field
      ? append(responses, field.id, text)
      : append(responses, carryTarget(sections), `${title}: ${text}`);
  }
  const { barriersAnswer } = answers;
  if (!barriersAnswer) return responses;
  const field = fieldOf('barriers', 'yesNo');
  // The answer replaces what the yesNo field held, whereas texts are appended.
  return field
    ? { ...responses, [field.id]: barriersAnswer }
    : append(responses, carryTarget(sections), answerLabel(barriersAnswer));
}

function append(responses: NoteResponses, key: string, text: string): NoteResponses {
  // Existing text comes first, then a blank line; an empty response leaves no gap. The responses
  // are copied, not changed in place.
  return { ...responses, [key]: [responseText(responses[key]), text].filter(Boolean).join('\n\n') };
}

/** The template's field for free notes; one is added where it has none. */
function carryTarget(sections: readonly ConfiguredSection[]): string {
  const notes = findNotesSection(sections);
  // A notes section without fields is answered under its own id. If it has fields but no longText,
  // other sections aren't searched and CARRIED_NOTES_KEY is used; without a notes section, the
  // first longText field in order serves.
  if (notes?.fields.length === 0) return notes.id;
  const fields = (notes ? [notes] : inOrder(sections)).flatMap((section) => inOrder(section.fields));
  return fields.find(({ type }) => type === 'longText')?.id ?? CARRIED_NOTES_KEY;
}
