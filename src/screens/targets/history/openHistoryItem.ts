// Opens the screen that shows an entry of a history.
import { type HistoryItem, isDataPointType } from '../../../queries/targets/historyItem';
import { type HistoryNavigation, openDataPoint } from './dataPointRoutes';

interface HistoryContext {
  readonly targetId: string;
  readonly targetName?: string;
  readonly patientName?: string;
  readonly normalisedStatus?: string;
  readonly canEditCarePlan?: boolean;
  readonly listsInactivePhaseChanges?: boolean;
}

/** The steps of a task analysis change in its configuration. */
export const hasOwnScreen = ({ type }: HistoryItem): boolean => type !== 'stepChange';

export function openHistoryItem(
  navigation: HistoryNavigation,
  item: HistoryItem,
  context: HistoryContext,
): void {
  const { id, type } = item;
  // Editing is allowed unless the context says otherwise, and this goes to each screen but the
  // comment.
  const { targetId, targetName, patientName, normalisedStatus, canEditCarePlan: canEdit = true } = context;
  // The check also narrows type to a form that openDataPoint accepts. Each branch returns, so one
  // call opens one screen.
  if (isDataPointType(type)) {
    openDataPoint(navigation, type, id, { targetId, patientName, targetStatus: normalisedStatus, canEdit });
    return;
  }
  if (type === 'note') {
    navigation.navigate('TargetComment', { targetId, targetName, commentId: id, patientName });
    return;
  }
  // What the screens for changes have in common. Null becomes undefined, so a missing label, date
  // or name counts as a parameter that wasn't given.
  const change = {
    targetId,
    targetName,
    label: item.changeLabel ?? undefined,
    date: item.date ?? undefined,
    changedByName: item.performerName ?? undefined,
    canEdit,
  };
  // The id of the entry is passed as observationId here, but as activityId for the changes below.
  if (type === 'conditionChange') {
    navigation.navigate('ConditionChange', { ...change, observationId: id, patientName });
    return;
  }
  // Whatever type is left opens PhaseChange, even a step change, so hasOwnScreen has to be asked
  // before this function is called.
  navigation.navigate(type === 'promptChange' ? 'PromptChange' : 'PhaseChange', {
    ...change,
    activityId: id,
    changedByTitle: item.performerTitle ?? undefined,
    historyListsInactive: context.listsInactivePhaseChanges,
  });
}
