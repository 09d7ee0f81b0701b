import { useIsDesktop } from '../../../components/page/layoutHooks';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { observationPaneSections } from './observationPaneSections';

/** Whether the list of the session's targets stands beside the data entry. */
export function useObservationsPaneVisible(encounterAssignmentId: string): boolean {
  const isDesktop = useIsDesktop();
  const hasSections = useDataCollectionStore(
    (state) =>
      state.encounterAssignmentId === encounterAssignmentId &&
      observationPaneSections(state.listItems).length > 0,
  );
  return isDesktop && hasSections;
}
