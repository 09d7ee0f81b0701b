// Derives what the views of the note need from its model and from the data of its session.
import { useMemo } from 'react';
import { useStore } from 'zustand';
import { fieldUsesInsights } from '../../../services/notes/narrative/insightCategories';
import { learnerFirstNameForNote } from '../../../services/notes/narrative/learnerToken';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useSessionInsights } from '../insights/useSessionInsights';
import type { SessionNoteTabProps } from '../SessionNoteTabProps';
import type { ShownNote } from './NoteContext';
import { isConfiguredNote, isPlainNote, type NoteState } from './NoteState';
import { CARRIED_NOTES_KEY, noteSections } from './noteSections';
import { hasNoForm, type SessionNoteModel } from './SessionNoteModel';
import { type CollectedData, sessionDataItems } from './sessionDataItems';

/**
 * Listens to the whole state of the note, so it runs again on each change of it. The memos keep
 * sections, items and insights the same objects until their own inputs change; the returned object
 * itself is new each time.
 */
export function useShownNoteValue(
  note: SessionNoteModel,
  session: SessionNoteTabProps['session'],
  tabId: string,
): ShownNote {
  const state = useStore(note.store);
  const { template, templateType, responses } = state;
  const isTreatment = templateType === 'directTreatment';
  // The flag is true only for a direct treatment note that has a form.
  const collected = useSessionInsights(note.sessionId, isTreatment && !hasNoForm(state));
  const runsHere = useSessionsStore(({ inProgressSession }) => inProgressSession?.id === note.sessionId);

  const learnerName = learnerFirstNameForNote(session);
  // The presence of the key counts, not its value: an answer emptied to '' still counts as
  // carried.
  const hasCarriedNotes = CARRIED_NOTES_KEY in responses;
  const sections = useMemo(
    () => noteSections(template, { templateType, learnerName, hasCarriedNotes }),
    [template, templateType, learnerName, hasCarriedNotes],
  );
  const items = useSessionDataItems(state, collected);
  // A load that still runs is passed on only if the note shows insights at all.
  const loading = collected.loading && showsInsights(state);
  // Either source is enough: the store may hold this session as the running one before or after
  // its status says so.
  const inProgress = runsHere || session.status === 'in-progress';
  const insights = useMemo(
    () => ({ insights: collected.insights, loading, inProgress }),
    [collected.insights, loading, inProgress],
  );
  return { tabId, note, state, sections, items, collected, insights };
}

/**
 * A configured note goes by its fields, whatever its templateType: one field that uses insights is
 * enough, and without a template the answer is false. Any other note must be direct treatment and
 * not plain.
 */
export function showsInsights(state: NoteState): boolean {
  if (!isConfiguredNote(state)) return state.templateType === 'directTreatment' && !isPlainNote(state);
  return (state.template?.sections ?? []).some(({ fields }) => fields.some(fieldUsesInsights));
}

/** Made anew only when something they tell has changed: typing goes on beside them. */
function useSessionDataItems(state: NoteState, collected: CollectedData): SessionDataSentences {
  // The fields are taken one by one because the state object is replaced while somebody types. A
  // field that sessionDataItems comes to need must go into both the object and the dependency
  // list, or the sentences go stale.
  const { templateType, participants, checklistItems, additionalActivities } = state;
  const { techniques, selectedTechniqueIds, addedTechniques } = state;
  const { insights, skillTargetCount } = collected;
  return useMemo(
    () =>
      sessionDataItems(
        {
          templateType,
          participants,
          checklistItems,
          additionalActivities,
          techniques,
          selectedTechniqueIds,
          addedTechniques,
        },
        { insights, skillTargetCount },
      ),
    [
      templateType,
      participants,
      checklistItems,
      additionalActivities,
      techniques,
      selectedTechniqueIds,
      addedTechniques,
      insights,
      skillTargetCount,
    ],
  );
}
