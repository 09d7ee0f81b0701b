// The sections of a configured note as its form has them: with the built-in parts in place, with the learner's name, and
// with a place for text that was written before there was a template.

import { escapeNoteMarkup } from '../../../services/notes/markup/parseNoteMarkup';
import { fillLearnerToken, LEARNER_TOKEN } from '../../../services/notes/narrative/learnerToken';
import type {
  ConfiguredField,
  ConfiguredNoteTemplate,
  ConfiguredSection,
  NoteSectionControl,
} from '../../../services/notes/template/configuredNoteTemplate';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import { CONTROLS_BY_TEMPLATE_TYPE, controlDataFields } from '../fields/requiredFields';

/** Answers the field that holds text from before the template. */
export const CARRIED_NOTES_KEY = 'carried-session-notes';

/**
 * Serves both to recognise a template's own notes section and to title the added one.
 */
const NOTES_TITLE = 'Session Notes';

export interface NoteSectionsOptions {
  readonly templateType: NoteTemplateType;
  readonly learnerName: string;
  /**
   * Only with this set is the extra field added, so a form without carried text shows no empty
   * place for it.
   */
  readonly hasCarriedNotes: boolean;
}

/**
 * Built-in parts are placed first, then the carried field is added, and the name is filled in
 * last, over the result of both. The sections keep the order in which the template lists them;
 * sorting by `order` is left to `inOrder`.
 */
export function noteSections(
  template: ConfiguredNoteTemplate | null,
  { templateType, learnerName, hasCarriedNotes }: NoteSectionsOptions,
): readonly ConfiguredSection[] {
  if (!template) return [];
  const controlled = placeControls(template.sections, CONTROLS_BY_TEMPLATE_TYPE[templateType]);
  const sections = hasCarriedNotes ? addCarriedNotes(controlled) : controlled;
  return sections.map((section) => nameLearner(section, learnerName));
}

/**
 * Sorts a copy, so the template stays untouched. Items with equal order keep their relative
 * places.
 */
export const inOrder = <Item extends { readonly order: number }>(items: readonly Item[]): Item[] =>
  items.toSorted((first, second) => first.order - second.order);

export const findNotesSection = (sections: readonly ConfiguredSection[]): ConfiguredSection | undefined =>
  sections.find(({ title }) => title.trim().toLowerCase() === NOTES_TITLE.toLowerCase());

// --- Built-in parts -------------------------------------------------------------------------------

/** Each goes where the template shows its data, or else names them in a sentence. */
function placeControls(
  sections: readonly ConfiguredSection[],
  controls: readonly NoteSectionControl[],
): ConfiguredSection[] {
  const ordered = inOrder(sections);
  // A data field in any section beats a sentence in any other: if section 1 only mentions the data
  // in a sentence and section 3 has the field, section 3 becomes the host. Among equals the lowest
  // `order` wins, which is why the search runs on the sorted list.
  const hosts = controls.map((control) => {
    const host =
      ordered.find((section) => controlDataFields(section, control).length > 0) ??
      ordered.find((section) => controlDataFields(section, control, 'composedSentence').length > 0);
    // A control that finds no host has an undefined id here, matches no section and is not placed.
    return { control, hostId: host?.id };
  });
  return sections.map((section) => {
    const placed = hosts.filter(({ hostId }) => hostId === section.id).map(({ control }) => control);
    return placed.length > 0 ? { ...section, controls: placed } : section;
  });
}

// --- Text from before the template ------------------------------------------------------------------

function addCarriedNotes(sections: readonly ConfiguredSection[]): ConfiguredSection[] {
  const host = findNotesSection(sections);
  if (!host) return [...sections, CARRIED_SECTION];
  // The zero covers a section without fields, where the maximum of nothing would be minus
  // infinity. Fields with orders 1 and 2 give the new one order 3; no fields give it order 1.
  const lastOrder = Math.max(0, ...host.fields.map(({ order }) => order));
  const extended = { ...host, fields: [...host.fields, carriedField(lastOrder + 1)] };
  // Compares the object itself, so exactly the section found above is replaced, even if another
  // has the same title.
  return sections.map((section) => (section === host ? extended : section));
}

const carriedField = (order: number): ConfiguredField => ({
  id: CARRIED_NOTES_KEY,
  label: '',
  type: 'longText',
  order,
  canDelete: true,
  canRename: false,
  isRequired: false,
});

/**
 * The highest safe integer as order puts this section after the template's own when sorted. The
 * object is shared between calls and must not be changed in place.
 */
const CARRIED_SECTION: ConfiguredSection = {
  id: `${CARRIED_NOTES_KEY}-section`,
  title: NOTES_TITLE,
  order: Number.MAX_SAFE_INTEGER,
  systemKey: null,
  canDelete: true,
  canRename: false,
  canReorder: false,
  hideFieldLabelWhenSingleField: true,
  fields: [carriedField(1)],
};

// --- The learner's name -----------------------------------------------------------------------------

function nameLearner(section: ConfiguredSection, name: string): ConfiguredSection {
  const fill = (text: string) => fillLearnerToken(text, name);
  const fields = section.fields.map((field) => (namesLearner(field) ? nameInField(field, name) : field));
  // Fields without the token are passed on as the same objects, so comparing references is enough
  // to tell whether one was renamed. A section with nothing to fill is then returned as it is and
  // keeps its identity.
  const isUnchanged = fields.every((field, index) => field === section.fields[index]);
  if (isUnchanged && !section.title.includes(LEARNER_TOKEN) && !section.prompt?.includes(LEARNER_TOKEN)) {
    return section;
  }
  const { title, prompt } = section;
  return { ...section, title: fill(title), ...(prompt && { prompt: fill(prompt) }), fields };
}

/**
 * Has to look at each text that `nameInField` fills. A text left out here would keep its bare
 * token whenever no other text of the field has one.
 */
const namesLearner = ({ label, prompt, sentence, options }: ConfiguredField): boolean =>
  [label, prompt, sentence, ...(options ?? [])].some((text) => text?.includes(LEARNER_TOKEN));

/** An option keeps its stored value: only its label names the learner. */
function nameInField(field: ConfiguredField, name: string): ConfiguredField {
  const { label, prompt, sentence, options = [], optionLabels } = field;
  const fill = (text: string) => fillLearnerToken(text, name);
  const named = options.filter((option) => option.includes(LEARNER_TOKEN));
  // The name is escaped only in the sentence, so that a star in it is not read as markup there.
  // Labels for options with the token are added over existing ones, keyed by the stored value; the
  // other labels stay.
  return {
    ...field,
    label: fill(label),
    ...(prompt && { prompt: fill(prompt) }),
    ...(sentence && { sentence: fillLearnerToken(sentence, escapeNoteMarkup(name)) }),
    ...(named.length > 0 && {
      optionLabels: { ...optionLabels, ...Object.fromEntries(named.map((option) => [option, fill(option)])) },
    }),
  };
}
