// The stores and what screens use beside them, for callers outside this program; its own modules import the defining
// module.

export { useDesktopEditLockStore } from '../ground/platform/useDesktopEditLockStore';
export { buildListItems } from '../services/observations/buildListItems';
export { goalPassesCareTeamFilter } from '../services/observations/loading/loadFromBundledDb';
export { saveTargetObservationNoteEdit } from '../services/observations/persistence/targetNotes';
export { isGroup, isTarget } from '../services/observations/TargetListItem';
export { isUnconfirmedZeroBehavior } from '../services/observations/targetRules';
export { UnstorableTaskAnalysisAnswersError } from '../services/observations/UnstorableTaskAnalysisAnswersError';
export { useAuthStore } from './auth/useAuthStore';
export { useEnvPickerStore } from './auth/useEnvPickerStore';
export { useSupportSessionStore } from './auth/useSupportSessionStore';
export { conversationId } from './Conversation';
export { useHomeDashboardStore } from './home/useHomeDashboardStore';
export { useAbcObservationStore, useReviewItemsForQueue } from './observations/useAbcObservationStore';
export { useDataCollectionStore } from './observations/useDataCollectionStore';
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
export { totalUnread, useMessagesStore } from './useMessagesStore';
export { useStudentsStore } from './useStudentsStore';
export { useSyncStore } from './useSyncStore';
