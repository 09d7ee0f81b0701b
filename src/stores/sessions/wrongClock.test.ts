import '../../../tests/support/installedBrowserGlobals';
import { addMinutes, startOfDay } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { noteServerDate } from '../../ground/platform/serverClock';
import * as environmentVariables from '../../queries/environmentVariables';
import { getAssignmentById } from '../../queries/sessions/sessions';
import { syncService } from '../../services/sync/syncService';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import { useSessionsStore } from './useSessionsStore';

const clinical = setUpClinicalDb();
const noon = addMinutes(startOfDay(new Date()), 12 * 60);
const fromNoon = (minutes: number) => addMinutes(noon, minutes);
const answerAt = (time: Date) => noteServerDate(new Headers({ Date: time.toUTCString() }));
const pass = (minutes: number) => vi.advanceTimersByTime(minutes * 60_000);

beforeEach(async () => {
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  await clinical.reset();
  await databaseService.ensureAppSessionsTable();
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
  answerAt(noon);
  pass(5);
  await store.startSession(id);
  if (isPutRight) vi.setSystemTime(fromNoon(5));
  pass(40);
  await store.endSession(id);
  expect(await getAssignmentById(id)).toMatchObject({
    actualPeriodStart: toSqlUtcDateTime(fromNoon(5)),
    actualPeriodEnd: toSqlUtcDateTime(fromNoon(45)),
  });
});

it('a session is as long as it was when the time zone of the device changes while it runs', async () => {
  vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
  vi.setSystemTime(noon);
  answerAt(noon);
  const id = clinical.id('session-today-1300');
  const store = useSessionsStore.getState();
  await store.setViewMode('day');
  await store.startSession(id);
  pass(40);
  vi.stubEnv('TZ', 'America/Los_Angeles');
  await store.endSession(id);
  vi.unstubAllEnvs();
  expect(await getAssignmentById(id)).toMatchObject({
    periodStart: toSqlUtcDateTime(noon),
    periodEnd: toSqlUtcDateTime(fromNoon(40)),
    duration: 40,
  });
});
