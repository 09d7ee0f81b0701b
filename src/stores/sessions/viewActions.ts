// Which period the calendar shows, in which view and through which filters. The user's own choice of a view is stored;
// one that navigation asks for holds only until the calendar is left.
import { STORAGE_KEYS } from '../../config/storageKeys';
import { logger } from '../../ground/logger/logger';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { stepPeriod } from '../../services/sessions/list/sessionPeriods';
import { useAuthStore } from '../auth/useAuthStore';
import { isGridMonth } from './SessionLoad';
import type {
  SessionFilters,
  SessionsMonthBody,
  SessionsStore,
  SessionsViewMode,
  SessionViewActions,
} from './SessionsState';
import { sessionsMemory } from './sessionsMemory';

/**
 * These lists also decide which stored strings count: readChoice drops a value that isn't in them.
 */
const VIEW_MODES: readonly SessionsViewMode[] = ['day', 'week', 'month', 'agenda'];
const MONTH_BODIES: readonly SessionsMonthBody[] = ['list', 'grid'];

const log = logger.child('SessionsStore');

/**
 * The actions write the choice into the state first and then call loadSessions from there. Those
 * that load return its promise, so a caller can wait for the list.
 */
export function createViewActions(store: SessionsStore): SessionViewActions {
  const { getState, setState } = store;
  const setFilters = (change: Partial<SessionFilters>) =>
    setState({ filters: { ...getState().filters, ...change } });
  const filterBy = (change: Partial<SessionFilters>) => {
    setFilters(change);
    return getState().loadSessions();
  };
  /** Another view shows other days: nothing of the last one stays. */
  const showView = (viewMode: SessionsViewMode, monthBody = getState().monthBody) => {
    setFilters({ viewMode });
    // The list is emptied together with the loading flag, so that no screen takes the empty list
    // for a period without sessions.
    setState({ monthBody, isLoading: true, sessions: [] });
    return getState().loadSessions();
  };
  const step = (direction: 1 | -1) => {
    // Read at each call. setDate writes the new date before it loads, so two quick steps move two
    // periods even if the first load still runs.
    const { date, viewMode } = getState().filters;
    return getState().setDate(stepPeriod(date, viewMode, direction, useAuthStore.getState().weekStartsOn));
  };

  return {
    setDate(date) {
      // The old sessions stay in the list while the new ones load. The flag is set before the date
      // changes, so the new date doesn't appear with the old list as if that were settled.
      setState({ isLoading: true });
      return filterBy({ date });
    },
    goToNextPeriod: () => step(1),
    goToPreviousPeriod: () => step(-1),
    goToToday: () => getState().setDate(new Date()),

    setViewMode(viewMode) {
      // A new epoch tells a hydrateViewMode or endTemporaryViewMode that still waits for storage
      // that its answer is out of date.
      sessionsMemory.viewModeEpoch += 1;
      setState({ viewModeToRestore: null });
      preferencesStorage.setString(STORAGE_KEYS.SESSIONS_VIEW_MODE, viewMode);
      return showView(viewMode);
    },

    async setMonthBody(monthBody) {
      const { monthBody: current, filters } = getState();
      if (monthBody === current) return;
      preferencesStorage.setString(STORAGE_KEYS.SESSIONS_MONTH_BODY, monthBody);
      // A grid also shows days of the months beside it.
      if (filters.viewMode === 'month' && isGridMonth(monthBody) !== isGridMonth(current)) {
        await showView('month', monthBody);
      } else {
        setState({ monthBody });
      }
    },

    async hydrateViewMode(requested) {
      // Done before the first await, while the filters still hold the view to come back to.
      if (requested) rememberViewMode(store);
      const epoch = sessionsMemory.viewModeEpoch;
      const storedMode = await readChoice(STORAGE_KEYS.SESSIONS_VIEW_MODE, VIEW_MODES, 'view mode');
      const storedBody = await readChoice(STORAGE_KEYS.SESSIONS_MONTH_BODY, MONTH_BODIES, 'month body');
      const { monthBody: currentBody, filters } = getState();
      // If the call began at epoch 3 and the user picks "week" during the reads, the epoch is 4:
      // both the requested and the stored view are dropped and "week" stays. Without such a choice
      // the requested view wins, then the stored one, then the present one.
      const hasChosen = sessionsMemory.viewModeEpoch !== epoch;
      const viewMode = (hasChosen ? undefined : (requested ?? storedMode)) ?? filters.viewMode;
      const monthBody = storedBody ?? currentBody;
      const hasOtherDays = viewMode === 'month' && isGridMonth(monthBody) !== isGridMonth(currentBody);
      if (viewMode !== filters.viewMode || hasOtherDays) await showView(viewMode, monthBody);
      else if (monthBody !== currentBody) setState({ monthBody });
    },

    // Neither stores the view nor starts a load. The view to restore is noted before the filter
    // changes, or the temporary view itself would be noted.
    showViewModeOnce(viewMode) {
      sessionsMemory.viewModeEpoch += 1;
      rememberViewMode(store);
      setFilters({ viewMode });
    },

    async endTemporaryViewMode() {
      const { viewModeToRestore } = getState();
      if (!viewModeToRestore) return;
      sessionsMemory.viewModeEpoch += 1;
      // The call takes an epoch of its own, so a choice or a second call during the read makes
      // this one give up. The stored view goes before the remembered one, which serves when
      // nothing valid is stored.
      const epoch = sessionsMemory.viewModeEpoch;
      const storedMode = await readChoice(STORAGE_KEYS.SESSIONS_VIEW_MODE, VIEW_MODES, 'view mode');
      if (sessionsMemory.viewModeEpoch !== epoch) return;
      setState({ viewModeToRestore: null });
      const viewMode = storedMode ?? viewModeToRestore;
      if (viewMode !== getState().filters.viewMode) await showView(viewMode);
    },

    setStatusFilter: (statusFilter) => filterBy({ statusFilter }),
    setLocationFilter: (locationFilter) => filterBy({ locationFilter }),
    setServiceFilter: (serviceFilter) => filterBy({ serviceFilter }),
    setAllFilters: (statusFilter, locationFilter, serviceFilter, studentFilter) =>
      filterBy({ statusFilter, locationFilter, serviceFilter, studentFilter }),
    clearAllFilters: () =>
      filterBy({ statusFilter: [], locationFilter: [], serviceFilter: [], studentFilter: [] }),
    filtersCount() {
      const { statusFilter, locationFilter, serviceFilter, studentFilter } = getState().filters;
      // Counts chosen values, not kinds of filter: two statuses and one location make 3.
      return [statusFilter, locationFilter, serviceFilter, studentFilter].flat().length;
    },
  };
}

/**
 * A view already noted is kept. When navigation leads from "day" to "month" and on to "agenda",
 * the way back is still "day".
 */
function rememberViewMode({ getState, setState }: SessionsStore): void {
  const { viewModeToRestore, filters } = getState();
  setState({ viewModeToRestore: viewModeToRestore ?? filters.viewMode });
}

/** Undefined when nothing valid is stored. */
async function readChoice<Choice extends string>(
  key: string,
  choices: readonly Choice[],
  what: string,
): Promise<Choice | undefined> {
  // A failed read is logged and then treated like a missing value, so callers need just the one
  // fallback.
  try {
    const stored = await preferencesStorage.earlyGetString(key);
    return choices.find((choice) => choice === stored);
  } catch (error) {
    log.warn(`could not read the persisted ${what}`, error);
    return undefined;
  }
}
