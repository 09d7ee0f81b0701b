// What was typed over a saved note and not saved, once another device's note stands in its place: no sheet finds it again. The
// whole text is kept beside that note, as that of a replaced one is.
import { databaseService } from '../../../database/databaseService';
import {
  keepReplacedNote,
  markToldOfReplacedNotes,
  readReplacedNotes,
} from '../../../queries/notes/replacedNotes';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { StoredReviewDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import type { NoteDraftKeeper } from './NoteDraftKeeper';
import { sessionNoteLog as log } from './sessionNoteLog';

/** To be called before the saved narrative is shown. Never rejects. */
export async function keepUnsavedEdits(
  sessionId: string,
  narrative: string,
  { accountKey }: NoteDraftKeeper['owner'],
): Promise<void> {
  const draft = await sessionNotePersister.findReviewDraft(sessionId, accountKey);
  if (draft && !isFoundAgain(draft, narrative)) await keepEdits(sessionId, draft, accountKey);
}

/** For what turns out to fit into no box of the sheet. Never rejects. */
export async function keepEdits(
  sessionId: string,
  { entries, edited }: StoredReviewDraft,
  accountKey: NoteDraftKeeper['owner']['accountKey'],
): Promise<void> {
  // Drafts of an earlier version hold the edited parts alone.
  const parts = entries.flatMap((entry) => ('index' in entry ? [entry.text] : []));
  const text = edited?.text ?? parts.join('\n\n');
  try {
    if (text.trim()) {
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
