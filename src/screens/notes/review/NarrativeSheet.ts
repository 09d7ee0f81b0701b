// What the narrative sheet is opened with: boxes of text, and the configured sections that are edited as fields. Also the
// saved note from which both are made.
import type { ReviewDraftEntry } from '../../../services/notes/drafts/sessionNoteDrafts';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import type { NoteOutline, OutlineSection } from '../../../services/notes/outline/NoteOutline';
import type { ConfiguredNotePart, OrderedNarrativeItem } from '../../../services/notes/outline/noteTextItems';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';

export interface SavedNote {
  readonly text: string;
  readonly outline: NoteOutline | null;
  /** Of the template that is shown now. */
  readonly sections: readonly ConfiguredSection[];
  /** The answers in the draft, if they are those of the saved text. */
  readonly responses: NoteResponses;
  readonly items: SessionDataSentences;
}

/** A part of the narrative under its heading. */
export interface NotePart {
  /** Null for what stands before the first heading. */
  readonly title: string | null;
  readonly text: string;
}

export interface NarrativeBox extends OrderedNarrativeItem {
  /** Stands for a configured section that printed nothing. */
  readonly unanswered?: boolean;
  /** What the outline records of the box when it holds configured content. */
  readonly stored?: OutlineSection;
  /** What stands ahead of the value of its single stored field. */
  readonly rowPrefix?: string;
}

export interface ConfiguredPart extends ConfiguredNotePart {
  readonly responses: NoteResponses;
}

export interface PreparedNarrative {
  readonly boxes: readonly NarrativeBox[];
  readonly configured?: ConfiguredPart;
}

export interface NarrativeSheet extends PreparedNarrative {
  /** Before the first save, or of a saved narrative. */
  readonly purpose: 'review' | 'edit';
  /** What was typed in the sheet earlier and never saved. */
  readonly typedDraft: readonly ReviewDraftEntry[];
}

export interface OpenSheet extends NarrativeSheet {
  /** Of the tab that has opened it; the others that show the note leave it there. */
  readonly tabId: string;
}
