// Rules for what is typed into the fields of a configured note.

import { detailKey, type NoteResponses } from '../../../services/notes/fields/noteResponses';
import type { ConfiguredField, NoteFieldType } from '../../../services/notes/template/configuredNoteTemplate';
import { withoutThousandsCommas } from '../../../shared/text/typedText';

export const FIELD_TEXT_LIMITS: Readonly<Partial<Record<NoteFieldType, number>>> = {
  freeText: 500,
  longText: 2_000,
};

/** What was typed under each option that takes a detail; undefined for a field without such options. */
export function detailTexts(
  { id, detailOptions }: ConfiguredField,
  responses: NoteResponses,
): Readonly<Record<string, string>> | undefined {
  const textOf = (option: string) => {
    const detail = responses[detailKey(id, option)];
    return typeof detail === 'string' ? detail : '';
  };
  return detailOptions && Object.fromEntries(detailOptions.map((option) => [option, textOf(option)]));
}

/**
 * Keeps of a typed text what can belong to a number: "-a5" is "-5", "1.2.3" is "1.23". The signs of "1,5", "4/5", "1:30"
 * and "2-3" stay, and the field asks for a number: without them it would hold another one.
 */
export function cleanNumberEntry(typed: string): string {
  const kept = typed.replace(/[^\d.,/:–-]|(?<!^|\d.*)-/g, '');
  const [whole = '', ...decimals] = withoutThousandsCommas(kept).split('.');
  return whole + (decimals.length > 0 ? `.${decimals.join('')}` : '');
}
