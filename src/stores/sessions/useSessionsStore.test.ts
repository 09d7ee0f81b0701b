/*
 * Runs the real sessions store against a clinical database and checks what the store shows after
 * loads, choices, failures and changes of account. Before a test the database and the stores are
 * reset, the clinician is signed in and the day view is loaded, so that the tests start from the
 * same five sessions. Changes from elsewhere are written with SQL straight into the tables, and
 * the store sees them at its next read. Where the order of events matters, holdRead stops a read
 * halfway, the test acts meanwhile, and the late rows then arrive.
 */
import { addDays, startOfDay } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { runWithAdmissionClosed, setCommandRefusalListener } from '../../ground/platform/commandGate';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { useAuthStore } from '../auth/useAuthStore';
import { useSessionsStore } from './useSessionsStore';

const clinical = setUpClinicalDb();
const store = () => useSessionsStore.getState();
/**
 * Today's sessions in the order in which the list shows them. The same names serve as expected
 * value and as the way back from an id to a name.
 */
const names = ['submitted', 'ready', 'pending', 'today-1300', 'today-1500'];
/**
 * An id that belongs to none of the names comes through as it is, so an unexpected session makes
 * the comparison fail instead of dropping out of it.
 */
const shownNames = () =>
  store().sessions.map(({ id }) => names.find((name) => clinical.id(`session-${name}`) === id) ?? id);

beforeEach(async () => {
  // Mocks go first: a test may leave executeSql rejecting, and the steps below need the database.
  vi.restoreAllMocks();
  await clinical.reset();
  await databaseService.ensureAppSessionsTable();
  await clinical.rows('DELETE FROM AppLocalVariable');
  resetAllStores();
  // The account is set after the stores are emptied and before setViewMode, which starts the first
  // load.
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true, isFastEnvSwitch: false });
  await store().setViewMode('day');
});
afterEach(() => useAuthStore.setState({ userId: null }));

/** Holds the next read of the database that the condition picks until it is let go. */
function holdRead(isHeld: (sql: string) => boolean) {
  // The real method is taken before the spy replaces it; looked up later, it would be the mock,
  // which would then call itself.
  const read = databaseService.executeSql.bind(databaseService);
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // The executor runs at once, so the spy is in place when holdRead returns. The promise resolves
  // when the first picked read has its rows.
  const held = new Promise<void>((resolve) => {
    vi.spyOn(databaseService, 'executeSql').mockImplementation(async (sql, params) => {
      // The rows are read before the wait. What is held is therefore the state from before
      // anything the test does in the meantime, as with a slow load. After the release, later
      // picked reads pass without waiting.
      const rows = await read(sql, params);
      if (isHeld(sql)) {
        resolve();
        await released;
      }
      return rows as never;
    });
  });
  return { held, release };
}
/**
 * Picks the query of the list by two pieces of its text; reads without both of them go through
 * unhindered.
 */
const isListRead = (sql: string) => sql.includes('serviceChainGap') && sql.includes('ORDER BY');

describe('the list of sessions', () => {
  it('shows the day with settled statuses and what the filters can offer', () => {
    expect(shownNames()).toEqual(names);
    expect(store().sessions.map(({ status }) => status)).toEqual([
      'submitted',
      'ready-to-submit',
      'pending-validation',
      'scheduled',
      'scheduled',
    ]);
    expect(store().availableStudents).toEqual([{ id: clinical.id('mia'), name: 'Mia Stone' }]);
    expect(store()).toMatchObject({ isLoading: false, error: null, unsyncedSessionCount: 0 });
  });

  it('shows no cancellation that the account does not take', async () => {
    const told = vi.fn();
    setCommandRefusalListener(told);
    const id = clinical.id('session-today-1500');
    // While admission is closed the command answers false, the session keeps its status, and the
    // listener hears of the refusal once.
    await runWithAdmissionClosed(async () => {
      expect(store().cancelSession(id, 'Holiday')).toBe(false);
      expect(store().getSessionById(id)?.status).toBe('scheduled');
    });
    expect(told).toHaveBeenCalledOnce();
    // The listener outlives the test, so it is taken away again.
    setCommandRefusalListener(null);
  });

  it('keeps the objects of sessions that a reload finds unchanged', async () => {
    const before = store().sessions;
    await store().loadSessions();
    // Compares by identity and position: an equal copy counts as changed, and so does a session in
    // another place.
    expect(store().sessions.map((session, index) => session === before[index])).not.toContain(false);
  });

  it.each(['session-ready', 'session-submitted'])(
    'shows the note of a session as another device has changed it: %s',
    async (name) => {
      const id = clinical.id(name);
      // Changes just the rows that already hold a text, as the observations of a session without
      // one are not its note.
      const change = (text: string, outline: string) =>
        clinical.rows(
          `UPDATE msemr_observation SET kvtemr_valuetext = ?, kvt_valuejson = ?
           WHERE kvt_encounterservice_id = ? AND kvtemr_valuetext IS NOT NULL`,
          ...[text, outline, id],
        );
      const note = () => store().getSessionById(id);
      await change('Newer text', '{"sections":[]}');
      await store().loadSessions();
      expect(note()).toMatchObject({ narrativeText: 'Newer text', narrativeJson: '{"sections":[]}' });
      await change('Newest text', '{"sections":[]}');
      // The refresh of a single session has to bring the new note too, without a load of the whole
      // list.
      await store().refreshSessionStatus(id);
      expect(note()?.narrativeText).toBe('Newest text');
    },
  );

  it('calls a validated session without a note ready at no time', async () => {
    const id = clinical.id('session-pending');
    await clinical.rows(
      'DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ? AND kvtemr_valuetext IS NOT NULL',
      id,
    );
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET kvt_validationstatus = 'Passed' WHERE id = ?",
      id,
    );
    const shown = new Set<unknown>();
    // Collects the status at each change of the store. The set keeps different values in the order
    // of their first appearance, so a "ready-to-submit" that shows for a moment between the two
    // expected ones would be caught.
    const end = useSessionsStore.subscribe(() => shown.add(store().getSessionById(id)?.status));
    await store().loadSessions();
    end();
    expect([...shown]).toEqual(['pending-validation', 'incomplete']);
  });

  it('follows the latest of two quick choices', async () => {
    const { held, release } = holdRead(isListRead);
    const first = store().setDate(addDays(new Date(), 1));
    await held;
    // New reads go straight to the database again, while the read for tomorrow still waits for its
    // release. The choice of today thus finishes first, and the older answer comes last and must
    // be dropped.
    vi.mocked(databaseService.executeSql).mockRestore();
    await store().setDate(new Date());
    release();
    await first;
    expect(shownNames()).toEqual(names);
  });

  it('keeps the session that a screen shows, whatever the filters say', async () => {
    store().setPinnedSessionId(clinical.id('session-ready'));
    await store().setStatusFilter(['scheduled']);
    // The pinned session has the status "ready-to-submit", which the filter leaves out. It still
    // shows, behind the two that match.
    expect(shownNames()).toEqual(['today-1300', 'today-1500', 'ready']);
    expect([store().filtersCount(), store().areSessionsFilteredOut]).toEqual([1, true]);
    await store().clearAllFilters();
    expect(store().areSessionsFilteredOut).toBe(false);
  });

  it('keeps what the user did while it was loading', async () => {
    const id = clinical.id('session-today-1300');
    const { held, release } = holdRead(isListRead);
    const load = store().loadSessions();
    await held;
    // The held rows still have the old status and the old note. Both changes must survive when
    // these rows reach the store.
    store().cancelSession(id, 'Holiday');
    store().setSessionNarrative(clinical.id('session-ready'), 'A new note');
    release();
    await load;
    expect(store().getSessionById(id)).toMatchObject({ status: 'canceled', cancellationReason: 'Holiday' });
    expect(store().getSessionById(clinical.id('session-ready'))?.narrativeText).toBe('A new note');
  });

  it('never shows the sessions of an account that is gone', async () => {
    const { held, release } = holdRead(isListRead);
    const load = store().loadSessions();
    await held;
    // The stores are emptied between the read and its arrival, so the rows belong to an account
    // that the store no longer shows.
    resetAllStores();
    release();
    await load;
    expect(store().sessions).toEqual([]);
  });

  it('keeps the shown sessions when a reload fails, and tells of a failure only without them', async () => {
    // Every read fails from here on. A reload of the same day leaves the list as it was and
    // reports nothing, but for another day there is nothing to fall back on, so the error shows.
    vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('no such column'));
    await store().loadSessions();
    expect(store()).toMatchObject({ isLoading: false, error: null });
    expect(shownNames()).toEqual(names);
    // Today's sessions say nothing of tomorrow.
    await store().setDate(addDays(new Date(), 1));
    expect(store().error).toBe('Could not load sessions. Please try again.');
    // A read for one patient hands the failure to its caller instead.
    const ofLeo = store().fetchSessionsForPatient(clinical.id('leo'), new Date(), 'day');
    await expect(ofLeo).rejects.toThrow('no such column');
  });

  it('waits while the account is being switched', async () => {
    useAuthStore.setState({ isFastEnvSwitch: true });
    // Emptied by hand, so that a load which did run would show. With force the load runs in spite
    // of the switch.
    useSessionsStore.setState({ sessions: [] });
    await store().loadSessions();
    expect(store().sessions).toEqual([]);
    await store().loadSessions({ force: true });
    expect(shownNames()).toEqual(names);
  });
});

describe('the view of the calendar', () => {
  it('that navigation asks for ends with the visit; the user’s own choice stays', async () => {
    store().showViewModeOnce('month');
    expect(store().filters.viewMode).toBe('month');
    // Goes back to "day", which setViewMode stored before the test.
    await store().endTemporaryViewMode();
    expect(store().filters.viewMode).toBe('day');

    await store().hydrateViewMode('agenda');
    // A choice of the user's own clears the view to restore, so the end of the visit finds nothing
    // to do and "week" stays.
    await store().setViewMode('week');
    await store().endTemporaryViewMode();
    expect(store().filters.viewMode).toBe('week');
  });

  it('comes back with the app, unless no such view exists', async () => {
    await preferencesStorage.setStringAsync('sessions_view_mode', 'month');
    await store().hydrateViewMode();
    expect(store().filters.viewMode).toBe('month');
    // "year" is none of the known views, so it counts as not stored and the present "month" stays.
    await preferencesStorage.setStringAsync('sessions_view_mode', 'year');
    await store().hydrateViewMode();
    expect(store().filters.viewMode).toBe('month');
  });

  it('loads the days beside the month only for a grid', async () => {
    await store().setViewMode('month');
    const load = vi.spyOn(store(), 'loadSessions');
    // The view actions fetch loadSessions from the state at each call, which is why a spy in the
    // state sees their loads.
    useSessionsStore.setState({ loadSessions: load });
    await store().setMonthBody('list');
    expect(load).not.toHaveBeenCalled();
    vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
      (flag) => flag === 'enableSessionsMonthGrid',
    );
    await store().setMonthBody('grid');
    expect(load).toHaveBeenCalledOnce();
  });
});

describe('a single session', () => {
  it('is read anew, except one that no list may show', async () => {
    expect(await store().fetchSessionById(clinical.id('session-ready'))).toMatchObject({
      status: 'ready-to-submit',
    });
    const draft = clinical.id('session-today-1500');
    // A draft gives null, just like an id that doesn't exist.
    await databaseService.updateRecordFields('kvt_encounterassignment', draft, { statuscode: 'Draft' });
    expect(await store().fetchSessionById(draft)).toBeNull();
    expect(await store().fetchSessionById('gone')).toBeNull();
    const ofLeo = await store().fetchSessionsForPatient(clinical.id('leo'), addDays(new Date(), 1), 'day');
    expect(ofLeo.map(({ id }) => id)).toEqual([clinical.id('session-tomorrow')]);
  });

  it('that runs here is shown as running, and kept while its learner is on the way', async () => {
    const id = clinical.id('session-today-1300');
    const start = startOfDay(new Date()).toISOString();
    await databaseService.updateRecordFields('kvt_encounterassignment', id, {
      statuscode: 'InProgress',
      kvt_actualperiodstart: start,
    });
    await store().loadInProgressSession();
    expect(store().inProgressSession).toMatchObject({ id, status: 'in-progress' });
    expect(store().getSessionById(id)?.status).toBe('in-progress');
    // Two lookups must give the same object: a screen that selects the session from the store
    // would otherwise render again at each change of the store.
    expect(store().getSessionById(id)).toBe(store().getSessionById(id));

    // With the session marked as running on this device, a missing learner row doesn't end it.
    // Once the session's own row is gone, it does end.
    await databaseService.setInProgressSessionId(id);
    await clinical.rows('DELETE FROM contact WHERE id = ?', clinical.id('mia'));
    await store().loadInProgressSession();
    expect(store().inProgressSession?.id).toBe(id);
    await clinical.rows('DELETE FROM kvt_encounterassignment WHERE id = ?', id);
    await store().loadInProgressSession();
    expect(store().inProgressSession).toBeNull();
  });
});
