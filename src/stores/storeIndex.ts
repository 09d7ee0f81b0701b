// The one module through which screens reach the stores. It only passes on; what it passes on imports the defining
// modules, never this one.

export { buildListItems } from '../services/dataCollection/buildListItems';
export { goalPassesCareTeamFilter } from '../services/dataCollection/loading/loadFromBundledDb';
export { saveTargetObservationNoteEdit } from '../services/dataCollection/persistence/targetNotes';
export { isGroup, isTarget } from '../services/dataCollection/TargetListItem';
export { isUnconfirmedZeroBehavior } from '../services/dataCollection/targetRules';
export { UnstorableTaskAnalysisAnswersError } from '../services/dataCollection/UnstorableTaskAnalysisAnswersError';
export { useDesktopEditLockStore } from '../services/platform/useDesktopEditLockStore';
export { useAbcObservationStore, useReviewItemsForQueue } from './abc/useAbcObservationStore';
export { useAuthStore } from './auth/useAuthStore';
export { useEnvPickerStore } from './auth/useEnvPickerStore';
export { useSupportSessionStore } from './auth/useSupportSessionStore';
export { useDataCollectionStore } from './dataCollection/useDataCollectionStore';
export { useHomeDashboardStore } from './home/useHomeDashboardStore';
export type {
  Session,
  SessionFilters,
  SessionForm,
  SessionsMonthBody,
  SessionsViewMode,
} from './sessions/SessionsState';
export {
  IN_FLIGHT_SYNC_STATUSES,
  loadMySessionsInRange,
  useSessionsStore,
} from './sessions/useSessionsStore';
export { clearSidePaneMemory, createSidePaneMemory } from './sidePaneMemory';
export {
  DROPPED_CLINICAL_DATA_MESSAGE,
  PERSIST_FAILURE_MESSAGE,
  PULL_REFUSAL_MESSAGES,
  pullRefusalMessage,
  resendVerificationShown,
} from './syncMessages';
export { APPEARANCE_OPTIONS, useAppearanceStore } from './useAppearanceStore';
export { useDesktopRailCollapsed, useDesktopRailStore } from './useDesktopRailStore';
export { conversationId, totalUnread, useMessagesStore } from './useMessagesStore';
export { useStudentsStore } from './useStudentsStore';
export { useSyncStore } from './useSyncStore';
