// The store through which every data point of a session passes: the session's list of targets, and the one target that
// is open for data entry.
import { create } from 'zustand';
import { createEditActions } from './createEditActions';
import { createLoadingActions } from './createLoadingActions';
import { createQuickEntryActions } from './createQuickEntryActions';
import { createRecordingActions } from './createRecordingActions';
import { createTargetCommentActions } from './createTargetCommentActions';
import { createTaskAnalysisActions } from './createTaskAnalysisActions';
import { type DataCollectionState, initialDataCollectionFields } from './DataCollectionState';

export const useDataCollectionStore = create<DataCollectionState>((_set, _get, store) => ({
  ...initialDataCollectionFields(),
  ...createLoadingActions(store),
  ...createRecordingActions(store),
  ...createTaskAnalysisActions(store),
  ...createQuickEntryActions(store),
  ...createEditActions(store),
  ...createTargetCommentActions(store),
}));
