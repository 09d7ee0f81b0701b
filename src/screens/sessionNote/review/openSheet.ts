// Opens the narrative sheet: over the form for a review, if nothing that is required is missing, or over a saved narrative.
import { Alert } from 'react-native';
import { listSessionDataPointComments } from '../../../queries/targetComments';
import { isTargetCommentsInNarrativeEnabled } from '../../../services/flags/combinedFlags';
import { featureFlagService } from '../../../services/flags/featureFlagService';
import { BREADCRUMB_ONLY } from '../../../services/logger/logRecord';
import { sessionNotePersister } from '../../../services/session/notes/drafts/SessionNotePersister';
import { missingRequiredNoteFields } from '../../../services/session/notes/narrative/missingRequiredNoteFields';
import { outlineForTemplate } from '../../../services/session/notes/outline/NoteOutline';
import { parseNoteOutline } from '../../../services/session/notes/outline/storedNoteOutline';
import { isConfigurableTemplateType } from '../../../services/session/notes/template/resolveNoteTemplate';
import { REQUIRED_FIELDS_TITLE, requiredFieldsMessage } from '../fields/requiredFields';
import type { ShownNote } from '../note/NoteContext';
import { isConfiguredNote, isPlainNote } from '../note/NoteState';
import { sessionDataItems } from '../note/sessionDataItems';
import { sessionNoteLog as log } from '../note/sessionNoteLog';
import { missingAnswers } from './missingAnswers';
import { prepareEdit } from './prepareEdit';
import { prepareReview } from './prepareReview';

/**
 * Stops with an alert, before the stored draft is read, when a required answer is missing.
 * Otherwise the boxes are prepared first, and the typed words of an earlier review go to the sheet
 * beside them as `typedDraft`.
 */
export async function openReview(shown: ShownNote): Promise<void> {
  const { note, sections } = shown;
  // Must come before `state` is read, so that the check and the boxes both work on what this
  // commit leaves behind.
  note.commitInlineEntry();
  const { state } = note;
  const missing = missingForReview(shown);
  if (missing.length > 0) {
    Alert.alert(REQUIRED_FIELDS_TITLE, requiredFieldsMessage(missing, 'reviewing'), [{ text: 'OK' }]);
    return;
  }
  const prepared = prepareReview(state, sections, await itemsWithComments(shown));
  // Without a stored draft this is an empty list, so the count and the filter below need no null
  // case.
  const typed = (await sessionNotePersister.restoreReviewDraft(note.sessionId)) ?? [];
  log.warn('review: opened', { typedBoxes: typed.length }, BREADCRUMB_ONLY);
  // A plain note is written in the form: older words of a review don't count once it says something else.
  const typedDraft = isPlainNote(state) ? typed.filter(({ built }) => built === state.narrativeText) : typed;
  note.show({ sheet: { ...prepared, purpose: 'review', typedDraft } });
}

/**
 * Makes no check for required answers, unlike a review, and reads no stored draft: the sheet
 * starts from the saved narrative with an empty `typedDraft`.
 */
export async function openEdit(shown: ShownNote): Promise<void> {
  const { note, sections } = shown;
  const { session, state } = note;
  const outline = parseNoteOutline(session.narrativeJson);
  // An empty text in the state falls through to the session's own narrative, and to an empty
  // string if that is absent too. The outline is fitted to the current template only if one could
  // be parsed.
  const saved = {
    text: state.narrativeText || (session.narrativeText ?? ''),
    outline: outline && outlineForTemplate(outline, state.template?.templateId),
    sections,
    responses: state.responses,
    items: await itemsWithComments(shown),
  };
  const hasSections = note.hasTemplates && isConfigurableTemplateType(state.templateType);
  note.show({ sheet: { ...prepareEdit(saved, hasSections), purpose: 'edit', typedDraft: [] } });
}

/**
 * A configured note is checked by its sections. Any other note is checked only while the flag is
 * on and it isn't plain; otherwise the empty list lets the review open.
 */
function missingForReview({ note: { state }, sections }: ShownNote): string[] {
  if (isConfiguredNote(state)) return missingAnswers(sections, state);
  const isChecked = featureFlagService.isEnabled('enableSessionNotesFromTemplates') && !isPlainNote(state);
  return isChecked ? missingRequiredNoteFields(state) : [];
}

/** With the comments that were marked for the narrative. */
async function itemsWithComments({ note, collected }: ShownNote) {
  const { sessionId, state } = note;
  // Both conditions must hold before the comments are queried; other notes go on with an empty
  // list.
  const hasComments = isTargetCommentsInNarrativeEnabled() && state.templateType === 'directTreatment';
  const comments = hasComments
    ? await listSessionDataPointComments(sessionId).catch((error) => {
        // A failed query costs only the comments: the sheet still opens, with the items made from
        // the state and the collected data.
        log.warn('Failed to load included target comments for narrative:', error);
        return [];
      })
    : [];
  return sessionDataItems(state, collected, comments);
}
