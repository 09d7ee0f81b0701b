// Keeps what is typed over the boxes of a review on the device, so that it survives closing the sheet and leaving the app.
import { sessionNotePersister } from '../../../services/session/notes/drafts/SessionNotePersister';
import type { ReviewDraftEntry } from '../../../services/session/notes/drafts/sessionNoteDrafts';
import type { SessionNoteModel } from '../note/SessionNoteModel';
import type { NarrativeBox } from './NarrativeSheet';

const SAVE_DELAY_MS = 1_000;

export class ReviewTextDraft {
  private pending: readonly ReviewDraftEntry[] | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** What the device holds, as text. */
  private written: string;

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

  async flush(): Promise<void> {
    clearTimeout(this.timer);
    const entries = this.pending;
    if (!entries) return;
    this.pending = null;
    this.written = JSON.stringify(entries);
    const { sessionId, drafts } = this.note;
    if (entries.length > 0) await sessionNotePersister.saveReviewDraft(sessionId, entries, drafts.owner);
    else await sessionNotePersister.clearReviewDraft(sessionId);
  }

  clear(): Promise<void> {
    clearTimeout(this.timer);
    this.pending = null;
    this.written = '[]';
    return sessionNotePersister.clearReviewDraft(this.note.sessionId);
  }
}

/** The boxes whose text isn't the one they were made with. */
export function typedEntries(boxes: readonly NarrativeBox[], texts: readonly string[]): ReviewDraftEntry[] {
  return boxes.flatMap(({ title, text: built }, index) => {
    const text = texts[index] ?? built;
    return text === built ? [] : { index, title, built, text };
  });
}

/** The boxes with what was typed over them in an earlier review. */
export function restoreTypedTexts(
  boxes: readonly NarrativeBox[],
  typed: readonly ReviewDraftEntry[],
): string[] {
  return boxes.map(({ title, text, unanswered }, index) => {
    const entry = unanswered ? undefined : typed.find((candidate) => candidate.index === index);
    return entry?.title === title ? entry.text : text;
  });
}
