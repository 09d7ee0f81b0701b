// Reads what a session's note is made of: first which note it is and how it is presented, then the contents of its form.
// What can't be read is left out: a note can be written without it.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { listSessionContacts } from '../../../queries/sessions/sessionContacts';
import type { SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { InterventionTechniquesService } from '../../../services/notes/InterventionTechniquesService';
import { NdtAutoPopulationService } from '../../../services/notes/NdtAutoPopulationService';
import { defaultParticipants } from '../../../services/notes/narrative/defaultParticipants';
import { learnerFirstNameForNote } from '../../../services/notes/narrative/learnerToken';
import type { NoteChecklistItem, ParticipantEntry } from '../../../services/notes/narrative/noteFormTypes';
import { isContactParticipantId } from '../../../services/notes/narrative/participantIds';
import { isConfigurableTemplateType } from '../../../services/notes/template/resolveNoteTemplate';
import type { NoteViewMode } from '../../../services/notes/template/SessionNoteTemplateService';
import {
  configuredSessionDataOptions,
  loadConfiguredNoteTemplate,
  sectionsCollectParticipantContacts,
} from '../../../services/notes/template/sessionNoteSectionConfigService';
import {
  carryOverSectionPrompts,
  templateFromDraft,
} from '../../../services/notes/template/templateSnapshot';
import {
  readIsDirClient,
  usesDirAssessmentNote,
} from '../../../services/notes/template/usesDirAssessmentNote';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { attachDayActivity, buildChecklist } from '../checklist/buildChecklist';
import { decideNoteView, type NoteInputs, templateTypeOf } from './decideNoteView';
import { moveOlderAnswers } from './moveOlderAnswers';
import { isSavedNote, type NoteState, type NoteView } from './NoteState';
import { restoreAnswers, restoreTechniqueIds } from './noteDraft';
import { sessionNoteLog as log } from './sessionNoteLog';

export interface NoteSources extends NoteInputs {
  readonly sessionId: string;
  /**
   * The draft as stored. Template and answers take it through draftOfView, which may withhold it;
   * the assessment check and the participants see it as it is.
   */
  readonly draft: SessionNoteDraft | null;
}

type ChecklistSources = Pick<NoteSources, 'sessionId' | 'session'>;

/**
 * The order matters: isDirClient and the draft help settle isPlainDirAssessment, that the template
 * type, the type the mode, and the mode whether the draft's template may be used. Nothing is
 * caught here, so a read that rejects fails the whole load.
 */
export async function readNoteView(sources: NoteSources): Promise<NoteView> {
  const { sessionId, session, draft } = sources;
  const isDirClient = await readIsDirClient(sessionId);
  const isPlainDirAssessment = await usesDirAssessmentNote(
    { encounterAssignmentId: sessionId, encounterClass: session.class, serviceType: session.serviceType },
    isDirClient,
    async () => draft,
  );
  const templateType = templateTypeOf(session, isPlainDirAssessment);
  const mode = await decideNoteView(sessionId, sources, templateType);
  const current = await loadConfiguredNoteTemplate(session.serviceType, {
    encounterAssignmentId: sessionId,
    templateType,
  });
  // The draft's template goes before the configured one, which is then consulted for section
  // prompts only. Without one in the draft the current template is used and isTemplatePinned is
  // false, which lets moveOlderAnswers move the narrative into a field.
  const pinned = templateFromDraft(draftOfView(sources, mode), templateType);
  const template = pinned ? carryOverSectionPrompts(pinned, current) : current;
  return {
    mode,
    templateType,
    isDirClient,
    isPlainDirAssessment,
    template,
    isTemplatePinned: pinned !== null,
    isTemplateMissing: sources.hasTemplates && isConfigurableTemplateType(templateType) && !template,
  };
}

/** A draft that isn't what was saved in the end is no part of a saved note. */
function draftOfView({ session, draft }: NoteSources, mode: NoteViewMode): SessionNoteDraft | null {
  // Trimming makes "Went well " in the draft equal to "Went well" in the session. With no
  // narrative on either side both are undefined and count as the same, while undefined against an
  // empty string does not.
  const isSavedText = draft?.narrative?.trim() === session.narrativeText?.trim();
  // In a mode that isn't a saved note the draft passes whatever its text says: words that differ
  // from the session's are just what a form must restore.
  return isSavedNote({ mode }) && !isSavedText ? null : draft;
}

/**
 * Needs the view that readNoteView gave for the same sources. The three reads run together, and
 * one that rejects fails them all.
 */
export async function readNoteForm(sources: NoteSources, view: NoteView): Promise<Partial<NoteState>> {
  const { sessionId, session } = sources;
  const draft = draftOfView(sources, view.mode);
  const [participants, checklistItems, techniques] = await Promise.all([
    readParticipants(sources, view),
    readChecklist(sources, view),
    readTechniques(sessionId, view, draft),
  ]);
  const fresh = { narrativeText: session.narrativeText ?? '', participants, checklistItems };
  const answers = restoreAnswers(draft, fresh, isConfigurableTemplateType(view.templateType));
  // The session's text is spread last so that it wins over a narrative from the draft. Answers of
  // a saved note stay where they are; only the others go on to moveOlderAnswers.
  if (isSavedNote(view)) return { ...techniques, ...answers, narrativeText: fresh.narrativeText };
  return { ...techniques, ...moveOlderAnswers(answers, view) };
}

/** What the draft alone can give, when the contents of the form can't be read: everything that was typed. */
export function restoreDraftAlone(sources: NoteSources, state: NoteState): Partial<NoteState> {
  // Reads nothing, so it works after a failed load. Participants and checklist come from the state
  // already shown. The model calls it in noteForm mode alone, and the draft is taken without
  // asking draftOfView.
  const { session, draft } = sources;
  const { participants, checklistItems } = state;
  const fresh = { narrativeText: session.narrativeText ?? '', participants, checklistItems };
  const answers = restoreAnswers(draft, fresh, isConfigurableTemplateType(state.templateType));
  const addedTechniques = draft?.interventionTechniqueEntries ?? [];
  return { ...moveOlderAnswers(answers, state), addedTechniques };
}

/** Without the people on record roles stand in for them, but never for people whom the draft holds: they would be lost. */
async function readParticipants(
  { sessionId, session, draft }: NoteSources,
  { templateType, template, isDirClient }: NoteView,
): Promise<ParticipantEntry[]> {
  const sections = template?.sections;
  const contacts = sectionsCollectParticipantContacts(sections)
    ? await listSessionContacts(sessionId).catch((error) => {
        log.warn('Session contacts read failed:', error);
        // Rethrown, the error fails the load, and the model turns to restoreDraftAlone for a
        // noteForm. Otherwise contacts are null, the same value as for a template that collects
        // none.
        if (draft?.participantEntries?.some(({ id }) => isContactParticipantId(id))) throw error;
        return null;
      })
    : null;
  return defaultParticipants({
    templateType,
    session,
    configuredRoles: configuredSessionDataOptions(sections, SESSION_DATA_ITEMS.participantRoles),
    isDirLearner: isDirClient,
    contacts,
  });
}

async function readChecklist(sources: NoteSources, view: NoteView): Promise<NoteChecklistItem[]> {
  const items = listItems(sources, view);
  if (items.length === 0) return items;
  // Sections that failed are accepted here, so the form still opens with what could be read;
  // readChecklistAnew is stricter.
  return attachDayActivity(items, await NdtAutoPopulationService.loadAutoPopulatedItems(sources.sessionId));
}

/** With what has happened on the day so far; null when that can't be read. */
export async function readChecklistAnew(
  sources: ChecklistSources,
  view: NoteView,
): Promise<NoteChecklistItem[] | null> {
  const activity = await NdtAutoPopulationService.loadAutoPopulatedItems(sources.sessionId);
  // One failed section is enough to refuse the whole answer: on null, refreshChecklist leaves the
  // items on screen as they are.
  return activity.failedSections.length > 0 ? null : attachDayActivity(listItems(sources, view), activity);
}

function listItems(
  { session }: ChecklistSources,
  { templateType, template, isDirClient }: NoteView,
): NoteChecklistItem[] {
  return buildChecklist({
    templateType,
    learnerName: learnerFirstNameForNote(session),
    isDirClient,
    options: configuredSessionDataOptions(template?.sections, SESSION_DATA_ITEMS.sessionSummaryChecklist),
  });
}

async function readTechniques(sessionId: string, { templateType }: NoteView, draft: SessionNoteDraft | null) {
  if (templateType !== 'directTreatment') {
    // Empty lists rather than no fields: the result is merged into the store, where a missing
    // field would leave the techniques of an earlier load standing.
    return { techniques: [], preselectedTechniqueIds: [], selectedTechniqueIds: [], addedTechniques: [] };
  }
  // Both are needed before ids can be matched: an id on a target takes the catalogue's own
  // spelling, and one that the catalogue lacks is kept, not dropped.
  const [techniques, idsOnTargets] = await Promise.all([
    InterventionTechniquesService.loadTechniques('ALL'),
    InterventionTechniquesService.getSelectedForEncounter(sessionId),
  ]);
  // Targets may hold an id in other letters than the catalogue.
  const preselectedTechniqueIds = idsOnTargets.map(
    (id) => techniques.find((technique) => idsEqual(technique.id, id))?.id ?? id,
  );
  return {
    techniques,
    preselectedTechniqueIds,
    selectedTechniqueIds: restoreTechniqueIds(draft, preselectedTechniqueIds),
    addedTechniques: draft?.interventionTechniqueEntries ?? [],
  };
}
