/*
 * Drives the actions of the sessions store against a test database and compares what the store
 * shows with what the row holds. Before each test the database and the stores are reset, the clock
 * is set to 12:05:40 and one session is planned from noon to one o'clock. The push of changes, the
 * online state, the validation queue and the server's verdicts are replaced by spies, so a test
 * decides what the outside world answers and when. Changes from other devices are written straight
 * to the row, behind the store's back. Many tests hold a write, a permission or a position open,
 * act meanwhile, and then let it go to prove which side wins.
 */
import { addDays, addMinutes, startOfDay } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { isAppBusy } from '../../database/base/busyHolds';
import { connectionGenerations } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { getAccountKey, getEnvironmentName, setActiveAccount } from '../../ground/environment/environments';
import {
  drainCommands,
  runEncounterServicesCommand,
  runWithAdmissionClosed,
} from '../../ground/platform/commandGate';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import * as environmentVariables from '../../queries/environmentVariables';
import * as evvSessions from '../../queries/sessions/evvSessions';
import * as sessionDataState from '../../queries/sessions/sessionDataState';
import * as sessions from '../../queries/sessions/sessions';
import { awaitDataCollectionWrites } from '../../services/observations/persistence/dataCollectionWrites';
import { EndObservationsService } from '../../services/sessions/ending/EndObservationsService';
import {
  type DevicePosition,
  deviceLocationService,
} from '../../services/sessions/location/deviceLocationService';
import { runSessionWrite } from '../../services/sessions/runSessionWrite';
import { SubmitEncounterService } from '../../services/sessions/submit/SubmitEncounterService';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { observeSyncNotices } from '../../services/sync/status/syncNotices';
import { syncService } from '../../services/sync/syncService';
import { onSessionEnded } from '../../services/targets/sessionEnded';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import type { SessionForm } from './SessionsState';
import { checkStatusChangeIntents } from './statusChanges';
import { useSessionsStore } from './useSessionsStore';

const clinical = setUpClinicalDb();
const store = () => useSessionsStore.getState();
/**
 * Worked out once, from the real clock, when the module loads. The clock that the tests set and
 * the times they expect both count from it, so they stay on the same day.
 */
const noon = addMinutes(startOfDay(new Date()), 12 * 60);
/**
 * The form in which the rows hold their times: fromNoon(70) is ten past one, as UTC text.
 */
const fromNoon = (minutes: number) => toSqlUtcDateTime(addMinutes(noon, minutes));
const sessionId = () => clinical.id('session-today-1300');
/**
 * What the user sees, also for a session outside the listed period. Its counterpart below reads
 * the row, and the two may differ while a write is under way.
 */
const shown = () => store().getSessionById(sessionId());
const stored = () => sessions.getAssignmentById(sessionId());
/**
 * Writes the row directly, as if another device had changed it. The store isn't told, so the list
 * stays as it was until something loads it, and nothing is queued for sending.
 */
const change = (values: Record<string, string | number | null>) =>
  databaseService.updateRecordFields('kvt_encounterassignment', sessionId(), values);
/**
 * Counts the changes that wait to be sent. Zero proves that a refused act wrote nothing of its
 * own.
 */
const queuedWrites = async () => (await clinical.queuedChanges()).length;

/** What the act reads right away is from before the sync. */
async function whileSyncBrings(values: Record<string, string>, act: () => unknown): Promise<void> {
  let acting: unknown;
  await databaseService.transaction(async (tx) => {
    // Not awaited here: the write of the act has to wait for this transaction, and the transaction
    // would then wait for the act, so neither would end.
    acting = act();
    // Gives the act fifty turns of the event loop, enough to finish its reads of the old row
    // before the update below changes it. Only Date is faked, so setImmediate really runs.
    for (let turn = 0; turn < 50; turn += 1) await new Promise((resolve) => setImmediate(resolve));
    // The array turns into text with commas between its entries, which is just what SET needs.
    // Object.keys and Object.values have the same order, so each value meets its column.
    const columns = Object.keys(values).map((column) => `${column} = ?`);
    await tx.executeSql(`UPDATE kvt_encounterassignment SET ${columns} WHERE id = ?`, [
      ...Object.values(values),
      sessionId(),
    ]);
  });
  // The transaction is committed by now, so the act's write can go on, and it meets the row that
  // the sync has left.
  await acting;
}

/** The writes of a session that has started, and of one that has ended. */
function beforeEachWrite(work: () => Promise<void>): void {
  // The real function is taken before the spy replaces it. Called through the module inside the
  // mock, it would lead back into the mock without end.
  const { rewriteSession } = sessions;
  vi.spyOn(sessions, 'rewriteSession').mockImplementation(async (...change) => {
    // Runs when the store has already shown the user's act and the row doesn't hold it yet, which
    // is the moment these tests look at.
    await work();
    return rewriteSession(...change);
  });
}

/**
 * Forty seconds past the minute on purpose: setClock(5) makes it 12:05:40 while the rows are
 * expected to hold fromNoon(5), 12:05:00. A time that isn't cut to the minute would fail the
 * comparison.
 */
const setClock = (minutesFromNoon: number) =>
  vi.setSystemTime(addMinutes(noon, minutesFromNoon).getTime() + 40_000);

beforeEach(async () => {
  // Comes first, as it would otherwise take away the spies that are set below.
  vi.restoreAllMocks();
  // Timers stay real because the tests and vi.waitFor depend on them. The date stands still
  // between two calls of setClock.
  vi.useFakeTimers({ toFake: ['Date'] });
  setClock(5);
  // Nothing is sent, so a written change stays in the queue, where a test can count it or delete
  // it as if it had been sent.
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
  // By default the server has nothing new to say. A test that needs an answer replaces this for
  // one call.
  vi.spyOn(onlineValidationStatusService, 'updateLocalPendingValidationStatusSessions').mockResolvedValue(
    false,
  );
  vi.spyOn(onlineValidationStatusService, 'recheckDeclinedSessions').mockResolvedValue(false);
  await clinical.reset();
  await databaseService.ensureAppSessionsTable();
  await clinical.rows('DELETE FROM AppLocalVariable');
  // From noon to one o'clock
  await change({ kvt_periodstart: fromNoon(0), kvt_periodend: fromNoon(60), kvt_duration: 60 });
  // The stores are emptied only after the database is set up, then the user is set, and the view
  // mode comes last, as it fills the list for that user and day.
  resetAllStores();
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true });
  await store().setViewMode('day');
});
afterEach(() => {
  vi.useRealTimers();
  useAuthStore.setState({ userId: null });
});

describe('the start of a session', () => {
  it('marks the session as the one that runs here', async () => {
    const result = await store().startSession(sessionId());
    expect(result).toEqual({ started: true, capturesStartLocation: false });
    expect(store().inProgressSession).toMatchObject({ id: sessionId(), status: 'in-progress' });
    // Without the rule for real times the planned period stays at noon, and the press at 12:05 is
    // kept only as the actual start.
    expect(await stored()).toMatchObject({
      statuscode: 'InProgress',
      actualPeriodStart: fromNoon(5),
      periodStart: fromNoon(0),
      validationStatus: 'Pending',
    });
    expect(await databaseService.getInProgressSessionId()).toBe(sessionId());
  });

  // A start at 12:05 still lies inside the plan: the end stays at 13:00 and 55 minutes remain. At
  // 13:10 the planned end has passed, so the visit keeps its 60 minutes and ends at 14:10, while
  // 13:00 is kept as the scheduled end. In the first row that stays null, as the end has not
  // moved.
  it.each([
    [5, { periodStart: 5, periodEnd: 60, scheduledPeriodEnd: null, duration: 55 }],
    [70, { periodStart: 70, periodEnd: 130, scheduledPeriodEnd: 60, duration: 60 }],
  ])('moves the period %i minutes after its start where real times count', async (minutes, expected) => {
    vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
    setClock(minutes);
    await store().startSession(sessionId());
    expect(await stored()).toMatchObject({
      periodStart: fromNoon(expected.periodStart),
      periodEnd: fromNoon(expected.periodEnd),
      scheduledPeriodStart: fromNoon(0),
      scheduledPeriodEnd: expected.scheduledPeriodEnd === null ? null : fromNoon(expected.scheduledPeriodEnd),
      duration: expected.duration,
    });
    expect(shown()?.startDate).toBe(addMinutes(noon, minutes).toISOString());
  });

  it('is refused on another day, and written nowhere', async () => {
    // Puts tomorrow's session into the list first, so that the refusal is due to its day and not
    // to the session being unknown.
    await store().setDate(addDays(new Date(), 1));
    const tomorrow = clinical.id('session-tomorrow');
    expect(await store().startSession(tomorrow)).toEqual({ started: false, capturesStartLocation: false });
    // Also when the calendar shows another period
    await store().setDate(new Date());
    expect((await store().startSession(tomorrow)).started).toBe(false);
    expect(await queuedWrites()).toBe(0);
  });

  it('is taken back when it could not be written', async () => {
    // Rejects each write, so both the shown status and the running session have to go back to what
    // they were before the press.
    vi.spyOn(sessions, 'rewriteSession').mockRejectedValue(new Error('disk I/O error'));
    expect(await store().startSession(sessionId())).toMatchObject({
      started: false,
      failure: 'write-failed',
    });
    expect(shown()).toMatchObject({ status: 'scheduled', assignmentStatus: 'Scheduled' });
    expect(store().inProgressSession).toBeNull();
  });

  it('is refused when another one has started while the user was asked about the location', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    let allow: (isGranted: boolean) => void = () => {};
    // The executor runs at once, so "allow" is already the real resolve when the answer is given.
    // Both starts wait for this one promise and go on together.
    const answer = new Promise<boolean>((resolve) => (allow = resolve));
    vi.spyOn(deviceLocationService, 'requestPermission').mockReturnValue(answer);
    const other = clinical.id('session-today-1500');
    const starts = [store().startSession(sessionId()), store().startSession(other)];
    // A refused permission doesn't prevent a start: the first one goes on without a place. The
    // second is refused because a session is running by the time it continues.
    allow(false);
    expect((await Promise.all(starts)).map(({ started }) => started)).toEqual([true, false]);
    expect((await sessions.getAssignmentById(other))?.statuscode).toBe('Scheduled');
    expect(store().inProgressSession?.id).toBe(sessionId());
  });
});

describe('the place where a verified visit starts', () => {
  const at = (latitude: number, longitude: number): DevicePosition => ({
    latitude,
    longitude,
    accuracy: 5,
    source: 'web',
    timestamp: 0,
    mocked: false,
  });
  // Starts the session and gives, as text, the first callback that settles the matter.
  // "provisional" is reported before the search ends, and an Error as "final" makes the search
  // fail. Later callbacks have no effect, as a promise settles once.
  const start = (provisional: DevicePosition | null, final: DevicePosition | Error, isConfirmed = false) =>
    new Promise<string>((resolve) => {
      vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
      vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(true);
      vi.spyOn(deviceLocationService, 'getCurrentPosition').mockImplementation(async (request) => {
        if (provisional) request?.onProvisionalFix?.(provisional);
        if (final instanceof Error) throw final;
        return final;
      });
      void store().startSession(sessionId(), {
        onStartLocationCaptured: ({ latitude }, options) => {
          // A provisional place settles nothing by itself, since a better one may follow. It
          // counts here only when the clinician is said to have confirmed it.
          if (!options.provisional) resolve(`captured ${latitude}`);
          else if (isConfirmed) resolve(`confirmed ${latitude}`);
        },
        onStartGpsCaptureFailed: () => resolve('failed'),
        isStartLocationConfirmed: () => isConfirmed,
      });
    });

  it('comes with the real times of the visit', async () => {
    // The two positions differ, so the latitude in the text tells that the final one won over the
    // provisional one.
    expect(await start(at(0, -70), at(41, -74))).toBe('captured 41');
    // A visit that is verified by location gets its real times without the setting that the tests
    // above switch on: it starts at 12:05, keeps its end at 13:00 and so lasts 55 minutes.
    expect(await stored()).toMatchObject({
      startLatitude: 41,
      startLongitude: -74,
      periodStart: fromNoon(5),
      scheduledPeriodStart: fromNoon(0),
      duration: 55,
    });
    expect(shown()).toMatchObject({ startLatitude: 41, startDate: addMinutes(noon, 5).toISOString() });
  });

  // In the first row the recorded end, 11:50, lies before the new start at 12:05, so it is passed
  // over and the planned end gives 55 minutes. In the second both are at 13:10: the visit lasts 0
  // minutes and isn't stretched to its planned 60.
  it.each([
    ['was ended once before', 5, -10, { periodEnd: 60, duration: 55 }],
    ['starts late and ends at once', 70, 70, { periodEnd: 70, duration: 0 }],
  ])('leaves its real length to a visit that %s', async (_name, startMinute, endMinute, expected) => {
    setClock(startMinute);
    await change({ kvt_actualperiodend: fromNoon(endMinute) });
    await start(null, at(41, -74));
    expect(await stored()).toMatchObject({
      periodStart: fromNoon(startMinute),
      periodEnd: fromNoon(expected.periodEnd),
      duration: expected.duration,
    });
  });

  it('is found together with that of its end: the visit keeps its real length', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(true);
    let find: (position: DevicePosition) => void = () => {};
    const found = new Promise<DevicePosition>((resolve) => (find = resolve));
    // The searches for the start and for the end share this promise, so both places are found at
    // the same moment, after the session has ended.
    vi.spyOn(deviceLocationService, 'getCurrentPosition').mockReturnValue(found);
    setClock(70);
    await store().startSession(sessionId());
    setClock(72);
    await store().endSession(sessionId());
    find(at(41, -74));
    // Starting and ending resolve before the places are written. The app counts as busy until
    // then, so this waits for the last of those writes.
    await vi.waitFor(() => expect(isAppBusy()).toBe(false));
    expect(await stored()).toMatchObject({
      periodStart: fromNoon(70),
      periodEnd: fromNoon(72),
      duration: 2,
      startLatitude: 41,
      endLatitude: 41,
    });
  });

  describe('that is found late', () => {
    let find: (position: DevicePosition) => void = () => {};
    // Each call begins a new search that stays open, and "find" then answers the newest one. An
    // earlier search must be answered before this is called again, or nothing can end it.
    const searchLong = () => {
      const found = new Promise<DevicePosition>((resolve) => (find = resolve));
      vi.spyOn(deviceLocationService, 'getCurrentPosition').mockReturnValue(found);
    };
    beforeEach(async () => {
      vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
      vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(true);
      searchLong();
      // Runs after the outer setup, so the session starts at 12:20 and its place is still being
      // looked for when each test begins.
      setClock(20);
      await store().startSession(sessionId());
    });
    const foundAndWritten = async () => {
      find(at(41, -74));
      await vi.waitFor(() => expect(isAppBusy()).toBe(false));
    };

    it('changes nothing in a session that was canceled, also when it is planned again', async () => {
      store().cancelSession(sessionId(), 'Holiday');
      // The cancellation isn't awaited, but a load waits for its write. So the row read next is
      // the canceled one, and it can be compared whole after the place has come.
      await store().loadSessions();
      const canceled = await stored();
      await foundAndWritten();
      expect(await stored()).toEqual(canceled);
      store().rescheduleSession(sessionId());
      await store().loadSessions();
      // Had the late place been written, the visit would start at 12:20 and have a latitude. It is
      // back at noon with its 60 minutes.
      expect(await stored()).toMatchObject({ periodStart: fromNoon(0), duration: 60, startLatitude: null });
    });

    it('is waited for by a submit, which is refused when the times are others by then', async () => {
      const submit = vi.spyOn(SubmitEncounterService, 'submit').mockResolvedValue();
      // Answers the search of the start first, so that the submit further down waits for the place
      // of the end alone.
      await foundAndWritten();
      searchLong();
      setClock(75);
      await store().endSession(sessionId());
      const submitted = store().submitSession(sessionId(), true);
      // The expectation is attached before anything can reject. Otherwise the refusal could arrive
      // while the test waits for something else and count as unhandled.
      const refused = expect(submitted).rejects.toThrow(/^Cannot submit session: The visit’s times/);
      expect(shown()?.endDate).toBe(addMinutes(noon, 75).toISOString());
      // Moves the stored end from 13:15 to 13:20 while the submit is waiting. The submit has read
      // 13:15 before and must notice the difference.
      await change({ kvt_periodend: fromNoon(80) });
      await foundAndWritten();
      await refused;
      expect(submit).not.toHaveBeenCalled();
      // No search is open any more and the times are the stored ones, so the same call now reaches
      // the service.
      await store().submitSession(sessionId(), true);
      expect(submit).toHaveBeenCalledOnce();
    });
  });

  it('stays the one that the clinician confirmed', async () => {
    expect(await start(at(40, -73), at(41, -74), true)).toBe('confirmed 40');
    // The callback for the confirmed place comes before the row is written, so the start time is
    // waited for. Only then does the latitude prove that the later position, 41, has not replaced
    // 40.
    await vi.waitFor(async () => expect((await stored())?.periodStart).toBe(fromNoon(5)));
    expect((await stored())?.startLatitude).toBe(40);
  });

  it('is the provisional one when no other is found', async () => {
    expect(await start(at(40, -73), new Error('no fix'))).toBe('captured 40');
    expect(await start(null, new Error('no fix'))).toBe('failed');
    // Latitude 0 with longitude 0 counts as no place at all, so it ends like a search without a
    // result.
    expect(await start(null, at(0, 0))).toBe('failed');
  });
});

describe('the end of a session', () => {
  // The session runs from 12:05, and the tests end it at 12:30 unless they set another time.
  beforeEach(async () => {
    await store().startSession(sessionId());
    setClock(30);
  });

  it('runs once, however often it is asked for', async () => {
    const end = vi.spyOn(EndObservationsService, 'endObservations');
    const listener = vi.fn();
    onSessionEnded(listener);
    const first = store().endSession(sessionId(), { earlyEndAtIso: addMinutes(noon, 30).toISOString() });
    // Checked before anything is awaited: the running session is gone and the list changed in the
    // same turn as the press.
    expect(store().inProgressSession).toBeNull();
    expect(shown()?.status).toBe('incomplete');
    // The second call gets the very promise of the first, so a double tap neither ends the session
    // twice nor resolves too early.
    expect(store().endSession(sessionId())).toBe(first);
    await first;
    expect(end).toHaveBeenCalledOnce();
    expect(shown()).toMatchObject({
      status: 'incomplete',
      assignmentStatus: 'Incomplete',
      endDate: addMinutes(noon, 30).toISOString(),
    });
    // The reason is derived from the session's data after the end has resolved, so it may come a
    // little later.
    await vi.waitFor(() => expect(shown()?.incompleteReason).toContain('there is no session data'));
    expect(listener).toHaveBeenCalledExactlyOnceWith(sessionId(), databaseService.connectionGeneration);
  });

  it('leaves no session in progress when it fails', async () => {
    vi.spyOn(EndObservationsService, 'endObservations').mockRejectedValue(new Error('no data'));
    await store().endSession(sessionId());
    // Though the work on the observations failed, the row is closed and the device no longer names
    // a running session. Otherwise the session would seem to run on after the next start of the
    // app.
    expect((await stored())?.statuscode).toBe('Incomplete');
    expect(await databaseService.getInProgressSessionId(clinical.id('clinician'))).toBe('');
  });

  it('that fails leaves it running with a colleague who has it by now', async () => {
    vi.spyOn(EndObservationsService, 'endObservations').mockRejectedValue(new Error('no data'));
    // The row belongs to someone else before the end is pressed. The end then clears only this
    // user's running session and leaves the colleague's row as it is.
    await change({ kvt_encounterpractitioner_id: clinical.id('traveler') });
    await store().endSession(sessionId());
    expect((await stored())?.statuscode).toBe('InProgress');
    expect(await databaseService.getInProgressSessionId(clinical.id('clinician'))).toBe('');
  });

  it('that a full disk refuses is told: the session goes on', async () => {
    const notices: string[] = [];
    const stop = observeSyncNotices((text) => notices.push(text));
    await store().startSession(sessionId());
    // No transaction gets through, so the end can't be stored in any form. This differs from a
    // failure in the observations, where the row is still closed.
    vi.spyOn(databaseService, 'transaction').mockRejectedValue(new Error('database or disk is full'));
    await store().endSession(sessionId());
    stop();
    // The database has to work again before the store can find the session and show it as running.
    vi.mocked(databaseService.transaction).mockRestore();
    expect(notices).toEqual([expect.stringMatching(/could not be ended.* still running/)]);
    await vi.waitFor(() => expect(store().inProgressSession?.id).toBe(sessionId()));
  });

  it('that fails leaves it canceled when a sync says so at the same moment', async () => {
    vi.spyOn(EndObservationsService, 'endObservations').mockRejectedValue(new Error('no data'));
    // The cancellation arrives after the end has begun to read and before it writes. Closing the
    // row as Incomplete after a failure must not overwrite it.
    await whileSyncBrings({ statuscode: 'Canceled' }, () => store().endSession(sessionId()));
    expect((await stored())?.statuscode).toBe('Canceled');
  });

  it('is waited for by a window that closes while a sync writes: the session ran on after the next start', async () => {
    let endSync = () => {};
    const synced = new Promise<void>((resolve) => (endSync = resolve));
    // This transaction stays open until the test lets it go, so the write of the end can't begin.
    const syncing = databaseService.transaction(() => synced);
    void store().endSession(sessionId());
    // With no time to wait, the answer is false: the end is still outstanding, and a window that
    // closes has to know that.
    expect(await drainCommands(0)).toBe(false);
    endSync();
    await Promise.all([syncing, drainCommands()]);
    expect(await stored()).toMatchObject({ statuscode: 'Incomplete', actualPeriodEnd: fromNoon(30) });
  });

  it('has its time also when the account closes at once', async () => {
    void store().endSession(sessionId());
    // No new command is let in while the outstanding ones finish. The end was pressed before that
    // and must still be written with its time.
    await runWithAdmissionClosed(drainCommands);
    expect(await stored()).toMatchObject({ statuscode: 'Incomplete', actualPeriodEnd: fromNoon(30) });
  });

  it('is stored with its time when the database went away under it and is open again', async () => {
    // Just the first write fails, and the connection counts as a new one from then on. The end
    // must be stored all the same, with the time of the press, since the account is still the
    // same.
    vi.spyOn(sessions, 'rewriteSession').mockImplementationOnce(async () => {
      connectionGenerations.advance();
      throw new Error('DESKTOP_DB_WORKER_GONE');
    });
    await store().endSession(sessionId());
    expect(await stored()).toMatchObject({ statuscode: 'Incomplete', actualPeriodEnd: fromNoon(30) });
  });

  it('changes nothing in an account that was opened while the user was asked about the location', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    // The account changes while the permission is being asked for. Here, unlike with a database
    // that was merely opened again, the end has to be dropped.
    vi.spyOn(deviceLocationService, 'requestPermission').mockImplementation(async () => {
      connectionGenerations.advance();
      setActiveAccount(getEnvironmentName(), 'another');
      return false;
    });
    const account = getAccountKey();
    await store().endSession(sessionId());
    // Goes back to the first account before the row is read, so that the check is made where the
    // session belongs.
    setActiveAccount(getEnvironmentName(), account);
    expect((await stored())?.statuscode).toBe('InProgress');
  });
});

it('a session starts and ends when the clinician presses, also while a submit holds the writes up', async () => {
  // Occupies the queue of commands with one that doesn't end until the returned function is
  // called. Writes that come later wait behind it.
  const holdCommands = () => {
    let release = () => {};
    const released = new Promise<void>((resolve) => (release = resolve));
    void runEncounterServicesCommand(() => released);
    return release;
  };
  const releaseStart = holdCommands();
  const started = store().startSession(sessionId());
  // The clock moves on to 12:09 while the start is held up. A time read at the moment of writing
  // would give 12:09 and not the 12:05 of the press, and the end would likewise get 12:33 for
  // 12:30.
  setClock(9);
  releaseStart();
  await started;
  setClock(30);
  const releaseEnd = holdCommands();
  const ended = store().endSession(sessionId());
  setClock(33);
  releaseEnd();
  await ended;
  expect(await stored()).toMatchObject({ actualPeriodStart: fromNoon(5), actualPeriodEnd: fromNoon(30) });
});

it('a list that is loaded while a start or an end is written shows what the user did', async () => {
  const statuses: unknown[] = [];
  beforeEachWrite(async () => {
    // Loads the list while the row still has its old status. The two results expected below come
    // from one write for the start and one for the end.
    await store().loadSessions();
    statuses.push(`${shown()?.assignmentStatus}: ${shown()?.status}`);
  });
  await store().startSession(sessionId());
  await store().endSession(sessionId());
  expect(statuses).toEqual(['InProgress: in-progress', 'Incomplete: incomplete']);
});

it('a session that is ended while its start is still being written stays ended in the list', async () => {
  const statuses: unknown[] = [];
  let ended: Promise<void> | undefined;
  beforeEachWrite(async () => {
    if (ended) {
      await store().loadSessions();
      statuses.push(shown()?.status);
    }
    // The first write, that of the start, sets off the end and doesn't wait for it, as the end may
    // itself need this write to finish. The second write finds "ended" set and looks at the list.
    // The operator keeps the end from being asked for twice.
    ended ??= store().endSession(sessionId());
  });
  await store().startSession(sessionId());
  await ended;
  expect(statuses).toEqual(['incomplete']);
});

describe('a session that another device has closed while its screen was open', () => {
  // Ends at 12:30, so an edit that slipped through would show in the row, where 13:00 is expected.
  const form = () => ({ date: noon, startTime: noon, endTime: addMinutes(noon, 30) });
  it.each<[string, string, () => unknown]>([
    ['start', 'ReadytoSubmit', () => store().startSession(sessionId())],
    ['end', 'Canceled', () => store().endSession(sessionId())],
    ['end', 'Inactive', () => store().endSession(sessionId())],
    ['cancellation', 'Submitted', () => store().cancelSession(sessionId(), 'Holiday')],
    ['cancellation', 'Inactive', () => store().cancelSession(sessionId(), 'Holiday')],
    [
      'edit',
      'Submitted',
      () => expect(store().updateSession(sessionId(), form())).rejects.toThrow('submitted'),
    ],
    [
      'edit',
      'Canceled',
      () => expect(store().updateSession(sessionId(), form())).rejects.toThrow('canceled'),
    ],
    [
      'edit',
      'Inactive',
      () => expect(store().updateSession(sessionId(), form())).rejects.toThrow('deactivated'),
    ],
  ])('keeps its status through a late %s', async (_name, statuscode, act) => {
    // The list isn't loaded after this, so the store still takes the session for a planned one.
    // The refusal has to come from the row.
    await change({ statuscode });
    await act();
    await store().loadSessions();
    // The late acts for a start, an end or a cancellation pass quietly, while an edit rejects with
    // the reason. In each case the row keeps its status and its period.
    expect(await stored()).toMatchObject({ statuscode, periodEnd: fromNoon(60) });
    expect(shown()?.assignmentStatus).toBe(statuscode);
  });
});

it.each([
  ['Canceled', 'canceled'],
  ['Submitted', 'submitted'],
  ['Incomplete', 'incomplete'],
])('a running session that another device made %s shows so after the sync', async (statuscode, status) => {
  await store().startSession(sessionId());
  await change({ statuscode });
  // Both are loaded, as the list and the running session are read separately and have to agree
  // afterwards.
  await Promise.all([store().loadSessions(), store().loadInProgressSession()]);
  expect([shown()?.status, store().inProgressSession]).toEqual([status, null]);
});

it('a canceled session is never shown as running while the list is read again', async () => {
  await store().startSession(sessionId());
  await change({ statuscode: 'Canceled' });
  const { sessions: before } = store();
  const statuses = new Set<string | undefined>();
  // Looks at each new list, not just the last one, so a short flash of "in-progress" would be
  // caught. Changes that leave the list itself alone are passed over. Both the list and the lookup
  // by id are recorded.
  const stop = useSessionsStore.subscribe(({ sessions: listed }) => {
    if (listed === before) return;
    statuses.add(listed.find(({ id }) => id === sessionId())?.status).add(shown()?.status);
  });
  await store().loadSessions();
  stop();
  expect([...statuses]).toEqual(['canceled']);
});

describe('a cancellation', () => {
  it('shows at once, and is reported when the organisation did not keep it', async () => {
    // Starts from a verdict that is under way, to show that the cancellation sets it back to
    // Pending.
    await change({ kvt_validationstatus: 'Validating' });
    store().cancelSession(sessionId(), 'Holiday');
    expect(shown()).toMatchObject({ status: 'canceled', cancellationReason: 'Holiday' });
    await store().loadSessions();
    expect(shown()?.status).toBe('canceled');
    expect(await stored()).toMatchObject({ statuscode: 'Canceled', validationStatus: 'Pending' });

    // A sync that has not sent it says nothing of it.
    await checkStatusChangeIntents(useSessionsStore);
    // From here on the change counts as sent, and the row comes back as Scheduled: the
    // organisation did not keep the cancellation. The first check, with the change still queued,
    // must not have forgotten what the user wanted, or the second would have nothing to report.
    await clinical.rows('DELETE FROM __pending_changes');
    await change({ statuscode: 'Scheduled', kvt_cancellationreason: null });
    await checkStatusChangeIntents(useSessionsStore);
    expect(store().rejectedStatusChanges).toEqual({ [sessionId()]: 'canceled' });
    store().clearRejectedStatusChange(sessionId());
    expect(store().rejectedStatusChanges).toEqual({});
  });

  it('still shows when the session is opened before it is written', async () => {
    await change({ kvt_validationstatus: 'Pending' });
    store().cancelSession(sessionId(), 'Holiday');
    // The refresh waits for outstanding session writes before it reads the row. Without that it
    // would read the old status and show the session as planned again.
    await store().refreshSessionStatus(sessionId());
    expect(shown()?.status).toBe('canceled');
  });

  it('that could not be written is reported as well', async () => {
    // Just one write fails. The load then shows the row as it is, and the check reports that the
    // wish was not fulfilled.
    vi.spyOn(sessions, 'rewriteSession').mockRejectedValueOnce(new Error('disk I/O error'));
    store().cancelSession(sessionId(), 'Holiday');
    await store().loadSessions();
    await checkStatusChangeIntents(useSessionsStore);
    expect(shown()?.status).toBe('scheduled');
    expect(store().rejectedStatusChanges).toEqual({ [sessionId()]: 'canceled' });
    store().cancelSession(sessionId(), 'Holiday');
    // A new attempt takes the old report away at once, before its own outcome is known.
    expect(store().rejectedStatusChanges).toEqual({});
  });

  it('is waited for by an account that closes while a sync writes', async () => {
    let endSync = () => {};
    const synced = new Promise<void>((resolve) => (endSync = resolve));
    const syncing = databaseService.transaction(() => synced);
    store().cancelSession(sessionId(), 'Holiday');
    expect(await drainCommands(0)).toBe(false);
    endSync();
    await Promise.all([syncing, drainCommands()]);
    expect((await stored())?.statuscode).toBe('Canceled');
  });

  it('is written and listed while a submit goes on over a bad connection', async () => {
    let endSubmit = () => {};
    // A session write stays open here like a submit without an answer. If the cancellation or the
    // load queued behind it, the test would never get past the load.
    const submitting = runSessionWrite(() => new Promise<void>((resolve) => (endSubmit = resolve)));
    store().cancelSession(sessionId(), 'Holiday');
    await store().loadSessions();
    expect((await stored())?.statuscode).toBe('Canceled');
    endSubmit();
    await submitting;
  });

  it('can be undone', async () => {
    store().cancelSession(sessionId(), 'Holiday');
    // Called without waiting for the cancellation to be written, so the two writes must keep the
    // order of the presses.
    store().rescheduleSession(sessionId());
    await store().loadSessions();
    expect(shown()).toMatchObject({ status: 'scheduled', cancellationReason: undefined });
    expect((await stored())?.statuscode).toBe('Scheduled');
    await clinical.rows('DELETE FROM __pending_changes');
    // With the queue empty the row counts as settled by the server. Since the cancellation was
    // taken back, Scheduled is what the user wants and nothing is reported.
    await checkStatusChangeIntents(useSessionsStore);
    expect(store().rejectedStatusChanges).toEqual({});
  });
});

it.each([
  ['begins at its planned time again', false, { periodStart: 0, periodEnd: 60, duration: 60, started: null }],
  [
    'keeps its times with what was recorded',
    true,
    { periodStart: 70, periodEnd: 130, duration: 60, started: 70 },
  ],
])('a running session that was canceled and brought back %s', async (_name, isRecorded, expected) => {
  vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
  // The start at 13:10 moves the period to 13:10 until 14:10. Without records, bringing the
  // session back undoes that and clears the actual start. With a comment recorded, the moved times
  // stay.
  setClock(70);
  await store().startSession(sessionId());
  if (isRecorded)
    await clinical.put('msemr_observation', {
      id: 'data',
      kvt_encounterservice_id: sessionId(),
      msemr_comment: 'Tired',
    });
  store().cancelSession(sessionId(), 'Holiday');
  store().rescheduleSession(sessionId());
  await store().loadSessions();
  const { started, ...period } = expected;
  expect(await stored()).toMatchObject({
    periodStart: fromNoon(period.periodStart),
    periodEnd: fromNoon(period.periodEnd),
    duration: period.duration,
    actualPeriodStart: started && fromNoon(started),
  });
  expect(shown()?.startDate).toBe(addMinutes(noon, period.periodStart).toISOString());
});

// The numbers are the minutes after noon and the records that remain. At 12:20 a lone zero is
// removed and the session is planned again. With a comment, both records stay. At 13:10 the
// planned end has passed, so even a lone zero is kept. If the sync brings Submitted, the zero
// belongs to what was handed in and must not go.
it.each([
  ['goes, as it would be taken for its data', 20, false, 'Canceled', 0, 'scheduled'],
  ['stays beside what was recorded', 20, true, 'Canceled', 2, 'incomplete'],
  ['stays once the time for the session is over', 70, false, 'Canceled', 1, 'incomplete'],
  ['stays when a sync has just brought its submit', 20, false, 'Submitted', 1, 'submitted'],
])('the zero of a session that was ended by mistake and is brought back %s', async (...row) => {
  const [, minutes, hasComment, statuscode, count, status] = row;
  await store().startSession(sessionId());
  const record = (id: string, fields: Record<string, string | number>) =>
    clinical.put('msemr_observation', { id, kvt_encounterservice_id: sessionId(), ...fields });
  await record('zero', { msemr_valuetypequantityvalue: 0 });
  if (hasComment) await record('comment', { msemr_comment: 'Tired' });
  // The row is closed directly and not through the store, so the zero and the comment above are
  // its sole records.
  await change({ statuscode: 'Incomplete', kvt_validationstatus: 'Passed' });
  setClock(minutes);
  store().cancelSession(sessionId(), 'Holiday');
  await store().loadSessions();
  // The status arrives between the reading and the writing of the act. Canceled repeats what the
  // row holds already, so only the last case has something new to respect.
  await whileSyncBrings({ statuscode }, () => store().rescheduleSession(sessionId()));
  // The list of targets waits as long.
  await awaitDataCollectionWrites();
  const kept = 'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?';
  expect(await clinical.rows(kept, sessionId())).toHaveLength(count);
  await store().loadSessions();
  expect(shown()?.status).toBe(status);
});

it('a session that is brought back takes place when a sync says so at the same moment', async () => {
  await store().startSession(sessionId());
  store().cancelSession(sessionId(), 'Holiday');
  await store().loadSessions();
  const [periodStart, periodEnd] = [fromNoon(30), fromNoon(90)];
  // The act has read the old period before the sync moves the visit to 12:30 until 13:30. Writing
  // back what it had read would lose the new times.
  await whileSyncBrings({ kvt_periodstart: periodStart, kvt_periodend: periodEnd }, () =>
    store().rescheduleSession(sessionId()),
  );
  await store().loadSessions();
  expect(await stored()).toMatchObject({ statuscode: 'Scheduled', periodStart, periodEnd });
});

it('a declined session that was canceled and brought back is declined again', async () => {
  await change({ kvt_validationstatus: 'Failed' });
  await store().loadSessions();
  store().cancelSession(sessionId(), 'Holiday');
  store().rescheduleSession(sessionId());
  await store().loadSessions();
  // The way through a cancellation must not wash off a failed verdict, or a declined session could
  // be made to look planned.
  expect(shown()?.status).toBe('declined');
});

it.each<[string, () => Promise<unknown>]>([
  ['start', async () => expect(await store().startSession(sessionId())).toMatchObject({ started: true })],
  [
    'be changed',
    () =>
      store().updateSession(sessionId(), {
        date: noon,
        startTime: noon,
        endTime: addMinutes(noon, 30),
        serviceId: clinical.id('leo-activity-direct'),
        locationId: clinical.id('clinic'),
      }),
  ],
])('a session can %s while its way back from a cancellation is still being written', async (_, act) => {
  store().cancelSession(sessionId(), 'Holiday');
  // Waits until the cancellation is written, so that the delay set up below applies to the way
  // back and not to the cancellation.
  await store().loadSessions();
  const { rewriteSession } = sessions;
  vi.spyOn(sessions, 'rewriteSession').mockImplementationOnce(async (...change) => {
    // Holds up just this one write, by 50 real milliseconds. The act begins while the row still
    // says Canceled, for which a start or an edit is refused, so it has to wait for the write.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return rewriteSession(...change);
  });
  store().rescheduleSession(sessionId());
  await act();
});

describe('a session of another period that a screen shows', () => {
  beforeEach(async () => {
    // A week ahead the session isn't in the list. It is read by itself, and the function passed
    // along tells whether its screen still wants it.
    await store().setDate(addDays(noon, 7));
    await store().readUnlistedSession(sessionId(), () => true);
  });

  it('follows what the user does with it', async () => {
    expect(shown()?.status).toBe('scheduled');
    store().cancelSession(sessionId(), 'Holiday');
    expect(shown()?.status).toBe('canceled');
    store().forgetUnlistedSession(sessionId());
    // With the list elsewhere, nothing is left to show it once the screen lets go.
    expect(shown()).toBeNull();
  });

  it('keeps a change that came while it was read', async () => {
    const read = store().readUnlistedSession(sessionId(), () => true);
    // The read has begun from the uncanceled row and ends after the press. Its result must not
    // replace what the user did meanwhile.
    store().cancelSession(sessionId(), 'Holiday');
    await read;
    expect(shown()?.status).toBe('canceled');
  });

  it('is not kept for a screen that was left, or for another person', async () => {
    store().forgetUnlistedSession(sessionId());
    // The answer false means that the screen was left while the row was read, so the result is
    // thrown away.
    await store().readUnlistedSession(sessionId(), () => false);
    expect(shown()).toBeNull();
    const read = store().readUnlistedSession(sessionId(), () => true);
    // The screen still wants the session, but the store has been reset since, as when the user
    // changes. That alone must discard the result.
    store().reset();
    await read;
    expect(shown()).toBeNull();
  });
});

describe('a session that is ready', () => {
  // Sets the row, loads the list, applies "mark" and gives the row's status and verdict as one
  // text. By default the note makes the session ready, while other tests pass the act of handing
  // it in again.
  const markReady = async (
    values: Record<string, string | null>,
    isEvv = false,
    mark = () => store().markReadyToSubmit(sessionId()),
  ) => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(isEvv);
    await change(values);
    await store().loadSessions();
    mark();
    // A read waits for the write.
    await store().fetchSessionById(sessionId());
    const row = await stored();
    return `${row?.statuscode} ${row?.validationStatus}`;
  };

  // A closed or running session keeps both values. An incomplete one becomes ready and needs a new
  // verdict even if the old one was Passed. The last row, planned and under validation, keeps its
  // status and just has the verdict set back to Pending.
  it.each([
    ['Incomplete', null, false, 'ReadytoSubmit Pending'],
    ['Incomplete', 'Passed', false, 'ReadytoSubmit Pending'],
    ['ReadytoSubmit', 'Failed', false, 'ReadytoSubmit Pending'],
    ['InProgress', 'Failed', false, 'InProgress Failed'],
    ['Canceled', 'Failed', false, 'Canceled Failed'],
    ['Submitted', 'Passed', false, 'Submitted Passed'],
    ['InProgress', null, true, 'InProgress null'],
    ['Scheduled', 'Validating', false, 'Scheduled Pending'],
  ])('%s with verdict %s (verified by location: %s) becomes %s', async (status, verdict, isEvv, expected) => {
    expect(await markReady({ statuscode: status, kvt_validationstatus: verdict }, isEvv)).toBe(expected);
  });

  // A correction asks for a new verdict only for a session that is ready and was declined. It
  // makes nothing ready by itself, so the incomplete and the planned one stay as they are.
  it.each([
    ['ReadytoSubmit', 'Failed', 'ReadytoSubmit Pending'],
    ['ReadytoSubmit', 'Passed', 'ReadytoSubmit Passed'],
    ['Incomplete', null, 'Incomplete null'],
    // Data that are entered before its end don't end it.
    ['Scheduled', 'Failed', 'Scheduled Failed'],
  ])('%s with verdict %s is %s once it was corrected', async (status, verdict, expected) => {
    const correct = () => store().handInAgain(sessionId());
    expect(await markReady({ statuscode: status, kvt_validationstatus: verdict }, false, correct)).toBe(
      expected,
    );
  });

  it.each([
    ['Scheduled', 1],
    ['Incomplete', 0],
  ])('by its note counts as ended then, unless it has before (%s)', async (status, ends) => {
    const listener = vi.fn();
    // The registration gives back the function that ends it, so this listener is gone when the
    // next row runs.
    onTestFinished(onSessionEnded(listener));
    // Both rows end up ready. The planned one is told to the listeners as ended, while the
    // incomplete one has had its end already and must not be counted again.
    expect(await markReady({ statuscode: status, kvt_validationstatus: null })).toBe('ReadytoSubmit Pending');
    expect(listener).toHaveBeenCalledTimes(ends);
  });

  it.each([true, false])(
    'by its note goes on while it runs, and is ready with its end (verified by location: %s)',
    async (isEvv) => {
      vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(isEvv);
      await change({ statuscode: 'InProgress', kvt_validationstatus: 'Passed' });
      // The row alone doesn't make a session run on this device. The device keeps its own note of
      // the running one, which has to be set too.
      await databaseService.setInProgressSessionId(sessionId());
      await Promise.all([store().loadSessions(), store().loadInProgressSession()]);
      store().markReadyToSubmit(sessionId());
      expect(shown()).toMatchObject({ status: 'in-progress', assignmentStatus: 'InProgress' });
      await store().fetchSessionById(sessionId());
      expect((await stored())?.statuscode).toBe('InProgress');
      // Read anew from the database, to prove that the note of the running session is still there
      // and not just left over in the store.
      await store().loadInProgressSession();
      expect(store().inProgressSession?.id).toBe(sessionId());
    },
  );

  it('by its note can still start when it is a visit that is verified by location', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    await change({ statuscode: 'Scheduled', kvt_validationstatus: 'Passed' });
    await store().loadSessions();
    store().markReadyToSubmit(sessionId());
    await store().fetchSessionById(sessionId());
    // Its end and its place are still to come, so the note must not close it before the visit has
    // begun.
    expect(shown()?.assignmentStatus).toBe('Scheduled');
  });

  it('is shown as it was when that could not be written', async () => {
    await change({ statuscode: 'Incomplete', kvt_validationstatus: null });
    await store().loadSessions();
    vi.spyOn(sessions, 'rewriteSession').mockRejectedValue(new Error('disk I/O error'));
    store().markReadyToSubmit(sessionId());
    // Shown as ready at once, before the write has failed. The wait below then sees it taken back.
    expect(shown()?.assignmentStatus).toBe('ReadytoSubmit');
    await vi.waitFor(() => expect(shown()?.assignmentStatus).toBe('Incomplete'));
  });

  /** So that only the verdict is missing. */
  const completeData = () =>
    vi.spyOn(sessionDataState, 'getObservationDataForEncounters').mockImplementation(
      async (ids) =>
        new Map(
          ids.map((id) => [
            id,
            {
              hasCompletedComponent: true,
              hasAnyData: true,
              narrativeLength: 200,
              narrativeText: 'A note',
              narrativeJson: null,
            },
          ]),
        ),
    );

  it.each(['Pending', 'Error', null])(
    'though it ended before its note came from another device gets its verdict (%s until then)',
    async (verdict) => {
      await change({ statuscode: 'Incomplete', kvt_validationstatus: verdict });
      await store().loadSessions();
      completeData();
      // With the data complete, the incomplete row is made ready whatever its old verdict was. For
      // Error this doesn't use up the retry that is allowed once an hour, as the status is looked
      // at first.
      await store().refreshSessionStatus(sessionId());
      expect(await stored()).toMatchObject({ statuscode: 'ReadytoSubmit', validationStatus: 'Pending' });
      expect(shown()).toMatchObject({ status: 'pending-validation', assignmentStatus: 'ReadytoSubmit' });
    },
  );

  it.each<[string, () => unknown]>([
    ['its note is saved', () => store().markReadyToSubmit(sessionId())],
    ['its screen opens', () => store().refreshSessionStatus(sessionId())],
  ])('stays submitted when a sync says so while %s', async (_, act) => {
    await change({ statuscode: 'Incomplete', kvt_validationstatus: 'Error' });
    await store().loadSessions();
    completeData();
    // Both acts have read Incomplete when Submitted arrives. For the opened screen the row is read
    // again inside the write, differs from the first reading, and nothing is written.
    await whileSyncBrings({ statuscode: 'Submitted' }, act);
    await store().loadSessions();
    expect([(await stored())?.statuscode, await queuedWrites()]).toEqual(['Submitted', 0]);
  });

  it('is sent back to validation after an error, once an hour', async () => {
    await change({ statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Error' });
    await store().loadSessions();
    await store().refreshSessionStatus(sessionId());
    // Without complete data the session isn't waiting for a verdict, so opening its screen doesn't
    // send it back and the hour doesn't begin.
    expect((await stored())?.validationStatus).toBe('Error');

    completeData();
    await store().refreshSessionStatus(sessionId());
    expect((await stored())?.validationStatus).toBe('Pending');
    expect(shown()).toMatchObject({ status: 'pending-validation', validationStatus: 'Pending' });
    await change({ kvt_validationstatus: 'Error' });
    await store().refreshSessionStatus(sessionId());
    // The second error comes within the same hour, so it stands even though the data are still
    // complete.
    expect((await stored())?.validationStatus).toBe('Error');

    // The set clock stands still, so this is exactly one hour after the first retry, and that is
    // enough for the next one.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000);
    await store().refreshSessionStatus(sessionId());
    expect((await stored())?.validationStatus).toBe('Pending');
  });

  it('follows its data at once, and the server’s verdict when that comes', async () => {
    await change({ statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Passed' });
    await store().loadSessions();
    // Passed covers the verdict but not the data: without any, the session still shows as
    // incomplete.
    expect(shown()?.status).toBe('incomplete');
    const poll = vi.mocked(onlineValidationStatusService.updateLocalPendingValidationStatusSessions);
    poll.mockImplementationOnce(async () => {
      // The text from the data must be shown before the server has answered. A failure here is
      // swallowed by the caller, which takes it for no answer. It then surfaces below, as the
      // session would not be declined.
      expect(shown()?.narrativeText).toBe('Later');
      await change({ kvt_validationstatus: 'Failed', kvt_form_reasondenied: 'Too long' });
      // Says that the row has changed, so it is read again. The verdict found there now decides,
      // and its reason is shown with it.
      return true;
    });
    const data = {
      hasCompletedComponent: true,
      hasAnyData: true,
      narrativeLength: 5,
      narrativeText: 'Later',
    };
    vi.spyOn(sessionDataState, 'getObservationDataForEncounters').mockImplementation(
      async (ids) => new Map(ids.map((id) => [id, { ...data, narrativeJson: null }])),
    );
    await store().refreshSessionStatus(sessionId());
    expect(shown()).toMatchObject({ status: 'declined', declinedReason: 'Too long' });
  });

  it('shows the times that come with an answer about its verdict: they are what is signed', async () => {
    await change({ statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Passed' });
    await store().loadSessions();
    const shownEnd = async () => {
      await store().refreshSessionStatus(sessionId());
      return shown()?.endDate;
    };
    const poll = vi.mocked(onlineValidationStatusService.updateLocalPendingValidationStatusSessions);
    poll.mockImplementationOnce(async () => {
      await change({ kvt_periodend: fromNoon(90) });
      return true;
    });
    // The answer itself brings the new end, 13:30, so the times have to be read again after it.
    expect(await shownEnd()).toBe(addMinutes(noon, 90).toISOString());
    // The check before a submit asks by itself.
    await change({ kvt_periodend: fromNoon(45) });
    // This time the server reports no change, yet 12:45 is shown, since the stored times are also
    // read as the screen opens.
    expect(await shownEnd()).toBe(addMinutes(noon, 45).toISOString());
  });

  it.each([
    ['in-progress', () => store().startSession(sessionId())],
    ['canceled', () => store().cancelSession(sessionId(), 'Holiday')],
  ])('is %s when that is done while the server is asked for its verdict', async (status, act) => {
    // A declined session without a reason makes the refresh ask the server, which opens the gap in
    // which the user acts.
    await change({ kvt_validationstatus: 'Failed', kvt_form_reasondenied: null });
    await store().loadSessions();
    const poll = vi.mocked(onlineValidationStatusService.updateLocalPendingValidationStatusSessions);
    poll.mockImplementationOnce(async () => {
      await act();
      // A read waits for the write.
      await store().fetchSessionById(sessionId());
      // The server has nothing new, but the refresh must not go on with the declined row that it
      // read before the act.
      return false;
    });
    await store().refreshSessionStatus(sessionId());
    expect(store().sessions.find(({ id }) => id === sessionId())?.status).toBe(status);
  });

  it('shows as submitted only when the submit stands', async () => {
    const submit = vi.spyOn(SubmitEncounterService, 'submit');
    submit.mockImplementationOnce(async () => {
      await change({ statuscode: 'Submitted' });
      // Loads the list just while the row says Submitted, then the submit fails and the row goes
      // back. Without another load after the failure, the list would go on showing a submit that
      // does not stand.
      await store().loadSessions();
      await change({ statuscode: 'Scheduled' });
      throw new Error('Cannot submit session: …');
    });
    await expect(store().submitSession(sessionId(), true)).rejects.toThrow('Cannot submit');
    // The load after a failure isn't awaited by the submit, so the status is waited for here.
    await vi.waitFor(() => expect(shown()?.status).toBe('scheduled'));
    submit.mockResolvedValueOnce();
    await store().submitSession(sessionId(), true);
    // The replaced service writes nothing and the row still says Scheduled. What is shown comes
    // from the change that the store makes after a submit that resolved.
    expect(shown()).toMatchObject({ status: 'submitted', validationStatus: 'Passed' });
  });
});

describe('a saved form', () => {
  // The two times lie on a day in the year 2000 and the end is before the start, so only their
  // hours and minutes may count. The day is taken from the date.
  const form = (changes: Partial<SessionForm> = {}): SessionForm => ({
    date: new Date(),
    startTime: new Date(2000, 0, 1, 23, 0, 12),
    endTime: new Date(2000, 0, 1, 1, 0),
    practitionerId: clinical.id('clinician'),
    serviceId: clinical.id('mia-activity-direct'),
    locationId: clinical.id('mia-home'),
    ...changes,
  });

  it('makes a session that may end after midnight', async () => {
    const id = await store().createSession(form());
    // From 23:00:12 until 01:00 on the next day. The twelve seconds are dropped, which gives
    // exactly 120 minutes.
    expect(await sessions.getAssignmentById(id)).toMatchObject({ duration: 120 });
  });

  it('keeps its times in the hour that comes twice when clocks go back', async () => {
    vi.stubEnv('TZ', 'America/New_York');
    // On this day 06:30 UTC is the second half past one in New York, and 08:00 UTC is three
    // o'clock. Built anew from hours and minutes, the start would be the first half past one,
    // 05:30 UTC, and the session would last 150 minutes.
    const [startTime, endTime] = [new Date('2026-11-01T06:30:00Z'), new Date('2026-11-01T08:00:00Z')];
    const id = await store().createSession(form({ date: new Date(2026, 10, 1), startTime, endTime }));
    expect(await sessions.getAssignmentById(id)).toMatchObject({
      periodStart: '2026-11-01 06:30:00',
      duration: 90,
    });
    vi.unstubAllEnvs();
  });

  it('shows at once in a session that runs, whatever the calendar shows', async () => {
    await store().startSession(sessionId());
    await store().setDate(addDays(noon, 7));
    // This one began before the edit.
    const read = store().loadInProgressSession();
    await store().updateSession(
      sessionId(),
      form({
        startTime: noon,
        endTime: addMinutes(noon, 30),
        serviceId: clinical.id('leo-activity-direct'),
        locationId: clinical.id('clinic'),
      }),
    );
    // The older read may finish after the edit with the old values. It is awaited before the
    // check, so that it would show if it overwrote the newer ones.
    await read;
    expect(shown()).toMatchObject({
      status: 'in-progress',
      patientName: 'Leo Park',
      locationName: expect.stringContaining('North Clinic'),
      endDate: addMinutes(noon, 30).toISOString(),
    });
  });

  it('that could not be saved tells why', async () => {
    await expect(store().createSession(form({ serviceId: 'gone' }))).rejects.toThrow('gone');
    // No row has this id, so the edit stops before anything is written.
    await expect(store().updateSession('gone', form())).rejects.toThrow('details are missing');
    expect(await queuedWrites()).toBe(0);
    await store().updateSession(sessionId(), form({ startTime: new Date(2000, 0, 1, 22) }));
    // The day of the start differs from the chosen date, so the hours count: 22:00 until 01:00 is
    // 180 minutes. A saved edit also makes the old verdict void, so the session waits for a new
    // one and is queued for it.
    expect(await stored()).toMatchObject({ duration: 180, validationStatus: 'Pending' });
    expect(onlineValidationStatusService.enqueue).toHaveBeenCalledWith(sessionId());
  });
});
