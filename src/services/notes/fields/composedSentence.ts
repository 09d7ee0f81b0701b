// A field whose sentence the template composes from session data, until a clinician retypes it.

import { composeNoteMarkup } from '../markup/composeNoteMarkup';
import type { PrintedNote } from '../markup/noteBlocks';
import { parseFormattedNote } from '../markup/parseFormattedNote';
import type { SessionDataSentences } from '../narrative/sessionDataSentences';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import { fmtKey, type NoteResponses, responseText } from './noteResponses';

type SentenceField = Pick<ConfiguredField, 'id' | 'sentence'>;

/** Null when the sentence can't be read or has nothing to say. */
export function composeFieldSentence(
  { sentence = '' }: Pick<ConfiguredField, 'sentence'>,
  items?: SessionDataSentences,
): PrintedNote | null {
  return composeNoteMarkup(sentence, (code) => items?.byCode[code]);
}

/** The retyped sentence; null while the stored answer only repeats the generated one. */
export function composedOverride(
  field: SentenceField,
  responses: NoteResponses,
  items?: SessionDataSentences,
): PrintedNote | null {
  const entry = responses[field.id];
  if (entry === undefined) return null;
  const printed = responseText(entry);
  const stored = responses[fmtKey(field.id)];
  const fmt = typeof stored === 'string' && parseFormattedNote(printed, stored) ? stored : null;
  const generated = composeFieldSentence(field, items);
  const isRetyped = printed !== (generated?.printed ?? '');
  const isReformatted = stored !== undefined && fmt !== (generated?.fmt ?? null);
  return isRetyped || isReformatted ? { printed, fmt } : null;
}
