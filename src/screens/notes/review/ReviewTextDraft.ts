// Keeps what is typed in the narrative sheet on the device, so that it survives closing the sheet and leaving the app.
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { ReviewDraftEntry } from '../../../services/notes/drafts/sessionNoteDrafts';
import { trackWrite } from '../model/openDrafts';
import type { SessionNoteModel } from '../model/SessionNoteModel';

/**
 * Counted from the last change: each further one starts the wait again.
 */
const SAVE_DELAY_MS = 1_000;

/**
 * A change is kept in pending until the timer or a caller flushes it; null means that nothing
 * waits to be written.
 */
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

  /**
   * Going back to the text last handed over for writing drops the waiting write, as there is
   * nothing new to keep.
   */
  change(entries: readonly ReviewDraftEntry[]): void {
    clearTimeout(this.timer);
    this.pending = JSON.stringify(entries) === this.written ? null : entries;
    if (this.pending) this.timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  /**
   * Without pending entries it returns the last write, which may still run, so a caller can wait
   * for it. Pending is emptied before the write starts, so a change made meanwhile is kept for the
   * next one.
   */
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

  /**
   * An empty list removes the stored draft instead of saving an empty one.
   */
  private async write(entries: readonly ReviewDraftEntry[]): Promise<void> {
    const { sessionId, drafts } = this.note;
    if (entries.length > 0) await sessionNotePersister.saveReviewDraft(sessionId, entries, drafts.owner);
    else await sessionNotePersister.clearReviewDraft(sessionId, drafts.owner.accountKey);
  }

  /**
   * '[]' is the JSON of an empty list, so a later change to no entries schedules nothing.
   */
  clear(): Promise<void> {
    clearTimeout(this.timer);
    this.pending = null;
    this.written = '[]';
    const { sessionId, drafts } = this.note;
    return sessionNotePersister.clearReviewDraft(sessionId, drafts.owner.accountKey);
  }
}
