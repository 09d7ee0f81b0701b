// What stands in the narrative sheet: typed over what it was opened with, and found again in the next one.
import type {
  EditedAnswer,
  EditedText,
  ReviewDraftEntry,
} from '../../../services/notes/drafts/sessionNoteDrafts';
import { sectionFields } from '../../../services/notes/fields/noteFields';
import {
  type NoteResponse,
  type NoteResponses,
  responseText,
  setResponse,
} from '../../../services/notes/fields/noteResponses';
import { mergeTypedLines } from './mergeTypedLines';
import type { NarrativeBox, NarrativeSheet } from './NarrativeSheet';

/** What is typed over the boxes of a sheet, and the answers of its sections. */
export interface SheetContent {
  readonly texts: readonly string[];
  readonly responses: NoteResponses;
}

/** What differs from what the sheet was opened with. */
export function typedEntries(
  { boxes, configured }: NarrativeSheet,
  { texts, responses }: SheetContent,
): ReviewDraftEntry[] {
  const opened = configured?.responses ?? {};
  const editedTexts = boxes.flatMap(({ title, text: built }, index): EditedText[] => {
    const text = texts[index] ?? built;
    return text === built ? [] : [{ index, title, built, text }];
  });
  const editedAnswers = Object.keys({ ...opened, ...responses }).flatMap((key): EditedAnswer[] => {
    const [built, answer] = [opened[key], responses[key]];
    return isSameAnswer(built, answer) ? [] : [{ key, built, answer }];
  });
  return [...editedTexts, ...editedAnswers];
}

/** The sheet with what was typed in it earlier. */
export function restoreTyped({ boxes, configured, typedDraft }: NarrativeSheet): SheetContent {
  const typedTexts = typedDraft.filter((entry) => 'index' in entry);
  const typedAnswers = typedDraft.filter((entry) => 'key' in entry);
  const typedOver = ({ title, unanswered }: NarrativeBox, index: number) =>
    unanswered ? undefined : typedTexts.find((entry) => entry.index === index && entry.title === title);
  const opened = configured?.responses ?? {};
  const fields = configured?.sections.flatMap(sectionFields) ?? [];
  const longTexts = new Set(fields.filter(({ type }) => type === 'longText').map(({ id }) => id));
  return {
    texts: boxes.map((box, index) => {
      const entry = typedOver(box, index);
      // The form may have been filled in further since.
      return entry ? mergeTypedLines(entry.built, entry.text, box.text) : box.text;
    }),
    responses: typedAnswers.reduce((responses, { key, built, answer }) => {
      const current = opened[key];
      if (isSameAnswer(current, built)) return setResponse(responses, key, answer);
      if (!longTexts.has(key)) return responses;
      const [before, typed, now] = [built, answer, current].map(responseText) as [string, string, string];
      return setResponse(responses, key, mergeTypedLines(before, typed, now));
    }, opened),
  };
}

const isSameAnswer = (first: NoteResponse | undefined, second: NoteResponse | undefined): boolean =>
  JSON.stringify(first) === JSON.stringify(second);
