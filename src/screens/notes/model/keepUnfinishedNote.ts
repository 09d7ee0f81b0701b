// What was written into a note's form and never saved, once another note was saved for the session: the form isn't shown any
// more. Its words are kept beside that note, as those of a replaced one are.
import { databaseService } from '../../../database/databaseService';
import { keepReplacedNote } from '../../../queries/notes/replacedNotes';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { ReviewDraftEntry, SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { learnerFirstNameForNote } from '../../../services/notes/narrative/learnerToken';
import { collapseWhitespace } from '../../../shared/observations/observationNotes';
import { prepareReview } from '../review/prepareReview';
import { restoreTyped } from '../review/sheetContent';
import { printNarrative } from '../review/workingNarrative';
import { type NoteSources, readNoteForm, readNoteView } from './loadNote';
import type { NoteDraftKeeper } from './NoteDraftKeeper';
import { INITIAL_NOTE, type NoteView } from './NoteState';
import { CARRIED_NOTES_KEY, noteSections } from './noteSections';
import { sessionDataItems } from './sessionDataItems';
import { sessionNoteLog as log } from './sessionNoteLog';

/** The data of the session are in the note that was saved. */
const NOTHING_COLLECTED = { insights: [], skillTargetCount: 0 };

/** To be called before a saved note is shown. Never rejects. */
export async function keepUnfinishedNote(
  sources: NoteSources,
  { accountKey, askedAt }: NoteDraftKeeper['owner'],
): Promise<void> {
  const { sessionId, session, draft } = sources;
  const { narrativeText: narrative } = session;
  if (!draft?.isUnfinished || !narrative?.trim()) return;
  try {
    const unwritten = { ...session, status: 'incomplete', narrativeText: undefined } as const;
    const form = { ...sources, session: unwritten, isOwner: true };
    const view = await readNoteView(form);
    const typed = await sessionNotePersister.restoreReviewDraft(sessionId, accountKey);
    const text = await printForm(form, view, typed ?? []);
    // A form that somebody has only looked at has a draft, too, and one that was saved as the device stopped still says so.
    const known = [await printForm({ ...form, draft: null }, view), narrative];
    if (!known.map(collapseWhitespace).includes(collapseWhitespace(text))) {
      await databaseService.transaction((tx) => keepReplacedNote(tx, sessionId, text));
    }
    const settled: SessionNoteDraft = {
      encounterAssignmentId: sessionId,
      accountKey,
      templateType: view.templateType,
      narrative,
    };
    await sessionNotePersister.saveDraft(settled, askedAt);
    await sessionNotePersister.clearReviewDraft(sessionId, accountKey);
  } catch (error) {
    log.warn('could not keep an unfinished note beside the saved one', error);
  }
}

/** `typedDraft`: what was typed in its review. */
async function printForm(
  sources: NoteSources,
  view: NoteView,
  typedDraft: readonly ReviewDraftEntry[] = [],
): Promise<string> {
  const state = { ...INITIAL_NOTE, ...view, ...(await readNoteForm(sources, view)) };
  const sections = noteSections(view.template, {
    templateType: view.templateType,
    learnerName: learnerFirstNameForNote(sources.session),
    hasCarriedNotes: CARRIED_NOTES_KEY in state.responses,
  });
  const prepared = prepareReview(state, sections, sessionDataItems(state, NOTHING_COLLECTED));
  const { texts, responses } = restoreTyped({ ...prepared, purpose: 'review', typedDraft });
  const boxes = prepared.boxes.map((box, index) => ({ ...box, text: texts[index] ?? box.text }));
  return printNarrative({ ...prepared, boxes }, responses);
}
