// The text that the answer of a note field prints as, and whether it counts as an answer.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { SessionDataSentences } from '../narrative/sessionDataSentences';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import { composedOverride, composeFieldSentence } from './composedSentence';
import { hasDetailBox, isDataField, optionLabel, takesSeveralOptions } from './noteFields';
import { detailKey, type NoteResponses, responseList, responseText } from './noteResponses';

/**
 * Takes "12", "12.", ".5" and "-3.0"; not an empty text, "+5", "1e3", "1,000" or a number with
 * spaces around it.
 */
const NUMBER_TEXT = /^-?(?:\d+\.?\d*|\.\d+)$/;
const YES_NO_LABELS: Readonly<Record<string, string>> = { yes: 'Yes', no: 'No' };

export const isNumberText = (text: string): boolean => NUMBER_TEXT.test(text);

/**
 * An answer that doesn't suit its field type prints as an empty text instead of throwing: "abc" in
 * a numeric field, or anything but yes and no in a yes/no field.
 */
export function fieldPrintedValue(
  field: ConfiguredField,
  responses: NoteResponses,
  sentences?: SessionDataSentences,
): string {
  const entry = responses[field.id];
  const text = responseText(entry);
  switch (field.type) {
    case 'sessionData':
      return printSessionData(field, sentences);
    case 'composedSentence':
      // The retyped sentence goes first. One that was emptied on purpose is still an object, so it
      // prints as nothing and the generated sentence doesn't come back.
      return (
        (composedOverride(field, responses, sentences) ?? composeFieldSentence(field, sentences))?.printed ??
        ''
      );
    case 'yesNo':
      return YES_NO_LABELS[text.toLowerCase()] ?? '';
    case 'dropdown':
      return optionWithDetail(field, responses, text);
    case 'multiSelect':
    case 'checkbox':
      return responseList(entry)
        .map((option) => optionWithDetail(field, responses, option))
        .join(', ');
    case 'numeric':
      return isNumberText(text) ? text : '';
    default:
      return text;
  }
}

/** What a data field prints until it is retyped. */
export const generatedFieldText = (field: ConfiguredField, sentences?: SessionDataSentences): string =>
  fieldPrintedValue(field, {}, sentences);

/** A data field always counts as answered. */
export function isFieldAnswered(field: ConfiguredField, responses: NoteResponses): boolean {
  // Its text comes from the session data even without a stored answer, so a missing entry says
  // nothing here.
  if (isDataField(field)) return true;
  const entry = responses[field.id];
  if (takesSeveralOptions(field)) return responseList(entry).length > 0;
  const text = responseText(entry);
  // Text that isn't a number prints as nothing in a numeric field, so it doesn't count as an
  // answer either.
  return field.type === 'numeric' ? isNumberText(text) : text !== '';
}

/** On one line. */
export function optionDetail(field: ConfiguredField, responses: NoteResponses, option: string): string {
  // A detail is used only while its option has a box for it. Line breaks and the spaces around
  // them become one space: "at home \n with help" gives "at home with help".
  const detail = hasDetailBox(field, option) ? responses[detailKey(field.id, option)] : undefined;
  return typeof detail === 'string' ? detail.replace(/\s*[\r\n]\s*/g, ' ').trim() : '';
}

/**
 * An option "Other" with the detail "walk" gives "Other: walk". Without a label the result is
 * empty, so a detail is never printed alone.
 */
export function optionWithDetail(field: ConfiguredField, responses: NoteResponses, option: string): string {
  const label = optionLabel(field, option);
  const detail = optionDetail(field, responses, option);
  return label && detail ? `${label}: ${detail}` : label;
}

function printSessionData(
  { dataParts = [] }: ConfiguredField,
  sentences: SessionDataSentences | undefined,
): string {
  if (!sentences) return '';
  // The order is that of SESSION_DATA_ITEMS, not of the field's dataParts, and a part named twice
  // there doesn't print twice. Empty sentences are dropped before joining, so no separator is left
  // dangling.
  return Object.values(SESSION_DATA_ITEMS)
    .filter((code) => dataParts.includes(code))
    .map((code) => sentences.byCode[code])
    .filter(Boolean)
    .join(sentences.separator);
}
