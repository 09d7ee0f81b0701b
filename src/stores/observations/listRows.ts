// The rows of the session's list, and the target that is open beside them.
import {
  followedSettings,
  isTarget,
  type SessionSummary,
  type TargetListItem,
} from '../../services/observations/TargetListItem';
import { meetsMinimumTrials } from '../../services/observations/targetRules';
import type { DataCollectionStore } from './DataCollectionState';

export function findListRow(store: DataCollectionStore, targetId: string): TargetListItem | undefined {
  return store
    .getState()
    .listItems.find((item): item is TargetListItem => isTarget(item) && item.id === targetId);
}

export function setListRowSummary(
  store: DataCollectionStore,
  targetId: string,
  summary: Partial<SessionSummary>,
): void {
  changeListRow(store, targetId, (row) => {
    const { minTrials, totalTrials } = { ...row, ...summary };
    return { ...row, ...summary, isMinimumTrialsMet: meetsMinimumTrials(minTrials, totalTrials) };
  });
}

/** On the open target, and on its row when the session is the loaded one. */
export function showFollowedSettings(store: DataCollectionStore, target: TargetListItem): void {
  const { currentTarget } = store.getState();
  const settings = followedSettings(target);
  if (findOpenTarget(store, target.id)) changeListRow(store, target.id, (row) => ({ ...row, ...settings }));
  if (currentTarget) {
    store.setState({ currentTarget: { ...currentTarget, ...settings, ...answersOf(currentTarget) } });
  }
}

/**
 * What can be answered, with what stands above the buttons. On an open target it stays until that is opened again: a hand
 * that rests would press another answer.
 */
export function answersOf(target: TargetListItem) {
  const { formOfMeasure, formOfMeasureDetail, taPrompting, isPromptAcrossSessions, promptLevels } = target;
  const { activePromptLevelId, activePromptLevelName, promptDelaySeconds, sdInstructions } = target;
  return {
    formOfMeasure,
    formOfMeasureDetail,
    taPrompting,
    isPromptAcrossSessions,
    promptLevels,
    activePromptLevelId,
    activePromptLevelName,
    promptDelaySeconds,
    sdInstructions,
  };
}

/** The open target, when it is this one and belongs to the loaded session. */
export function findOpenTarget(store: DataCollectionStore, targetId: string): TargetListItem | null {
  const { currentTarget, currentTargetEncounterAssignmentId, encounterAssignmentId } = store.getState();
  const isOpen =
    currentTarget?.id === targetId && currentTargetEncounterAssignmentId === encounterAssignmentId;
  return isOpen ? currentTarget : null;
}

function changeListRow(
  store: DataCollectionStore,
  targetId: string,
  change: (row: TargetListItem) => TargetListItem,
): void {
  const { listItems } = store.getState();
  store.setState({
    listItems: listItems.map((item) => (isTarget(item) && item.id === targetId ? change(item) : item)),
  });
}
