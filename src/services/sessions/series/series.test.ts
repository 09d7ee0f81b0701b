/*
 * Checks the repeat rule first and then the service that plans, creates and follows a series. The
 * rule tests call plain functions with fixed dates. The series tests share one test server, and
 * before each of them a window is opened, the service imported and a new request built from a
 * stored session. Rules added to `server.control` make the server drop, replace or refuse an
 * answer, and the tests then compare what the service returns or throws. Modules around the
 * service are imported only once the window is open; at the top stands just a type.
 */
import { addDays, format } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import type { SeriesRequest } from './recurringScheduleService';
import { conflictMessages, type RepeatRule, retimeRepeatRule, validateRepeatRule } from './repeatRules';

/**
 * Counts from today, so that the requested series lies ahead whenever the tests run: on
 * 2026-03-30, `day(3)` is "2026-04-02".
 */
const day = (offset: number) => format(addDays(new Date(), offset), 'yyyy-MM-dd');
const times = { startTime: '07:00', endTime: '07:30' };
/**
 * Both dates are Mondays, and the end is also the authorization end used below, so the unchanged
 * rule sits exactly on the limit.
 */
const weekly: RepeatRule = {
  pattern: 'weekly',
  startDate: '2026-03-02',
  endDate: '2026-03-30',
  days: [{ day: 'Mon', ...times }],
};

describe('a repeat rule', () => {
  // Each row changes the valid weekly rule. The messages are compared in order: the one about the
  // end date comes before the one about days, and an empty end date skips the comparison with the
  // start.
  it.each<[string, Partial<RepeatRule>, string[]]>([
    ['is complete up to the end of the authorization', {}, []],
    [
      'needs an end and a weekday',
      { endDate: '', days: [] },
      ['Select an end date.', 'Select at least one day of the week.'],
    ],
    ['ends after its start', { endDate: '2026-03-01' }, ['End date must be on or after the start date.']],
    [
      'ends with the authorization',
      { endDate: '2026-03-31' },
      ['End date must be on or before the authorization end date.'],
    ],
    ['needs a day of the month', { pattern: 'monthly', days: undefined }, ['Select a day of the month.']],
  ])('%s', (_, change, messages) => {
    // An end equal to the authorization end passes and one day more, "2026-03-31", fails. Text in
    // the form "yyyy-MM-dd" sorts by date, so the rule can compare strings.
    expect(validateRepeatRule({ ...weekly, ...change }, '2026-03-30')).toEqual(messages);
  });

  it('follows its session to another time', () => {
    // Months count from 0 here, so 2 is March. Five past nine also shows that hours and minutes
    // are padded: "09:05".
    const [date, start, end] = [new Date(2026, 2, 3), new Date(2026, 2, 3, 9, 5), new Date(2026, 2, 3, 10)];
    const moved = { startTime: '09:05', endTime: '10:00' };
    expect(retimeRepeatRule(weekly, date, start, end)).toEqual({
      ...weekly,
      startDate: '2026-03-03',
      days: [{ day: 'Mon', ...moved }],
    });
    // Only times that the rule already has are replaced, and absent `days` are passed over.
    const monthly = { ...weekly, pattern: 'monthly', days: undefined, monthlyStartTime: '07:00' } as const;
    expect(retimeRepeatRule(monthly, date, start, end)).toMatchObject({ monthlyStartTime: '09:05' });
  });
});

test('conflicts say when and who', () => {
  // "late" can't be read as a time, so the message shows it as it stands. In the second conflict
  // the requested 9 March wins over the stored 2 March. The patterns are loose because dates and
  // times follow the locale of the machine.
  const conflict = { date: '2026-03-02T00:00:00', startTime: '07:00', endTime: 'late', patientBusy: true };
  expect(
    conflictMessages([
      { ...conflict, providerBusy: true },
      { ...conflict, patientBusy: false, providerBusy: true, requestedDate: '2026-03-09' },
    ]),
  ).toEqual([
    expect.stringMatching(/2.*2026 7:00.*–late: client and provider are already scheduled\.$/),
    expect.stringMatching(/9.*2026 .*: provider is already scheduled\.$/),
  ]);
});

const server = await serveTests();

describe('a series', () => {
  let window: PushWindow;
  let service: typeof import('./recurringScheduleService')['recurringScheduleService'];
  let request: SeriesRequest;

  beforeEach(async () => {
    window = await openPushWindow(server, 'platform');
    ({ recurringScheduleService: service } = await import('./recurringScheduleService'));
    // Takes the assignment's ids from the window's own database; without a row both would fall
    // back to empty text in the request.
    const [session] = await window.rows<{ activity: string; authorizationService: string }>(
      `SELECT kvt_careplanactivity_id AS activity, kvt_authorizationservice_id AS authorizationService
       FROM kvt_encounterassignment WHERE id = ?`,
      window.id('session-ready'),
    );
    // The chosen day of the month is three days away, inside the period from tomorrow to day 40,
    // so the series has a session whatever today is. From 2026-03-30 the period runs from 31 March
    // to 9 May and holds 2 April and 2 May.
    const recurrence: RepeatRule = {
      pattern: 'monthly',
      startDate: day(1),
      endDate: day(40),
      monthlyDay: addDays(new Date(), 3).getDate(),
      monthlyStartTime: times.startTime,
      monthlyEndTime: times.endTime,
    };
    request = {
      patientId: window.id('mia'),
      practitionerId: window.id('clinician'),
      authorizationServiceId: session?.authorizationService ?? '',
      locationId: '',
      date: day(1),
      ...times,
      recurrence,
      serviceCode: '',
      assignmentId: session?.activity ?? '',
    };
  });
  afterEach(async () => {
    // Puts `setTimeout` back before the window closes, also when the test that replaces it fails
    // halfway.
    vi.useRealTimers();
    await window.close();
  });

  it('is checked, created, and followed until its sessions are there', async () => {
    const { checkTrackedSeries, trackSeriesGeneration } = await import('./SeriesGenerationTracker');
    const environments = await import('../../../ground/environment/environments');
    // A check is sent without the service code and the assignment; the two underscored names serve
    // only to leave them out.
    const { serviceCode: _code, assignmentId: _assignment, ...planned } = request;
    const check = await service.checkSeries(planned);
    expect(check).toMatchObject({ conflicts: [], warnings: [] });
    expect(check.occurrenceCount).toBeGreaterThan(0);

    const seriesIds = await service.createSeries(request, false);
    await trackSeriesGeneration({ seriesIds, patientId: request.patientId, count: 2 });
    expect(await checkTrackedSeries()).toEqual([]);
    server.control.settleSeries('stalled');
    // A colleague who opens an account on this device neither hears of them nor takes the word away.
    const account = environments.getAccountKey();
    environments.setActiveAccount(environments.getEnvironmentName(), `${account}-colleague`);
    expect(await checkTrackedSeries()).toEqual([]);
    environments.setActiveAccount(environments.getEnvironmentName(), account);
    // The app was closed, or the account left, before anybody was told.
    expect(await checkTrackedSeries(async () => false)).toEqual([{ state: 'stalled' }]);
    // The `false` of the callback before left the outcome untold, so it comes again. This call
    // uses it up: the next check brings only the completed series.
    expect(await checkTrackedSeries()).toEqual([{ state: 'stalled' }]);

    // A count that isn't known stays null through to the outcome.
    await trackSeriesGeneration({ seriesIds, patientId: request.patientId, count: null });
    await service.completeGeneration(seriesIds[0] ?? '');
    expect(await checkTrackedSeries()).toEqual([{ state: 'complete', count: null }]);
    expect(await checkTrackedSeries()).toEqual([]);
    expect(server.control.problems()).toEqual([]);
  });

  it('whose answer was lost is found, and not created again', async () => {
    const rule = { match: { path: '/api/v1/sessions' }, times: 1 };
    // The server creates the series and only its answer is lost, so the service has to find the
    // ids by itself. The list then holds exactly those ids, not a second series.
    server.control.addRule({ ...rule, do: { drop: 'after' } });
    const ids = await service.createSeriesVerified(request, false);
    expect((await service.listRecurringSeries(request.patientId)).map(({ id }) => id)).toEqual(ids);

    // Now the request is lost before it takes effect. The ids already known are passed in, so that
    // the first series isn't mistaken for the new one and the call rejects.
    server.control.addRule({ ...rule, do: { drop: 'before' } });
    // Only `setTimeout` is replaced. `setInterval` stays real and moves the replaced clock on by 2
    // seconds every 20 milliseconds, so waits in the service pass quickly.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const clock = setInterval(() => vi.advanceTimersByTime(2_000), 20);
    const creating = service.createSeriesVerified(request, true, new Set(ids));
    await expect(creating).rejects.toThrow('socket hang up');
    clearInterval(clock);
    expect(await service.listRecurringSeries(request.patientId)).toHaveLength(1);
  });

  const CHECK = '/api/v1/sessions/series-checks';
  const CREATION = '/api/v1/sessions';
  const LIST = '/api/v1/encounters/*';
  // Keyed by path, so that one key both sets the server's answer and picks the call to send. They
  // are functions because `service` and `request` get their values only before each test.
  const ask: Record<string, () => Promise<unknown>> = {
    [CHECK]: () => service.checkSeries(request),
    [CREATION]: () => service.createSeries(request, false),
    [LIST]: () => service.listRecurringSeries(request.patientId),
  };

  // The last column names the calls that must fail as unanswered. A path left out must succeed:
  // for the list of series, an empty list or no content is a proper answer.
  it.each<[string, number, unknown, string[]]>([
    ['a page', 200, '<html>Sign in', [CHECK, CREATION, LIST]],
    ['an empty object', 200, {}, [CHECK, CREATION, LIST]],
    ['an empty list', 200, [], [CHECK, CREATION]],
    ['nothing', 200, '', [CHECK, CREATION, LIST]],
    ['no content', 204, undefined, [CHECK, CREATION]],
  ])('takes %s for a lost connection where the server says more', async (_case, status, body, unanswered) => {
    const { isNoResponseError } = await import('../../http/requestErrors');
    server.control.addRule({ match: { path: '/api/v1/*' }, do: { status, body } });
    const failed: string[] = [];
    for (const [path, send] of Object.entries(ask)) {
      // Any other error is kept as its text, so it can't pass for a lost connection and shows up
      // in the comparison.
      await send().catch((error) => failed.push(isNoResponseError(error) ? path : String(error)));
    }
    expect(failed).toEqual(unanswered);
  });

  // One known field is enough for a check to count as answered, unlike the empty object above.
  // Absent warnings become null, while warnings in an unexpected form become an empty list. A
  // single `id` from a creation becomes a list of one.
  it.each<[string, unknown, unknown]>([
    [CHECK, { occurrenceCount: 0 }, { occurrenceCount: 0, conflicts: [], warnings: null }],
    [CHECK, { conflicts: null }, { occurrenceCount: 0, conflicts: [], warnings: null }],
    [CHECK, { warnings: {} }, { occurrenceCount: 0, conflicts: [], warnings: [] }],
    [CREATION, { id: '5D0E' }, ['5D0E']],
    [LIST, [], []],
    [LIST, null, []],
  ])('takes the server at its word in every form: %s %j', async (path, body, result) => {
    const headers = { 'Content-Type': 'application/json' };
    server.control.addRule({ match: { path }, do: { status: 200, headers, body: JSON.stringify(body) } });
    expect(await ask[path]?.()).toEqual(result);
  });

  it('is not scheduled without a token, and says whether that takes a connection or a sign-in', async () => {
    const { auth0Service } = await import('../../auth/provider/auth0Service');
    const errors = await import('../../auth/identity/identityErrors');
    // The mock throws only for a caller that asks for it with `throwIfTransient`, and otherwise
    // gives null, which carries no reason. The expected words therefore depend on the service
    // passing that option.
    const messageAfter = async (failure: Error) => {
      vi.spyOn(auth0Service, 'getAccessToken').mockImplementation(async (options) => {
        if (options?.throwIfTransient) throw failure;
        return null;
      });
      return service.createSeries(request, false).catch(({ message }) => message);
    };
    expect(await messageAfter(new errors.Auth0TransientError('NETWORK'))).toContain('Check your connection');
    expect(await messageAfter(new errors.Auth0ReauthRequiredError('invalid_grant'))).toContain(
      'Sign in again',
    );
  });

  // In the row without a session the period ends the day before it starts, so no day can fall into
  // it. An answer of 201 with no ids is an error too, not an empty result.
  it.each<[string, Partial<SeriesRequest>, object | null, object]>([
    [
      'without permission',
      {},
      { status: 403 },
      {
        name: 'RecurringSchedulePermissionError',
        message: expect.stringContaining('schedule repeating sessions'),
      },
    ],
    ['of somebody else’s assignment', { assignmentId: 'x' }, null, { name: 'AssignmentUnavailableError' }],
    [
      'without a session',
      { recurrence: { ...weekly, startDate: day(1), endDate: day(0) } },
      null,
      { message: 'The repeat has no session in its period.' },
    ],
    [
      'that the server doesn’t name',
      {},
      { status: 201, body: { seriesIds: [] } },
      { message: 'The series was created but the server did not identify it.' },
    ],
  ])('%s is refused in words', async (_, change, answer, error) => {
    // Without an answer in the row no rule is added, and the refusal has to arise without a
    // prepared reply.
    if (answer) server.control.addRule({ match: { path: '/api/v1/sessions' }, do: answer });
    await expect(service.createSeriesVerified({ ...request, ...change }, false)).rejects.toMatchObject(error);
  });
});
