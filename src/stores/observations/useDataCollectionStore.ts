// The store through which every data point of a session passes: the session's list of targets, and the one target that
// is open for data entry.
import { create } from 'zustand';
import { getAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { registerShellCollaborator } from '../../ground/platform/shellCollaborators';
import { registerWorkCheck } from '../../services/desktopUpdate/workChecks';
import { targetInclusionSummary } from '../../services/observations/hiddenTargetNotices';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { createEditActions } from './createEditActions';
import { createLoadingActions } from './createLoadingActions';
import { createQuickEntryActions } from './createQuickEntryActions';
import { createRecordingActions } from './createRecordingActions';
import { createTargetCommentActions } from './createTargetCommentActions';
import { createTaskAnalysisActions } from './createTaskAnalysisActions';
import { type DataCollectionState, INITIAL_FIELDS } from './DataCollectionState';

/**
 * Each factory gets the store itself, not set and get, so actions from separate modules read and
 * change the same state and can call one another through it. They are spread after the fields, and
 * on an equal name the later one wins.
 */
export const useDataCollectionStore = create<DataCollectionState>((_set, _get, store) => ({
  ...INITIAL_FIELDS,
  ...createLoadingActions(store),
  ...createRecordingActions(store),
  ...createTaskAnalysisActions(store),
  ...createQuickEntryActions(store),
  ...createEditActions(store),
  ...createTargetCommentActions(store),
}));

onSyncLanded(() => {
  const { encounterAssignmentId, sessionStatus, listLoadedAtWriteEpoch, ...store } =
    useDataCollectionStore.getState();
  // An equal epoch means that no app data was written since the list was loaded, so reading it
  // again would bring nothing new.
  if (!encounterAssignmentId || listLoadedAtWriteEpoch === getAppDataWriteEpoch()) return;
  // It may have brought comments, too.
  store.bumpTargetCommentsVersion();
  void store.loadTargetsForSession(encounterAssignmentId, sessionStatus, 'sync_refresh');
});

registerStoreReset('dataCollectionStore', () => useDataCollectionStore.getState().reset());

// Each entry asks for the state when it is called; a state captured at registration would stay at
// the initial fields.
registerShellCollaborator('dataCollection', {
  awaitPendingWrites: () => useDataCollectionStore.getState().awaitPendingWrites(),
  describeTargets() {
    const { targetInclusion } = useDataCollectionStore.getState();
    // Without an inclusion its own empty value is passed on, and no summary is made.
    return targetInclusion && targetInclusionSummary(targetInclusion);
  },
  hasUnsavedCorrections: () => useDataCollectionStore.getState().isEditDirty(),
});
// Counts an open correction even when nothing in it has changed, whereas hasUnsavedCorrections
// above asks for actual changes.
registerWorkCheck('dataEdit', () => useDataCollectionStore.getState().isEditMode);
