// What was typed over a saved note and not saved, once another device's note stands in its place: no sheet finds it again. The
// whole text is kept beside that note, as that of a replaced one is.
import type { AccountKey } from '../../../config/environmentKeys';
import { databaseService } from '../../../database/databaseService';
import {
  keepReplacedNote,
  markToldOfReplacedNotes,
  readReplacedNotes,
} from '../../../queries/notes/replacedNotes';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { StoredReviewDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import { sessionNoteLog as log } from './sessionNoteLog';

interface StandingNote {
  readonly sessionId: string;
  /** As it is saved now. */
  readonly narrative: string;
  /** Whose edits are meant. */
  readonly accountKey: AccountKey;
}

/** To be called before the saved narrative is shown. Never rejects. */
export async function keepUnsavedEdits(note: StandingNote): Promise<void> {
  const draft = await sessionNotePersister.findReviewDraft(note.sessionId, note.accountKey);
  if (draft && !isFoundAgain(draft, note.narrative)) await keepEdits(note, draft);
}

/** For what turns out to fit into no box of the sheet. Never rejects. */
export async function keepEdits(
  { sessionId, narrative, accountKey }: StandingNote,
  { entries, edited }: StoredReviewDraft,
): Promise<void> {
  // Drafts of an earlier version hold the edited parts alone.
  const parts = entries.flatMap((entry) => ('index' in entry ? [entry.text] : []));
  const text = edited?.text ?? parts.join('\n\n');
  // The window may have closed between a save and the end of its draft.
  const isSaved = collapseWhitespace(narrative).includes(collapseWhitespace(text));
  try {
    if (!isSaved) {
      await databaseService.transaction((tx) => keepReplacedNote(tx, sessionId, { text, outline: null }));
      // It shows at once.
      await markToldOfReplacedNotes(await readReplacedNotes(sessionId));
    }
    await sessionNotePersister.clearReviewDraft(sessionId, accountKey);
  } catch (error) {
    log.warn('could not keep unsaved edits beside the saved note', error);
  }
}

/** The next sheet shows it over the same words. */
function isFoundAgain({ entries, edited }: StoredReviewDraft, narrative: string): boolean {
  if (edited && collapseWhitespace(edited.over) === collapseWhitespace(narrative)) return true;
  return entries.every((entry) =>
    'index' in entry ? entry.built !== '' && narrative.includes(entry.built) : !edited,
  );
}
