// Reads the stored rows of a note template as sections and fields, with defaults for what a row leaves open.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { logger } from '../../../ground/logger/logger';
import type { ConfiguredFieldRow, ConfiguredSectionRow } from '../../../queries/notes/noteTemplates';
import { optionLabel, type StoredOption } from '../../../shared/text/optionLabels';
import { noteMarkupProblem, noteMarkupTagNumbers } from '../markup/parseNoteMarkup';
import {
  type ConfiguredField,
  type ConfiguredSection,
  FIELD_TYPE_CODES,
  type NoteFieldType,
} from './configuredNoteTemplate';

/** In lower case. */
export const FIELD_TYPE_ALIASES: Readonly<Record<string, NoteFieldType>> = {
  ...Object.fromEntries(Object.values(FIELD_TYPE_CODES).map((type) => [type.toLowerCase(), type])),
  'free text': 'freeText',
  'long text': 'longText',
  'multi-select': 'multiSelect',
  'yes/no': 'yesNo',
  'session data': 'sessionData',
  'composed sentence': 'composedSentence',
};

const log = logger.child('sessionNoteSectionConfigService');
/**
 * knownDataItems keeps a stored code only if it is in this list, so a code missing from the
 * configuration silently drops out of a field.
 */
const DATA_ITEM_CODES: readonly number[] = Object.values(SESSION_DATA_ITEMS);

export function toConfiguredSections(
  sections: readonly ConfiguredSectionRow[],
  fields: readonly ConfiguredFieldRow[],
): ConfiguredSection[] {
  return sections.map((row, index) => {
    // Filtering comes before mapping, so the index handed to toConfiguredField restarts at 0 in
    // each section. Fields stay in the order of the rows; nothing here sorts them.
    const ownFields = fields.filter((field) => field.sectionId === row.id).map(toConfiguredField);
    const prompt = row.prompt?.trim();
    // A section without a sequence takes its place counted from 1, while a field takes its place
    // counted from 0. A stored 0 is kept in both cases, because only a missing sequence is
    // replaced. The label of a single field is hidden by default, and a stored flag overrules
    // that.
    return {
      id: row.id,
      title: row.name?.trim() || 'Untitled section',
      order: row.sequence ?? index + 1,
      systemKey: row.systemKey?.trim() || null,
      canDelete: flag(row.canDelete, true),
      canRename: flag(row.canRename, true),
      canReorder: flag(row.canReorder, true),
      hideFieldLabelWhenSingleField: flag(row.hideFieldLabelWhenSingleField, ownFields.length === 1),
      ...(prompt && { prompt }),
      fields: ownFields,
    };
  });
}

export function toConfiguredField(row: ConfiguredFieldRow, index: number): ConfiguredField {
  const type = toFieldType(row.fieldType);
  const options = splitList(row.fieldOptions);
  // Options are set only when there are some, so a reader finds either a filled list or no
  // property. What belongs to the type is spread last and would win over a property of the same
  // name above it.
  return {
    id: row.id,
    label: row.name?.trim() ?? '',
    type,
    order: row.sequence ?? index,
    canDelete: flag(row.canDelete, true),
    canRename: flag(row.canRename, true),
    isRequired: flag(row.isRequired, false),
    ...(options.length > 0 && { options }),
    ...fieldsOfType(type, row, options),
  };
}

function toFieldType(stored: StoredOption): NoteFieldType {
  const name = optionLabel(stored, FIELD_TYPE_CODES)?.trim().toLowerCase() ?? '';
  // The own-property check matters because the aliases are a plain object: a stored name such as
  // "constructor" would otherwise find an inherited function. A label " Yes/No " is trimmed and
  // lowered to "yes/no" and gives yesNo; an unknown or missing one gives freeText.
  return (Object.hasOwn(FIELD_TYPE_ALIASES, name) && FIELD_TYPE_ALIASES[name]) || 'freeText';
}

function fieldsOfType(
  type: NoteFieldType,
  row: ConfiguredFieldRow,
  options: readonly string[],
): Partial<ConfiguredField> {
  switch (type) {
    case 'sessionData':
      // An entry that is no number turns into NaN here and is then dropped as an unknown code.
      return { dataParts: knownDataItems(splitList(row.dataParts).map(Number)) };
    case 'composedSentence':
      return sentenceFields(row);
    case 'freeText':
    case 'longText': {
      const prompt = row.prompt?.trim();
      return prompt ? { prompt } : {};
    }
    case 'dropdown':
    case 'multiSelect':
    case 'checkbox': {
      // Only options that the field really offers can ask for a detail, compared letter for
      // letter: options "A,B" with detail options "B,C" leave just B.
      const detailOptions = splitList(row.detailOptions).filter((option) => options.includes(option));
      return detailOptions.length > 0 ? { detailOptions } : {};
    }
    default:
      return {};
  }
}

function sentenceFields({ id, sentence: stored }: ConfiguredFieldRow): Partial<ConfiguredField> {
  const sentence = stored ?? '';
  const problem = noteMarkupProblem(sentence);
  // A problem is only logged at this point. The sentence is still returned as stored, with the
  // data items of its tags, so the code that builds the note has to deal with it.
  if (problem) {
    const context = { fieldId: id, problem };
    log.warn('A composed sentence cannot be read, so its row is left out of the note', context);
  }
  return { sentence, dataParts: knownDataItems(noteMarkupTagNumbers(sentence)) };
}

/**
 * The set removes duplicates and keeps the place of the first occurrence, so the stored order of
 * the data items survives.
 */
const knownDataItems = (codes: readonly number[]): number[] => [
  ...new Set(codes.filter((code) => DATA_ITEM_CODES.includes(code))),
];

/**
 * Null gives an empty list, and blank entries vanish: " A, ,B " becomes A and B. An entry can't
 * contain a comma itself.
 */
const splitList = (stored: string | null): string[] =>
  (stored ?? '')
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);

/**
 * Only null takes the default; a stored 0 is false and every other number true.
 */
const flag = (stored: number | null, missing: boolean): boolean => (stored === null ? missing : stored !== 0);
