/*
 * Checks that sessions, observations, comments and signatures get their real times on a device
 * whose clock or time zone is wrong. The device's clock is faked and set off from noon, and a
 * server date then tells the app what time it really is. Time passes only where a test moves it,
 * so the stored values can be compared exactly. The results are read back from the database and
 * not from the stores.
 */
import '../../../tests/support/installedBrowserGlobals';
import { addMinutes, startOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { combineGuids } from '../../ground/ids/ids';
import { noteServerDate } from '../../ground/platform/serverClock';
import * as environmentVariables from '../../queries/environmentVariables';
import { getAssignmentById } from '../../queries/sessions/sessions';
import { insertTargetComment } from '../../queries/targets/saveTargetComment';
import { recordSubmitSignatures } from '../../services/signing/recordSignatures';
import { syncService } from '../../services/sync/syncService';
import { parseUtcMs, toSqlUtcDateTime } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import { useDataCollectionStore } from '../observations/useDataCollectionStore';
import { useSessionsStore } from './useSessionsStore';

const clinical = setUpClinicalDb();
/**
 * The real time at which each test begins. It is taken from the true clock when the module loads,
 * before any test fakes it.
 */
const noon = addMinutes(startOfDay(new Date()), 12 * 60);
const fromNoon = (minutes: number) => addMinutes(noon, minutes);
/**
 * The text form of a date has whole seconds; noon has no fraction, so nothing is lost on the way.
 */
const answerAt = (time: Date) => noteServerDate(time.toUTCString());
const pass = (minutes: number) => vi.advanceTimersByTime(minutes * 60_000);

beforeEach(async () => {
  // What the end of a session sends would go on when the file has ended.
  vi.spyOn(syncService, 'canReachServer').mockResolvedValue(false);
  vi.spyOn(syncService, 'sync').mockResolvedValue();
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  await clinical.reset();
  await databaseService.ensureAppSessionsTable();
  // Just these two are faked. Timers stay real, so database work that waits on them still goes on.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  ['two hours behind', -120, false],
  ['two hours behind, and put right while the session runs', -120, true],
  ['three hours ahead', 180, false],
  ['three hours ahead, and put right while the session runs', 180, true],
])('a session has its real times on a device whose clock is %s', async (_case, wrongBy, isPutRight) => {
  // With -120 the device shows 10:00 while it is really 12:00.
  vi.setSystemTime(fromNoon(wrongBy));
  const id = clinical.id('session-today-1300');
  const [start, end] = [fromNoon(0), fromNoon(60)].map(toSqlUtcDateTime);
  await databaseService.updateRecordFields('kvt_encounterassignment', id, {
    kvt_periodstart: start ?? '',
    kvt_periodend: end ?? '',
  });
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true });
  const store = useSessionsStore.getState();
  await store.setViewMode('day');
  // The server's date comes in while the device's clock is still wrong; the difference between the
  // two gives the real time later on.
  answerAt(noon);
  pass(5);
  await store.startSession(id);
  // Sets the clock to the real 12:05 without any time passing, as when a user corrects it. The 40
  // minutes that follow must still end at 12:45, and the correction mustn't count twice.
  if (isPutRight) vi.setSystemTime(fromNoon(5));
  pass(40);
  await store.endSession(id);
  expect(await getAssignmentById(id)).toMatchObject({
    actualPeriodStart: toSqlUtcDateTime(fromNoon(5)),
    actualPeriodEnd: toSqlUtcDateTime(fromNoon(45)),
  });
});

it('a session is as long as it was when the time zone of the device changes while it runs', async () => {
  // With this flag on, the period of the session itself is expected to become the time that it
  // really took: 12:00 to 12:40, not the planned end.
  vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
  vi.setSystemTime(noon);
  answerAt(noon);
  const id = clinical.id('session-today-1300');
  const store = useSessionsStore.getState();
  await store.setViewMode('day');
  await store.startSession(id);
  pass(40);
  // Moves the local time by hours while the instant stays the same. A length worked out from local
  // times would no longer be 40 minutes.
  vi.stubEnv('TZ', 'America/Los_Angeles');
  await store.endSession(id);
  vi.unstubAllEnvs();
  expect(await getAssignmentById(id)).toMatchObject({
    periodStart: toSqlUtcDateTime(noon),
    periodEnd: toSqlUtcDateTime(fromNoon(40)),
    duration: 40,
  });
});

it('what is recorded and signed has its real time on a device whose clock is a day behind', async () => {
  vi.setSystemTime(fromNoon(-24 * 60));
  answerAt(noon);
  useAuthStore.setState({ userId: clinical.id('clinician') });
  const session = clinical.id('session-today-1300');
  const target = clinical.id('mia-trials');
  const { loadTargetsForSession, addInlineDttObservation, awaitPendingWrites } =
    useDataCollectionStore.getState();
  await loadTargetsForSession(session, 'in-progress');
  addInlineDttObservation(target, true);
  // addInlineDttObservation isn't awaited, so its row is sure to be there only after this.
  await awaitPendingWrites();
  const comment = await insertTargetComment(target, 'Tired');
  const provider = { paths: ['M0 0 L9 9'], canvasWidth: 9, canvasHeight: 9 };
  const [signature] = await recordSubmitSignatures(session, { provider, caregiver: null });
  // UNION ALL keeps equal rows. A plain UNION would melt the three equal times into one, and the
  // comparison with three noons would fail.
  const times = await clinical.rows(
    `SELECT msemr_valuedatetime AS at FROM msemr_observationcomponent WHERE msemr_observation_id = ?
     UNION ALL SELECT msemr_effectivetypedatetime FROM msemr_observation WHERE id = ?
     UNION ALL SELECT kvt_occurredon FROM kvt_attestation WHERE id = ?`,
    combineGuids(target, session),
    comment,
    signature,
  );
  // The clock hasn't moved since the server's answer, so all three times must be noon to the
  // millisecond, a day after what the device shows.
  expect(times.map(({ at }) => parseUtcMs(at as string))).toEqual([noon, noon, noon].map(Number));
});
