// The sessions store: the practitioner's sessions of the period that the calendar shows, the session that runs on this
// device, and everything a user does with a session. It follows the sync, and is emptied when the account goes away.
import { create } from 'zustand';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { registerFollowingStore } from '../../services/accounts/signIn/followingStores';
import { registerWorkCheck } from '../../services/desktopUpdate/workChecks';
import { resetValidationRearms } from '../../services/sessions/status/validationRearms';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { syncService } from '../../services/sync/syncService';
import { createSessionLookup } from './createSessionLookup';
import { endSession } from './endSession';
import { autoSyncUnsyncedNotice, followSyncStatus } from './hiddenSessions';
import { loadInProgressSession } from './loadInProgressSession';
import { loadSessions } from './loadSessions';
import { handInAgain, markReadyToSubmit } from './markReadyToSubmit';
import { fetchSessionById, fetchSessionsForPatient, readMySessionsInRange } from './readSessions';
import { reloadIfCorrected } from './recheckDeclined';
import { refreshSessionStatus } from './refreshSessionStatus';
import {
  initialSessionsFields,
  type Session,
  type SessionChangeActions,
  type SessionListActions,
  type SessionsState,
  type SessionsStore,
} from './SessionsState';
import { createSession, submitSession, updateSession } from './saveSession';
import { changeSession, forgetSessions, isLoadDue, sessionsMemory } from './sessionsMemory';
import { showStoredTimes } from './showStoredTimes';
import { startSession } from './startSession';
import {
  cancelSession,
  checkStatusChangeIntents,
  clearRejectedStatusChange,
  rescheduleSession,
} from './statusChanges';
import { forgetUnlistedSession, readUnlistedSession } from './unlistedSessions';
import { createViewActions } from './viewActions';

// For callers outside this program.
export { readSessionRows } from '../../services/sessions/list/readSessionRows';
export { applyStatusPipeline } from '../../services/sessions/status/applyStatusPipeline';
export { IN_FLIGHT_SYNC_STATUSES } from '../../services/sync/scheduler/SyncStatus';

/**
 * Binds the store to the functions that do the work. They get the whole store instead of a copy of
 * its state, so after an await they can read what has changed meanwhile.
 */
const createListActions = (store: SessionsStore): SessionListActions => ({
  loadSessions: (options) => loadSessions(store, options),
  getSessionById: createSessionLookup(store),
  fetchSessionById: (id) => fetchSessionById(store, id),
  readUnlistedSession: (id, isShown) => readUnlistedSession(store, id, isShown),
  forgetUnlistedSession: (id) => forgetUnlistedSession(store, id),
  fetchSessionsForPatient: (...query) => fetchSessionsForPatient(store, ...query),
  loadInProgressSession: (options) => loadInProgressSession(store, options),
  showStoredTimes: (id) => showStoredTimes(store, id),
  setPinnedSessionId: (pinnedSessionId) => store.setState({ pinnedSessionId }),
  setSessionNarrative(id, narrativeText, narrativeJson) {
    // The note is in the store before the refresh starts, and the refresh isn't awaited, so typing
    // doesn't wait for it.
    changeSession(store, id, { narrativeText, narrativeJson });
    // The length of the note may decide whether the session is complete.
    void refreshSessionStatus(store, id);
  },
  autoSyncUnsyncedNotice: () => autoSyncUnsyncedNotice(store),
  // Clears what belongs to the last account and shows loading until the next one's sessions come.
  // Unlike reset, it leaves the filters and sessionsMemory as they are.
  awaitOtherAccount() {
    store.setState({
      sessions: [],
      inProgressSession: null,
      pinnedSessionId: null,
      isLoading: true,
      error: null,
    });
  },
  // The memory beside the state goes first, so that subscribers which run during setState no
  // longer find the old account's entries there. setState merges, so the actions stay.
  reset() {
    forgetSessions();
    store.setState(initialSessionsFields());
  },
});

const createChangeActions = (store: SessionsStore): SessionChangeActions => ({
  startSession: (id, ...options) => startSession(store, id, ...options),
  endSession: (id, options) => endSession(store, id, options),
  cancelSession: (id, reason) => cancelSession(store, id, reason),
  rescheduleSession: (id) => rescheduleSession(store, id),
  markReadyToSubmit: (id) => markReadyToSubmit(store, id),
  handInAgain: (id) => handInAgain(store, id),
  submitSession: (id, isOnline) => submitSession(store, id, isOnline),
  createSession: (form) => createSession(store, form),
  updateSession: (id, form) => updateSession(store, id, form),
  refreshSessionStatus: (id) => refreshSessionStatus(store, id),
  clearRejectedStatusChange: (id) => clearRejectedStatusChange(store, id),
  // Snapshots live in sessionsMemory and not in the state: setting or clearing one wakes no
  // subscriber, and a screen has to ask for it. Null means that the session has none.
  getSessionActivityThresholdSnapshot: (id) => sessionsMemory.thresholdSnapshots.get(id) ?? null,
  setSessionActivityThresholdSnapshot: (id, snapshot) =>
    void sessionsMemory.thresholdSnapshots.set(id, snapshot),
  clearSessionActivityThresholdSnapshot: (id) => void sessionsMemory.thresholdSnapshots.delete(id),
});

/**
 * The loading flag stands after the initial fields and so wins over theirs: before the first load,
 * an empty list doesn't pass for a day without sessions. A reset uses the initial fields alone.
 */
export const useSessionsStore = create<SessionsState>()((_set, _get, store) => ({
  ...initialSessionsFields(),
  isLoading: true,
  ...createListActions(store),
  ...createViewActions(store),
  ...createChangeActions(store),
}));

/**
 * The practitioner's own sessions between the two times, with settled statuses but without their notes. Null without a
 * database or a user. Rejects when the read fails.
 */
export const loadMySessionsInRange = (start: Date, end: Date): Promise<Session[] | null> =>
  readMySessionsInRange(useSessionsStore, start, end);

/**
 * Runs after a sync has landed. When a load is due, the list and the running session are read
 * again; otherwise just reloadIfCorrected runs. The status changes that the user asked for are
 * checked in both cases. All of it starts together, so none of these may count on another having
 * finished.
 */
async function followLandedSync(): Promise<void> {
  const { loadSessions: load, loadInProgressSession: loadRunning } = useSessionsStore.getState();
  const loads = isLoadDue(useSessionsStore) ? [load(), loadRunning()] : [reloadIfCorrected(useSessionsStore)];
  await Promise.all([...loads, checkStatusChangeIntents(useSessionsStore)]);
}

// From here on the module ties the store to the rest of the app. This happens once, when the
// module is first imported, and has to stand below the creation of the store.
onSyncLanded(() => void followLandedSync());
syncService.onStatusChange((status) => followSyncStatus(useSessionsStore, status));

// Once nothing is hidden any more, the next hidden session gets a notice with a sync of its own.
useSessionsStore.subscribe((state, previous) => {
  // True only on the step down to zero: 2 to 0 counts, 2 to 1 and 0 to 0 don't.
  const isResolved = previous.unsyncedSessionCount > 0 && state.unsyncedSessionCount === 0;
  // The setState below calls this subscriber again, but by then both counts are 0, so it ends
  // there. The check of the two flags saves a change that would wake subscribers for nothing.
  if (isResolved && (state.unsyncedAutoSyncSpent || state.unsyncedStillHidden)) {
    useSessionsStore.setState({ unsyncedAutoSyncSpent: false, unsyncedStillHidden: false });
  }
});

registerFollowingStore('sessions', useSessionsStore);
registerStoreReset('sessionsStore', () => {
  // The rearms are kept outside the store, so its own reset doesn't reach them.
  resetValidationRearms();
  useSessionsStore.getState().reset();
});
// The state is read when the check is asked, so the answer follows the session that runs at that
// moment.
registerWorkCheck('sessionInProgress', () => useSessionsStore.getState().inProgressSession !== null);
