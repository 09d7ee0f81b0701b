// Keeps what is typed in the narrative sheet on the device, so that it survives closing the sheet and leaving the app.
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { ReviewDraftEntry } from '../../../services/notes/drafts/sessionNoteDrafts';
import { trackWrite } from '../model/openDrafts';
import type { SessionNoteModel } from '../model/SessionNoteModel';

const SAVE_DELAY_MS = 1_000;

interface TypedWords {
  readonly entries: readonly ReviewDraftEntry[];
  /** The whole of a saved note as it is edited; null before the first save. */
  readonly text: string | null;
}

export class ReviewTextDraft {
  private pending: TypedWords | null = null;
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

  change(typed: TypedWords): void {
    clearTimeout(this.timer);
    this.pending = JSON.stringify(typed.entries) === this.written ? null : typed;
    if (this.pending) this.timer = setTimeout(() => void this.flush(), SAVE_DELAY_MS);
  }

  flush(): Promise<void> {
    clearTimeout(this.timer);
    const typed = this.pending;
    if (typed) {
      this.pending = null;
      this.written = JSON.stringify(typed.entries);
      this.lastWrite = trackWrite(this.write(typed));
    }
    return this.lastWrite;
  }

  private async write({ entries, text }: TypedWords): Promise<void> {
    const { sessionId, drafts, state } = this.note;
    const edited = text === null ? undefined : { text, over: state.seenNarrative };
    if (entries.length > 0)
      await sessionNotePersister.saveReviewDraft(sessionId, entries, drafts.owner, edited);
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
