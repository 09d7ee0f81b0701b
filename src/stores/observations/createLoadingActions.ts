// Loading and leaving a session's list and its targets.
import { awaitDataCollectionWrites } from '../../services/observations/persistence/dataCollectionWrites';
import { type DataCollectionStore, INITIAL_FIELDS, type LoadingActions } from './DataCollectionState';
import { beginLoad } from './loadGenerations';
import { loadTargetsForSession } from './loadTargetList';
import { clearCurrentTarget, loadTargetDetail, refreshTaScoringSettings } from './openTarget';

/**
 * Binds the loading actions to one store and hands their work to the functions that load lists,
 * open targets and wait for writes; the session status and the reset are set on the store
 * directly.
 */
export const createLoadingActions = (store: DataCollectionStore): LoadingActions => ({
  loadTargetsForSession: (...request) => loadTargetsForSession(store, ...request),
  loadTargetDetail: (targetId) => loadTargetDetail(store, targetId),
  refreshTaScoringSettings: () => refreshTaScoringSettings(store),
  clearCurrentTarget: () => clearCurrentTarget(store),
  setSessionStatus: (sessionStatus) => store.setState({ sessionStatus }),
  /** What is still being read belongs to the account that went away. */
  reset() {
    // No load follows these two: they only make answers still on their way out of date.
    beginLoad('list');
    beginLoad('target');
    // The version is carried over because panels watch it rise; starting at 0 again could repeat a
    // number they have already seen.
    const { taSettings, targetCommentsVersion } = store.getState();
    store.setState({ ...INITIAL_FIELDS, taSettings, targetCommentsVersion });
  },
  awaitPendingWrites: awaitDataCollectionWrites,
});
