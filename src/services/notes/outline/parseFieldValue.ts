// Reads the printed value of a field back into the answers that printed it.
import { fieldPrintedValue } from '../fields/fieldPrintedValue';
import { hasNoOptions, isChoiceField, optionForLabel, takesSeveralOptions } from '../fields/noteFields';
import { detailKey, type NoteResponse, type NoteResponses, responseList } from '../fields/noteResponses';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import type { OutlineField } from './NoteOutline';
import {
  OPTION_SIGN,
  type ParsedOption,
  parseChosenOptions,
  parseOptionText,
  parseWithDetails,
} from './parseOptions';

/** What a text stands for when nothing else is known about it. */
export function parseFieldText(field: ConfiguredField, text: string): NoteResponse {
  switch (field.type) {
    case 'yesNo':
      return text.toLowerCase();
    case 'dropdown':
      return optionForLabel(field, text);
    case 'multiSelect':
    case 'checkbox':
      // Pieces that give no option are dropped, so an empty text becomes an empty list.
      return text
        .split(OPTION_SIGN)
        .map((piece) => optionForLabel(field, piece.trim()))
        .filter(Boolean);
    default:
      return text;
  }
}

/** The answer and the details of its options. */
export function parseFieldValue(
  field: ConfiguredField,
  text: string,
  outlineField?: OutlineField,
): NoteResponses {
  // Only a choice field that can have details is split this way; for others a colon or comma has
  // no special role here.
  const options =
    field.detailOptions && isChoiceField(field) ? splitOptions(field, text, outlineField) : null;
  // Null means that no split was found; an empty list would not end up here.
  if (!options) return { [field.id]: parseFieldText(field, text) };
  const chosen = options.map(({ option }) => option);
  // An empty detail is still recorded; only a missing one is left out.
  const details = options.flatMap(({ option, detail }) =>
    detail === undefined ? [] : [[detailKey(field.id, option), detail] as const],
  );
  // The shape follows the field: a list for several options, otherwise the first one or an empty
  // string.
  return {
    [field.id]: takesSeveralOptions(field) ? chosen : (chosen[0] ?? ''),
    ...Object.fromEntries(details),
  };
}

/** Whether the field could have printed exactly this. */
export function fieldMatchesText(field: ConfiguredField, text: string, outlineField?: OutlineField): boolean {
  if (hasNoOptions(field)) return false;
  // Reads the text into answers and prints them again; only an identical result counts, including
  // spaces and case.
  const responses = parseFieldValue(field, text, outlineField);
  const isOffered = (option: string) => field.options?.includes(option) ?? false;
  // Unknown labels pass through the parsing unchanged and could print the same text again, so they
  // are ruled out before the comparison.
  if (isChoiceField(field) && !responseList(responses[field.id]).every(isOffered)) return false;
  return fieldPrintedValue(field, responses) === text;
}

function splitOptions(
  field: ConfiguredField,
  text: string,
  outlineField: OutlineField | undefined,
): ParsedOption[] | null {
  const isMultiple = takesSeveralOptions(field);
  // Recorded details have the last word: if the text doesn't agree with them the result is null,
  // and neither the chosen labels nor the bare text is tried.
  if (outlineField?.details) return parseWithDetails(field, text, outlineField.details, isMultiple);
  // Recorded labels come before guessing by the field's own options, which is used when there are
  // none or they don't fit the text.
  const recorded = outlineField?.chosen?.length ? parseChosenOptions(field, text, outlineField) : null;
  return recorded ?? parseOptionText(field, text, isMultiple);
}
