// The options of a choice field as rows, and what pressing one answers.
import { optionLabel, takesSeveralOptions } from '../../../services/notes/fields/noteFields';
import { type NoteResponse, responseList, responseText } from '../../../services/notes/fields/noteResponses';
import type { ConfiguredField } from '../../../services/notes/template/configuredNoteTemplate';

export interface ChoiceRow {
  readonly option: string;
  readonly label: string;
  readonly checked: boolean;
}

/**
 * The answers of a yesNo field come from here, whatever options the field itself carries. The
 * stored words are in lower case, and only the labels are capitalised.
 */
const YES_AND_NO = { options: ['yes', 'no'], optionLabels: { yes: 'Yes', no: 'No' } } as const;

/** An answered field that is only shown has rows for its answers alone, also for those that are no longer offered. */
export function choiceRows(
  field: ConfiguredField,
  value: NoteResponse | undefined,
  isEditable: boolean,
): ChoiceRow[] {
  const { options = [] } = offeredBy(field);
  const chosen = chosenOptions(field, value);
  // Offered answers come first in the order of the options, the others after them in the order of
  // the answer: options calm, tired with the answer sad, tired give tired, sad.
  const answers = [
    ...options.filter((option) => chosen.includes(option)),
    ...chosen.filter((option) => !options.includes(option)),
  ];
  // While editing, only offered options are listed, so an outdated answer has no row. A field that
  // is only shown and has no answer falls back to all its options, unchecked.
  const listed = isEditable || answers.length === 0 ? options : answers;
  return listed.map((option) => ({
    option,
    label: optionLabel(offeredBy(field), option),
    checked: chosen.includes(option),
  }));
}

/** Undefined when nothing is chosen any more. */
export function pressChoice(
  field: ConfiguredField,
  value: NoteResponse | undefined,
  option: string,
): NoteResponse | undefined {
  // Pressing a chosen yes or no keeps it, so this field cannot be emptied by a press.
  if (field.type === 'yesNo') return option;
  const chosen = chosenOptions(field, value);
  if (!takesSeveralOptions(field)) return chosen.includes(option) ? undefined : option;
  // A new choice goes to the end, and answers without a row stay in the list.
  const next = chosen.includes(option) ? chosen.filter((other) => other !== option) : [...chosen, option];
  return next.length > 0 ? next : undefined;
}

const offeredBy = (field: ConfiguredField): Pick<ConfiguredField, 'options' | 'optionLabels'> =>
  field.type === 'yesNo' ? YES_AND_NO : field;

function chosenOptions(field: ConfiguredField, value: NoteResponse | undefined): string[] {
  if (takesSeveralOptions(field)) return responseList(value);
  const answer = responseText(value);
  if (field.type !== 'yesNo') return answer ? [answer] : [];
  // A stored "Yes" still ticks yes, while any other text ticks neither.
  return YES_AND_NO.options.filter((option) => option === answer.toLowerCase());
}
