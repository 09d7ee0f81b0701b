// A formatted note text as blocks of runs, and the letters that stand for the kinds of its lines in a stored sidecar.

export type NoteMark = 'bold' | 'italic';

export type NoteBlockKind = 'paragraph' | 'heading1' | 'heading2' | 'heading3' | 'bullet' | 'numbered';

export type NoteBlockLetter = 'p' | 'h' | 'i' | 'j' | 'b' | 'n';

export interface NoteTextRun {
  readonly text: string;
  /** Bold first. */
  readonly marks: readonly NoteMark[];
  /** The text stands in the place of a tag. */
  readonly sentence?: true;
}

export interface NoteTagRun {
  /** Its digits. */
  readonly tag: string;
  readonly marks: readonly NoteMark[];
}

export type NoteRun = NoteTextRun | NoteTagRun;

export interface NoteBlock<Run extends NoteRun = NoteRun> {
  readonly kind: NoteBlockKind;
  readonly content: readonly Run[];
}

/**
 * The formatting of a printed note text: line kinds, bold ranges, italic ranges and the checksum of the text, joined by
 * "|". A text that its sidecar doesn't fit is shown plain.
 */
export type NoteFormatSidecar = string;

export interface PrintedNote {
  readonly printed: string;
  /** Null for a text without formatting. */
  readonly fmt: NoteFormatSidecar | null;
}

export const BULLET_PREFIX = '• ';

export const BLOCK_LETTERS: Readonly<Record<NoteBlockKind, NoteBlockLetter>> = {
  paragraph: 'p',
  heading1: 'h',
  heading2: 'i',
  heading3: 'j',
  bullet: 'b',
  numbered: 'n',
};

export const isTagRun = (run: NoteRun): run is NoteTagRun => 'tag' in run;
