// Keeps what is typed in the narrative sheet on the device, so that it survives closing the sheet and leaving the app.
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type {
  EditedAnswer,
  EditedText,
  ReviewDraftEntry,
} from '../../../services/notes/drafts/sessionNoteDrafts';
import {
  type NoteResponse,
  type NoteResponses,
  setResponse,
} from '../../../services/notes/fields/noteResponses';
import { trackWrite } from '../model/openDrafts';
import type { SessionNoteModel } from '../model/SessionNoteModel';
import { mergeTypedLines } from './mergeTypedLines';
import type { NarrativeBox, NarrativeSheet } from './NarrativeSheet';

const SAVE_DELAY_MS = 1_000;

export class ReviewTextDraft {
  private pending: readonly ReviewDraftEntry[] | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** What the device holds, as text. */
  private written: string;
  /** It may still run. */
  private lastWrite: Promise<void> = Promise.resolve();

  constructor(
    private readonly note: SessionNoteModel,
    opened: readonly ReviewDraftEntry[],
  ) {
    this.written = JSON.stringify(opened);
  }

  change(entries: readonly ReviewDraftEntry[]): void {
    clearTimeout(this.timer);
    this.pending = JSON.stringify(entries) === this.written ? null : entries;
    if (this.pending) this.timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  flush(): Promise<void> {
    clearTimeout(this.timer);
    const entries = this.pending;
    if (entries) {
      this.pending = null;
      this.written = JSON.stringify(entries);
      this.lastWrite = trackWrite(this.write(entries));
    }
    return this.lastWrite;
  }

  private async write(entries: readonly ReviewDraftEntry[]): Promise<void> {
    const { sessionId, drafts } = this.note;
    if (entries.length > 0) await sessionNotePersister.saveReviewDraft(sessionId, entries, drafts.owner);
    else await sessionNotePersister.clearReviewDraft(sessionId, drafts.owner.accountKey);
  }

  clear(): Promise<void> {
    clearTimeout(this.timer);
    this.pending = null;
    this.written = '[]';
    const { sessionId, drafts } = this.note;
    return sessionNotePersister.clearReviewDraft(sessionId, drafts.owner.accountKey);
  }
}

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
  return {
    texts: boxes.map((box, index) => {
      const entry = typedOver(box, index);
      // The form may have been filled in further since.
      return entry ? mergeTypedLines(entry.built, entry.text, box.text) : box.text;
    }),
    responses: typedAnswers
      .filter(({ key, built }) => isSameAnswer(opened[key], built))
      .reduce((responses, { key, answer }) => setResponse(responses, key, answer), opened),
  };
}

const isSameAnswer = (first: NoteResponse | undefined, second: NoteResponse | undefined): boolean =>
  JSON.stringify(first) === JSON.stringify(second);
