/*
 * Reads the insights afresh from the store's target list, once pending writes are through and the
 * list is no longer loading. Whenever that gives nothing usable, the collected data that the form
 * already has are returned.
 */
import { SessionNoteTemplateService } from '../../../services/notes/template/SessionNoteTemplateService';
import { isTarget } from '../../../services/observations/TargetListItem';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { ShownNote } from '../model/NoteContext';
import type { CollectedData } from '../model/sessionDataItems';

/** For the narrative: what the form shows follows the session's data a few seconds later. */
export async function readCollected({ note, state, collected }: ShownNote): Promise<CollectedData> {
  await useDataCollectionStore.getState().awaitPendingWrites();
  await untilListIsRead();
  // Taken only after both waits, since getState returns the state of that moment.
  const { encounterAssignmentId, listItems } = useDataCollectionStore.getState();
  if (state.templateType !== 'directTreatment' || encounterAssignmentId !== note.sessionId) return collected;
  const targets = listItems.filter(isTarget);
  const loaded = await SessionNoteTemplateService.loadCategorizedInsights(note.sessionId, targets);
  // Only the insights are replaced; the other collected values stay as the form has them.
  return loaded.hasFailed ? collected : { ...collected, insights: loaded.insights };
}

/** A sync may just have brought what another device has collected. */
function untilListIsRead(): Promise<void> {
  return new Promise((settle) => {
    // A subscriber hears only of later changes, so an idle store must settle here or the promise
    // might never end.
    if (!useDataCollectionStore.getState().isLoading) return settle();
    const stop = useDataCollectionStore.subscribe(({ isLoading }) => {
      if (isLoading) return;
      stop();
      settle();
    });
  });
}
