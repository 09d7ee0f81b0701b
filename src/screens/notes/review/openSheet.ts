// Opens the narrative sheet: over the form for a review, if nothing that is required is missing, or over a saved narrative.
import { Alert } from 'react-native';
import { isTargetCommentsInNarrativeEnabled } from '../../../ground/flags/combinedFlags';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { listSessionDataPointComments } from '../../../queries/targets/targetComments';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { ReviewDraftEntry } from '../../../services/notes/drafts/sessionNoteDrafts';
import { missingRequiredNoteFields } from '../../../services/notes/narrative/missingRequiredNoteFields';
import { outlineForTemplate } from '../../../services/notes/outline/NoteOutline';
import { parseNoteOutlineLoose } from '../../../services/notes/outline/storedNoteOutline';
import { isConfigurableTemplateType } from '../../../services/notes/template/resolveNoteTemplate';
import { REQUIRED_FIELDS_TITLE, requiredFieldsMessage } from '../fields/requiredFields';
import { readCollected } from '../insights/readCollected';
import type { ShownNote } from '../model/NoteContext';
import { isConfiguredNote, isPlainNote } from '../model/NoteState';
import { sessionDataItems } from '../model/sessionDataItems';
import { sessionNoteLog as log } from '../model/sessionNoteLog';
import { missingAnswers } from './missingAnswers';
import type { PreparedNarrative } from './NarrativeSheet';
import { prepareEdit } from './prepareEdit';
import { prepareReview } from './prepareReview';

export async function openReview(shown: ShownNote): Promise<void> {
  const { tabId, note, sections } = shown;
  // Has to come before the check for missing answers, which reads the state of the note: an entry
  // that is still being typed would otherwise not count.
  note.commitInlineEntry();
  const missing = missingForReview(shown);
  if (missing.length > 0) {
    Alert.alert(REQUIRED_FIELDS_TITLE, requiredFieldsMessage(missing, 'reviewing'), [{ text: 'OK' }]);
    return;
  }
  const { collected, comments, typed } = await readBesideNote(shown);
  // Read after the wait, because the note may have changed in the meantime. The check for an open
  // sheet belongs here for the same reason: two quick calls can both get past the reading, but
  // nothing is awaited between this check and showing the sheet, so the second one finds the sheet
  // of the first.
  const { state } = note;
  if (state.sheet) return;
  const prepared = prepareReview(state, sections, sessionDataItems(state, collected, comments));
  log.note('review: opened', { typedBoxes: typed.length });
  // A plain note is written in the form: older words of a review don't count once it says something else.
  const typedDraft = isPlainNote(state) ? typedOverThese(prepared, typed) : typed;
  note.show({ seenNarrative: '', sheet: { ...prepared, tabId, purpose: 'review', typedDraft } });
}

export async function openEdit(shown: ShownNote): Promise<void> {
  const { tabId, note, sections } = shown;
  const { collected, comments, typed } = await readBesideNote(shown);
  const { session, state } = note;
  if (state.sheet) return;
  // An empty text in the state falls back to the one saved with the session, and to an empty
  // string if there is none.
  const savedText = state.narrativeText || (session.narrativeText ?? '');
  const outline = parseNoteOutlineLoose(session.narrativeJson);
  const saved = {
    text: savedText,
    outline: outline && outlineForTemplate(outline, state.template?.templateId),
    sections,
    responses: state.responses,
    items: sessionDataItems(state, collected, comments),
  };
  // Without sections, prepareEdit returns the whole narrative as a single box without a title.
  const hasSections = note.hasTemplates && isConfigurableTemplateType(state.templateType);
  const prepared = prepareEdit(saved, hasSections);
  // The narrative may have been saved on another device since.
  const typedDraft = typedOverThese(prepared, typed);
  note.show({
    seenNarrative: savedText,
    sheet: { ...prepared, tabId, purpose: 'edit', typedDraft },
  });
}

/**
 * A configured note is checked against its own sections. Any other note is checked only while the
 * flag is on, and a plain note has nothing that could be missing.
 */
function missingForReview({ note: { state }, sections }: ShownNote): string[] {
  if (isConfiguredNote(state)) return missingAnswers(sections, state);
  const isChecked = featureFlagService.isEnabled('enableSessionNotesFromTemplates') && !isPlainNote(state);
  return isChecked ? missingRequiredNoteFields(state) : [];
}

/** What was collected, the comments marked for the narrative, and what was typed in an earlier sheet and not saved. */
async function readBesideNote(shown: ShownNote) {
  const { sessionId, state, drafts } = shown.note;
  const hasComments = isTargetCommentsInNarrativeEnabled() && state.templateType === 'directTreatment';
  // The three reads run side by side. Failing comments become an empty list, so the sheet opens
  // without them; if one of the other reads rejects, the error reaches the caller and no sheet is
  // shown.
  const [collected, comments, typed] = await Promise.all([
    readCollected(shown),
    hasComments ? readComments(sessionId) : [],
    sessionNotePersister.restoreReviewDraft(sessionId, drafts.owner.accountKey),
  ]);
  return { collected, comments, typed: typed ?? [] };
}

const readComments = (sessionId: string): Promise<string[]> =>
  listSessionDataPointComments(sessionId).catch((error) => {
    log.warn('Failed to load included target comments for narrative:', error);
    return [];
  });

/**
 * Entries with a key belong to answers and pass unchecked. An entry for a box passes only if the
 * box at its index still holds the text it was typed over: one built on 'A.' is dropped once that
 * box says 'A. B.', or once there is no such box.
 */
const typedOverThese = (
  { boxes }: PreparedNarrative,
  typed: readonly ReviewDraftEntry[],
): ReviewDraftEntry[] => typed.filter((entry) => 'key' in entry || boxes[entry.index]?.text === entry.built);
