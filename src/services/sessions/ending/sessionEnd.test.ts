/*
 * Checks how a session ends, against a clinical test database: which times, status and verdict are
 * stored, how its data are scored, and when a session counts as the running one on this device.
 * Each test starts from one session in progress, planned from noon to one o'clock, with the clock
 * standing at 12:37:45. A test changes that row, ends the session through `EndSessionService` or
 * `EndObservationsService`, or hands over a pulled row, and then reads the database again. The
 * push and the sync are stubbed. Work that goes on after the end has returned is awaited through
 * callbacks or `vi.waitFor`.
 */
import { addMinutes, startOfDay } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { InProgressAdoption } from '../../../database/tables/InProgressAdoption';
import { combineGuids } from '../../../ground/ids/ids';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import * as environmentVariables from '../../../queries/environmentVariables';
import { getRecordById } from '../../../queries/records';
import * as evvSessions from '../../../queries/sessions/evvSessions';
import { getAssignmentById } from '../../../queries/sessions/sessions';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import {
  parseStopwatch,
  serializeStopwatch,
  stopwatchCountKey,
  stopwatchKey,
} from '../../../shared/time/stopwatchFormat';
import { enqueueDataCollectionWrite } from '../../observations/persistence/dataCollectionWrites';
import { observeSyncNotices } from '../../sync/status/syncNotices';
import { syncService } from '../../sync/syncService';
import { deviceLocationService } from '../location/deviceLocationService';
import { settlePulledSessions } from '../pulled/settlePulledSessions';
import { afterStopwatchWrites, saveStopwatchState } from '../stopwatchStorage';
import { pushEndedSessionQueue } from '../submit/pushSessionQueue';
import { EndObservationsService } from './EndObservationsService';
import { EndSessionService } from './EndSessionService';

// Vitest lifts this call above the imports, so the services under test get the stub too. It
// resolves at once unless a test holds it back.
vi.mock('../submit/pushSessionQueue', () => ({ pushEndedSessionQueue: vi.fn(async () => undefined) }));

const clinical = setUpClinicalDb();
/**
 * The times are built from today's noon, so the planned hour and the usual end at 12:37 lie on the
 * same day.
 */
const noon = addMinutes(startOfDay(new Date()), 12 * 60);
/**
 * Negative minutes lie before noon: -5 is 11:55.
 */
const minutesFromNoon = (minutes: number) => toSqlUtcDateTime(addMinutes(noon, minutes));

beforeEach(async () => {
  // Undoes the spies of the test before, so the sync stub and its call count start afresh below.
  vi.restoreAllMocks();
  vi.spyOn(syncService, 'sync').mockResolvedValue();
  // Only `Date` is faked: `setTimeout`, `setImmediate` and `vi.waitFor` keep running in real time.
  // The extra 45 seconds show that the end is cut to the minute, as the tests expect 12:37.
  vi.useFakeTimers({ now: addMinutes(noon, 37).getTime() + 45_000, toFake: ['Date'] });
  await clinical.reset();
  await clinical.rows('DELETE FROM AppLocalVariable');
  await putSession({ statuscode: 'InProgress', kvt_actualperiodstart: minutesFromNoon(0) });
});
afterEach(() => {
  vi.useRealTimers();
});

/** A session of today, from noon to one o'clock. */
const putSession = (values: Record<string, string | number | null>) =>
  databaseService.updateRecordFields('kvt_encounterassignment', clinical.id('session-ready'), {
    kvt_periodstart: minutesFromNoon(0),
    kvt_periodend: minutesFromNoon(60),
    kvt_actualperiodend: null,
    ...values,
  });
/**
 * Reads the row again at each call, so the expectations see what was stored and not what the
 * service returned.
 */
const session = () => getAssignmentById(clinical.id('session-ready'));
/**
 * A treatment session without a note, ended now, unless the request says otherwise.
 */
const end = (request: Partial<Parameters<typeof EndSessionService.endSession>[0]> = {}) =>
  EndSessionService.endSession({
    encounterAssignmentId: clinical.id('session-ready'),
    isDirectTreatmentSession: true,
    hasSessionNote: false,
    ...request,
  });

describe('the end of a session', () => {
  it('leaves the scheduled end to the clinician, and asks for a new verdict', async () => {
    await databaseService.setInProgressSessionId(clinical.id('session-ready'));
    // The preview offers both ends, the planned 13:00 and the present 12:37, from which the
    // clinician chooses.
    expect(await EndSessionService.previewEarlyEnd(clinical.id('session-ready'))).toEqual({
      scheduledEndIso: addMinutes(noon, 60).toISOString(),
      shortenedEndIso: addMinutes(noon, 37).toISOString(),
    });
    expect(await end({ keepScheduledEnd: true })).toMatchObject({
      status: 'ReadytoSubmit',
      timingUpdated: false,
      validationStatus: 'Pending',
    });
    // The two ends part here: the planned period keeps 13:00, while the real end is 12:37.
    expect(await session()).toMatchObject({
      periodEnd: minutesFromNoon(60),
      actualPeriodEnd: minutesFromNoon(37),
    });
    // The marker of the running session is emptied, so the device no longer takes this session for
    // the current one.
    expect(await databaseService.getInProgressSessionId(clinical.id('clinician'))).toBe('');
    expect(pushEndedSessionQueue).toHaveBeenCalledWith(clinical.id('session-ready'));
  });

  it('brings what other devices have recorded in it, once it has sent its own data', async () => {
    // The promise runs its function at once, so `sent` is already the real resolver when the push
    // is called. Until then the push stays pending.
    let sent = () => {};
    vi.mocked(pushEndedSessionQueue).mockReturnValueOnce(new Promise((resolve) => (sent = resolve)));
    await end();
    // `end` has returned although the push is still pending, and no sync may have begun: it would
    // run before the session's own data were sent.
    expect(syncService.sync).not.toHaveBeenCalled();
    sent();
    await vi.waitFor(() => expect(syncService.sync).toHaveBeenCalledTimes(1));
  });

  it('follows the real end where the organisation wants that, and remembers the scheduled one', async () => {
    // With the flag on, the period itself moves to the real end, so 13:00 survives only as the
    // scheduled end and the duration becomes 37.
    vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
    await putSession({ statuscode: 'InProgress', kvt_scheduledperiodstart: minutesFromNoon(-5) });
    expect(await end()).toMatchObject({ timingUpdated: true });
    expect(await session()).toMatchObject({
      periodEnd: minutesFromNoon(37),
      scheduledPeriodEnd: minutesFromNoon(60),
      duration: 37,
    });
  });

  // The columns are the minute that the clinician chose, whether real times are billed, whether it
  // is a verified visit, and the minute expected as the end. A choice counts only in the first
  // row; the third has one too, but there the planned end wins.
  it.each([
    ['when the clinician chose', 37, false, false, 37],
    ['as planned, when nobody chose', null, false, false, 60],
    ['as planned where real times are billed', 37, true, false, 60],
    ['as planned when it is a verified visit', null, false, true, 60],
  ])(
    'ends a session that is confirmed on the next morning %s',
    async (_name, chosen, isTimingOn, isEvv, expected) => {
      vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(isTimingOn);
      vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(isEvv);
      vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
      await putSession({ kvt_duration: 60 });
      // Twenty hours after noon is the next day, so the present time is no sensible end for the
      // session.
      vi.setSystemTime(addMinutes(noon, 20 * 60));
      // Without a choice the field is undefined, which is how the service learns that nobody
      // picked an end.
      await end({ earlyEndAtIso: chosen ? addMinutes(noon, chosen).toISOString() : undefined });
      expect(await session()).toMatchObject({
        periodStart: minutesFromNoon(0),
        periodEnd: minutesFromNoon(expected),
        duration: expected,
      });
    },
  );

  it('follows from the times that a sync brings at the same moment', async () => {
    let ended: Promise<unknown> | undefined;
    await databaseService.transaction(async (tx) => {
      // Started inside the transaction but awaited only after it, so that the end really overlaps
      // with the write of the sync.
      ended = end();
      // Whatever the end can read before the sync has written.
      for (let turn = 0; turn < 50; turn += 1) await new Promise((resolve) => setImmediate(resolve));
      // The sync moves the plan to 12:30 until 13:30. An end that kept the times it read earlier
      // would still start at noon and last 37 minutes, where 12:30 to 12:37 gives 7.
      const times = [minutesFromNoon(30), minutesFromNoon(90)];
      await tx.executeSql('UPDATE kvt_encounterassignment SET kvt_periodstart = ?, kvt_periodend = ?', times);
    });
    await ended;
    expect(await session()).toMatchObject({
      periodStart: minutesFromNoon(30),
      periodEnd: minutesFromNoon(37),
      duration: 7,
    });
  });

  it('keeps a verdict that a ready session already had, and needs data or a note', async () => {
    // The session was already ready and has passed its check. Ending it again must not set that
    // verdict back to Pending, unlike the end of a running session.
    await putSession({ statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Passed' });
    expect(await end({ keepScheduledEnd: true })).toMatchObject({ validationStatus: 'Passed' });
    // With all entries still in progress there are no finished data, so the session is Incomplete.
    // The next call shows that a note is enough where no direct treatment took place.
    await clinical.rows("UPDATE msemr_observationcomponent SET statuscode = 'InProgress'");
    expect((await end()).status).toBe('Incomplete');
    expect((await end({ isDirectTreatmentSession: false, hasSessionNote: true })).status).toBe(
      'ReadytoSubmit',
    );
    // An unknown session doesn't reject here: the result carries a null id, and
    // `EndObservationsService` turns that case into an error.
    expect(await end({ encounterAssignmentId: 'gone' })).toMatchObject({
      assignmentId: null,
      status: 'Incomplete',
    });
  });

  it('gives a verified visit that ran late its real end at once, and its place afterwards', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(true);
    const position = { latitude: 0, longitude: -74, accuracy: 5, source: 'web', timestamp: 0, mocked: false };
    // Replaced as soon as the promise below is built. Calling it later stands for the moment when
    // the device finds its position.
    let find = () => {};
    const found = new Promise<typeof position>((resolve) => (find = () => resolve(position)));
    vi.spyOn(deviceLocationService, 'getCurrentPosition').mockReturnValue(found);
    await putSession({ statuscode: 'InProgress', kvt_periodend: minutesFromNoon(30) });
    // `onActualEndTimeUpdated` is told only after the place has been written, so awaiting this
    // promise is enough to read the final row.
    const isPlaced = new Promise((resolve) => void end({ onActualEndTimeUpdated: resolve }));
    // The app may be closed before the place is found.
    await vi.waitFor(() => expect(deviceLocationService.getCurrentPosition).toHaveBeenCalled());
    // The position is still pending, yet the end is stored: the visit ran 7 minutes past its
    // planned 12:30, and period and duration already say so.
    expect(await session()).toMatchObject({
      periodEnd: minutesFromNoon(37),
      duration: 37,
      endLongitude: null,
    });
    find();
    await isPlaced;
    // The place is added without touching the duration. A coordinate of 0 is stored as null, so
    // the longitude is the one that proves the write.
    expect(await session()).toMatchObject({ duration: 37, endLatitude: null, endLongitude: -74 });
  });

  // The second and third values are the stored start and the expected one. The visit really began
  // at 12:20. A start corrected to 12:05 is kept and gives 32 minutes; one moved to 13:00 would
  // lie after the end, so 12:20 applies and gives 17.
  it.each([
    ['keeps the start that the clinician has corrected', 5, 5],
    ['begins when it began, though it was moved to a later time meanwhile', 60, 20],
  ])('of a verified visit %s', async (_name, storedStart, start) => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
    await putSession({
      statuscode: 'InProgress',
      kvt_actualperiodstart: minutesFromNoon(20),
      kvt_startlatitude: 41,
      kvt_periodstart: minutesFromNoon(storedStart),
      // The server keeps it also when a correction has emptied it here.
      kvt_scheduledperiodstart: minutesFromNoon(0),
    });
    await end();
    expect(await session()).toMatchObject({
      periodStart: minutesFromNoon(start),
      periodEnd: minutesFromNoon(37),
      duration: 37 - start,
    });
  });

  // The numbers are the real start and end in minutes from noon. They replace the planned period
  // on both sides, giving 60, 45 and 30 minutes, while noon and one o'clock are kept as the
  // scheduled times.
  it.each([
    ['before it was planned', -90, -30],
    ['later than planned', 50, 95],
    ['within its planned time', 20, 50],
  ])(
    'gives a verified visit without a place of its start its real times: held %s',
    async (_name, from, until) => {
      vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
      vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
      await putSession({ statuscode: 'InProgress', kvt_actualperiodstart: minutesFromNoon(from) });
      vi.setSystemTime(addMinutes(noon, until));
      // The callback also comes when the location is refused, and only after the background write,
      // so the row read next is final.
      await new Promise((resolve) => void end({ onActualEndTimeUpdated: resolve }));
      expect(await session()).toMatchObject({
        periodStart: minutesFromNoon(from),
        periodEnd: minutesFromNoon(until),
        duration: until - from,
        scheduledPeriodStart: minutesFromNoon(0),
        scheduledPeriodEnd: minutesFromNoon(60),
      });
    },
  );

  // The session began at 12:45 by the old clock, but now it is 12:37, so a real end would lie
  // before the start. The planned end stays, no real end is stored, and the duration keeps its 15
  // minutes.
  it.each([
    ['real times are billed', true],
    ['planned times are billed', false],
  ])(
    'keeps the planned end when the clock was set back since the start, and %s',
    async (_name, isTimingOn) => {
      vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(isTimingOn);
      const moved = { kvt_periodstart: minutesFromNoon(45), kvt_scheduledperiodstart: minutesFromNoon(0) };
      const start = {
        statuscode: 'InProgress',
        kvt_actualperiodstart: minutesFromNoon(45),
        kvt_duration: 15,
      };
      // Spreading false adds nothing, so the period start is moved to 12:45 only where real times
      // are billed.
      await putSession({ ...start, ...(isTimingOn && moved) });
      expect(await end({ keepScheduledEnd: true })).toMatchObject({ timingUpdated: false });
      expect(await session()).toMatchObject({
        periodEnd: minutesFromNoon(60),
        duration: 15,
        actualPeriodStart: minutesFromNoon(45),
        actualPeriodEnd: null,
      });
    },
  );

  it('stands when the user refuses to be located', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
    const failed = vi.fn();
    // `onEndGpsCaptureFailed` comes before `onActualEndTimeUpdated`, so by the time this resolves
    // the failure must have been told.
    await new Promise<unknown>((resolve) => {
      void end({ onEndGpsCaptureFailed: failed, onActualEndTimeUpdated: resolve });
    });
    expect(failed).toHaveBeenCalledOnce();
    // The refusal costs only the place: the real end is stored all the same.
    expect(await session()).toMatchObject({ actualPeriodEnd: minutesFromNoon(37), endLongitude: null });
  });
});

describe('the data of an ended session', () => {
  it('is scored from the entries that are stored', async () => {
    const trials = await clinical.rows<{ id: string; observationId: string; targetId: string }>(
      `SELECT c.id, o.id AS observationId, o.kvt_target_id AS targetId FROM msemr_observation o
       JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
       WHERE o.kvt_encounterservice_id = ? AND c.msemr_obscomponentcode_id IS NOT NULL ORDER BY c.id`,
      clinical.id('session-ready'),
    );
    const [first] = trials;
    // A summary is scored only when its id is combined from target and session, so the test first
    // makes sure that it looks at such a row.
    expect(first?.observationId).toBe(combineGuids(first?.targetId, clinical.id('session-ready')));
    const ofFirst = trials.filter(({ targetId }) => targetId === first?.targetId);
    // The minimum equals the trials that the target has now. Once one is taken back, the target is
    // one short, and its summary has to become preliminary.
    await clinical.rows('UPDATE msemr_goal SET kvt_minimumtrials = ?', ofFirst.length);
    // Another client has stored this score without its entries.
    const scoreAlone = combineGuids(clinical.id('mia-prompted'), clinical.id('session-ready'));
    // The summary keeps its 4 of 5 but loses its entries. Scoring it anew would count nothing, so
    // it must be left out.
    await clinical.rows('DELETE FROM msemr_observationcomponent WHERE msemr_observation_id = ?', scoreAlone);
    // Taken back right before the end: this is still being written.
    void enqueueDataCollectionWrite(async () => {
      // A real delay, as only `Date` is faked. The end has to wait for queued writes, or it would
      // still count the trial that is deleted here.
      await new Promise((resolve) => setTimeout(resolve, 50));
      await clinical.rows('DELETE FROM msemr_observationcomponent WHERE id = ?', first?.id ?? '');
    });
    await EndObservationsService.endObservations({ encounterServiceId: clinical.id('session-ready') });
    expect(await getRecordById('msemr_observation', first?.observationId ?? '')).toMatchObject({
      msemr_valueratiodenominatorvalue: ofFirst.length - 1,
      msemr_status: 'preliminary',
    });
    expect(await getRecordById('msemr_observation', scoreAlone)).toMatchObject({
      msemr_valuerationumeratorvalue: 4,
      msemr_valueratiodenominatorvalue: 5,
    });
  });

  it('counts also what a sync brings while the session is being ended', async () => {
    const id = clinical.id('session-ready');
    const summary = combineGuids(clinical.id('mia-count'), id);
    const count = async () =>
      (await getRecordById('msemr_observation', summary))?.msemr_valuetypequantityvalue;
    const before = Number(await count());
    // Taken before the spy is set, so that the replacement can still call the real method.
    const { endSession } = EndSessionService;
    vi.spyOn(EndSessionService, 'endSession').mockImplementationOnce(async (request) => {
      // The entry arrives after `endObservations` has begun but before the session itself ends. It
      // is counted only if the scores are computed from what is stored after that point.
      await clinical.put('msemr_observationcomponent', { id: 'late', msemr_observation_id: summary });
      return endSession(request);
    });
    await EndObservationsService.endObservations({ encounterServiceId: id });
    expect(await count()).toBe(before + 1);
  });

  it('follows the length that a verified visit gets once its place is known', async () => {
    vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
    vi.spyOn(deviceLocationService, 'requestPermission').mockResolvedValue(false);
    const [id, target] = [clinical.id('session-ready'), clinical.id('mia-session-rate')];
    const summary = combineGuids(target, id);
    // Planned for 30 minutes but held for 37, so a rate over the planned length can be told from
    // one over the real length.
    await putSession({ statuscode: 'InProgress', kvt_periodend: minutesFromNoon(30), kvt_duration: 30 });
    for (const entry of ['first', 'second']) {
      await clinical.put('msemr_observationcomponent', { id: entry, msemr_observation_id: summary });
    }
    await EndObservationsService.endObservations({ encounterServiceId: id });
    // The scoring may go on after `endObservations` has returned, hence the wait. Two entries in
    // 37 * 60 = 2220 seconds make 2 * 3600 / 2220 = 3.24 an hour; over the planned 30 minutes it
    // would be 4.
    await vi.waitFor(async () =>
      expect(await getRecordById('msemr_observation', summary)).toMatchObject({
        msemr_valuerationumeratorvalue: 37 * 60,
        msemr_valuetypequantityvalue: 3.24,
      }),
    );
  });

  it('that a colleague has by now only leaves this device: they may be in the midst of it', async () => {
    const id = clinical.id('session-ready');
    await databaseService.setInProgressSessionId(id);
    // The session now belongs to another practitioner, so ending it here must leave the row as it
    // is and only drop the marker of this device.
    await putSession({ kvt_encounterpractitioner_id: clinical.id('traveler') });
    const before = await session();
    await EndObservationsService.endObservations({ encounterServiceId: id });
    expect(await session()).toEqual(before);
    expect(await databaseService.getLocalVariable('InProgressSessionId')).toBeNull();
  });

  it('names a session that cannot be ended', async () => {
    // An empty id is refused before any lookup result matters, and an unknown one is named in the
    // message, so the two failures can be told apart.
    await expect(EndObservationsService.endObservations({ encounterServiceId: '' })).rejects.toThrow(
      'encounterServiceId is required',
    );
    await expect(EndObservationsService.endObservations({ encounterServiceId: 'gone' })).rejects.toThrow(
      'EncounterService returned null for id "gone"',
    );
  });
});

describe('a session that runs without a marker on this device', () => {
  const adoption = new InProgressAdoption(databaseService);
  // The id is passed in capitals on purpose: the session has to be found whatever the case of the
  // stored id.
  const find = () => adoption.find(clinical.id('clinician').toUpperCase());

  it('is taken up, unless it was left here or has ended', async () => {
    expect(await find()).toBe(clinical.id('session-ready'));
    // Leaving the session hides it from adoption although its row is still in progress.
    await adoption.markLeft(clinical.id('session-ready'));
    expect(await find()).toBe('');
    const row = {
      id: clinical.id('session-ready'),
      statuscode: 862590000,
      kvt_periodstart: minutesFromNoon(0),
    };
    // Once a pulled row for this session has been settled, the earlier leaving no longer hides it.
    await settlePulledSessions(databaseService, [row], clinical.id('session-ready'), null);
    expect(await find()).toBe(clinical.id('session-ready'));
    // A real end rules the session out, even though its status still says that it is in progress.
    await putSession({ kvt_actualperiodend: minutesFromNoon(10) });
    expect(await find()).toBe('');
  });

  it('is found through an index', async () => {
    const executeSql = vi.spyOn(databaseService, 'executeSql');
    await find();
    // Takes the last statement that `find` ran, with its own parameters, so the plan belongs to
    // the real query and not to a copy of it.
    const [sql = '', params = []] = executeSql.mock.calls.at(-1) ?? [];
    expect((await clinical.plan(sql, ...params)).join('\n')).toContain('IX_EncounterService_PeriodStart');
  });

  // The columns are the pulled status, the minute of a real end if there is one, the practitioner,
  // and whether the marker stays. An Incomplete session without a real end is still running; with
  // one it has ended, whoever held it.
  it.each([
    ['Canceled', undefined, 'clinician', false],
    ['Incomplete', undefined, 'clinician', true],
    ['Incomplete', '10', 'clinician', false],
    ['Incomplete', '10', 'supervisor', false],
    ['InProgress', undefined, 'supervisor', true],
  ])(
    'that the server reports as %s (ended: %s) by the %s stays the running one: %s',
    async (statuscode, ended, provider, stays) => {
      const id = clinical.id('session-ready');
      await databaseService.setInProgressSessionId(id);
      // A running stopwatch shows what happens to times that were never saved when the session is
      // settled.
      await saveStopwatchState(stopwatchKey(id, 't1'), serializeStopwatch('running', 1_000));
      const row = {
        id,
        statuscode,
        kvt_periodstart: minutesFromNoon(0),
        kvt_encounterpractitioner_id: clinical.id(provider),
        kvt_actualperiodend: ended && minutesFromNoon(Number(ended)),
      };
      await settlePulledSessions(databaseService, [row], null, clinical.id('clinician'));
      expect((await databaseService.getLocalVariable('InProgressSessionId')) === id).toBe(stays);
      // Read behind the queued stopwatch writes, as the settling may have queued some of its own.
      const stopwatch = await afterStopwatchWrites(() => deviceStorage.getItem(stopwatchKey(id, 't1')));
      // A cancelled session keeps its stopwatch, but paused. After an ended one nothing is left in
      // storage, and a session that stays goes on running.
      const held = statuscode === 'Canceled' ? 'paused' : undefined;
      expect(stopwatch ? parseStopwatch(stopwatch).status : undefined).toBe(stays ? 'running' : held);
    },
  );

  it.each([
    ['today', 0],
    ['yesterday', -24 * 60],
  ])('has its unsaved times told, once, when it ended on another device %s', async (_day, minutes) => {
    const told = vi.fn();
    const stop = observeSyncNotices(told);
    const id = clinical.id('session-ready');
    const row = {
      id,
      statuscode: 'ReadytoSubmit',
      kvt_periodstart: minutesFromNoon(minutes),
      kvt_encounterpractitioner_id: clinical.id('clinician'),
      kvt_actualperiodend: minutesFromNoon(minutes + 10),
    };
    await databaseService.setInProgressSessionId(id);
    // 750,000 ms are the 12m 30s of the expected text, and 65,000 ms the 1m 5s. Only the running
    // stopwatch is told with an "until", and the stored count of 7 comes before the time of its
    // target.
    await saveStopwatchState(stopwatchKey(id, 't1'), serializeStopwatch('running', 750_000, 'Screams'));
    await saveStopwatchState(stopwatchKey(id, 't2'), serializeStopwatch('paused', 65_000, 'Asks questions'));
    await saveStopwatchState(stopwatchCountKey(id, 't2'), '7');
    // At 200 ms this stopwatch holds less than a second, and the expected text names no such
    // target.
    await saveStopwatchState(stopwatchKey(id, 't3'), serializeStopwatch('paused', 200, 'Touched'));
    // The same row is pulled twice, as a later sync may bring it again. The notice must not be
    // repeated.
    for (const _pull of [1, 2]) {
      await settlePulledSessions(databaseService, [row], null, clinical.id('clinician'));
      await afterStopwatchWrites(() => undefined);
    }
    await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
    expect(told.mock.lastCall?.[0]).toMatch(/: Screams, 12m 30s until .+; Asks questions, 7 in 1m 5s\. /);
    // Ends the observation, so that notices of later tests don't reach this mock.
    stop();
  });
});
