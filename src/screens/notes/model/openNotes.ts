// The notes that are shown in this window. A session has one model, however many tabs show its note: what is typed in one of
// them stands in all.
import { getAccountKey } from '../../../ground/environment/environments';
import type { NoteInputs } from './decideNoteView';
import { SessionNoteModel } from './SessionNoteModel';

interface OpenNote {
  readonly note: SessionNoteModel;
  tabs: number;
}

const openNotes = new Map<string, OpenNote>();

/** The tab is to call `joinNote` once it is shown. */
export function findNote(sessionId: string, inputs: NoteInputs): SessionNoteModel {
  const open = openNotes.get(sessionId);
  if (open && open.tabs > 0 && open.note.drafts.owner.accountKey === getAccountKey()) return open.note;
  return new SessionNoteModel(sessionId, inputs);
}

export function joinNote(note: SessionNoteModel): void {
  const open = openNotes.get(note.sessionId);
  if (open?.note === note) {
    open.tabs += 1;
    if (note.hasFailed) void note.reload();
    return;
  }
  openNotes.set(note.sessionId, { note, tabs: 1 });
  void note.load();
}

/** `isSwitched`: the tab turns to another session. */
export function leaveNote(note: SessionNoteModel, isSwitched: boolean): void {
  const open = openNotes.get(note.sessionId);
  if (open?.note === note) {
    open.tabs -= 1;
    if (open.tabs > 0) return;
    openNotes.delete(note.sessionId);
  }
  note.leave(isSwitched);
}
