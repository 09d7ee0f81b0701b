import { useIsDesktop } from '../../../components/page/layoutHooks';
import { observationPaneSections } from './observationPaneSections';
import { useShownListItems } from './useShownListItems';

/** Whether the list of the session's targets stands beside the data entry. */
export function useObservationsPaneVisible(encounterAssignmentId: string): boolean {
  const isDesktop = useIsDesktop();
  const { listItems } = useShownListItems(encounterAssignmentId);
  return isDesktop && observationPaneSections(listItems).length > 0;
}
