// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Download, recordDownloads } from '../../../tests/support/window/downloads';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { secureStorage } from '../../ground/storage/secureStorage';
import { ReassessmentReportService } from './ReassessmentReportService';
import { reassessmentRequest } from './reassessment/reassessmentRequest';

const WORD = { 'Content-Type': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document' };
const START = new Date('2024-01-01T00:00:00Z');
const END = new Date('2024-03-01T00:00:00Z');
let downloads: Download[];
const server = vi.fn<typeof fetch>();

beforeEach(async () => {
  // Only these two timers are faked: promises still settle on their own and `Date` keeps the real
  // time, so the tests match the file name by pattern.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  downloads = recordDownloads();
  // The reset drops the call counts and any unused queued answers of the previous test, and
  // returns the same mock for stubbing.
  vi.stubGlobal('fetch', server.mockReset());
  // With just this key filled, `generateReport` passes its sign-in check; every other stored value
  // reads as null.
  vi.spyOn(secureStorage, 'get').mockImplementation(async (key) =>
    key === STORAGE_KEYS.AUTH_TOKEN ? 'token' : null,
  );
});
// The zone tests depend on this: it puts back both the stubbed `TZ` and the spied
// `getTimezoneOffset`.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

const generate = (options = {}) => ReassessmentReportService.generateReport(START, END, 'episode', options);
const building = (headers: Record<string, string>) => new Response(null, { status: 202, headers });

it('asks again where and when the server says, until the document is there', async () => {
  // The three answers cover a relative address with a pause of 3 seconds, an absolute one whose
  // pause can't be read as a number, and the document itself.
  server
    .mockResolvedValueOnce(building({ Location: '/api/reports/7', 'Retry-After': '3' }))
    .mockResolvedValueOnce(building({ Location: 'https://files.example/7', 'Retry-After': 'later' }))
    .mockResolvedValueOnce(new Response('document', { headers: WORD }));
  const report = generate({
    forceGraphsReport: true,
    graphLayout: { graphsPerPage: 3, orientation: 'Landscape' },
  });
  // `Retry-After: 3` means 3000 ms: after 2999 only the POST has gone out, and one more
  // millisecond lets the first poll go.
  await vi.advanceTimersByTimeAsync(2999);
  expect(server).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  // The `[^/]` before `/api` proves that joining the base address and the leading slash of the
  // Location gives no double slash.
  expect(String(server.mock.lastCall?.[0])).toMatch(/^https:.+[^/]\/api\/reports\/7$/);
  expect(server.mock.lastCall?.[1]?.headers).toMatchObject({ Authorization: 'Bearer token' });
  // `later` is no number of seconds, so the pause falls back to 10,000 ms.
  await vi.advanceTimersByTimeAsync(10_000);
  await report;
  expect(server.mock.lastCall?.[0]).toBe('https://files.example/7');
  // Nobody else's server learns who asks.
  expect(Object.keys(server.mock.lastCall?.[1]?.headers ?? {})).toEqual(['Accept']);
  // The first call is the POST: the layout travels in its headers, and `forceGraphsReport` sends
  // service type 0 in the body.
  const [, start] = server.mock.calls[0] ?? [];
  expect(start?.headers).toMatchObject({ GraphsPerPage: '3', ReportOrientation: 'Landscape' });
  expect(JSON.parse(String(start?.body))).toMatchObject({
    ProductServiceType: 0,
    EpisodeOfCareId: 'episode',
  });
  // The size is that of the eight letters of `document`, so the bytes arrived unchanged.
  expect(downloads).toEqual([
    { filename: expect.stringMatching(/^Graphs_Report_.+\.docx$/), type: WORD['Content-Type'], size: 8 },
  ]);
});

// Ownership is decided by the whole origin. A longer host name, another port, or an own name
// placed before an `@` all give a different origin; such https addresses are still fetched, but
// without the token.
it.each([
  ['https://functions-prod.hosting.example/reports/7', true],
  ['https://api.brevan.example/reports/7', true],
  ['https://functions-qa.hosting.example/reports/7', false],
  ['https://functions-prod.hosting.example.files.example/7', false],
  ['https://functions-prod.hosting.example:8443/reports/7', false],
  ['https://api.brevan.example@files.example/7', false],
])('shows its token only to the environment’s own servers: %s', async (Location, isOwn) => {
  server
    .mockResolvedValueOnce(building({ Location }))
    .mockResolvedValueOnce(new Response('document', { headers: WORD }));
  const report = generate();
  await vi.advanceTimersByTimeAsync(10_000);
  await report;
  expect(server.mock.lastCall?.[0]).toBe(Location);
  expect('Authorization' in (server.mock.lastCall?.[1]?.headers ?? {})).toBe(isOwn);
});

it('asks nobody else over a line that others can read', async () => {
  server.mockImplementation(async () => building({ Location: 'http://files.example/7' }));
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it happens.
  const report = expect(generate()).rejects.toThrow('named an address that is not safe');
  await vi.advanceTimersByTimeAsync(10_000);
  await report;
  // The one call is the POST; the address is refused before a request goes to it.
  expect(server).toHaveBeenCalledTimes(1);
});

// The first case has no Location, so polling stops at once and the 202 is reported as a timeout. A
// string body gets a text content type by default, which is why the plain sentence counts as a
// refusal. The last two pass the type check and fail on their zero bytes.
it.each([
  [() => building({}), 'Report generation timed out. Please try again later.'],
  [
    () => new Response('ReportTemplateMissing:No template.', { status: 400 }),
    'Server returned 400: ReportTemplateMissing:No template.',
  ],
  [
    () => new Response(' There is no data for this learner in the selected date range. '),
    'There is no data for this learner in the selected date range.',
  ],
  [
    () => new Response('{}', { headers: { 'Content-Type': 'application/json' } }),
    'The report server returned application/json instead of a document.',
  ],
  [() => new Response('', { headers: WORD }), 'The report server returned nothing instead of a document.'],
  [() => new Response(null, { status: 204 }), 'The report server returned nothing instead of a document.'],
])('tells why there is no document (%#)', async (answer, message) => {
  // A response body can be read only once, so each call gets a fresh response.
  server.mockImplementation(async () => answer());
  // An Error object makes Vitest compare the entire message; a plain string would accept a part of
  // it.
  await expect(generate()).rejects.toThrow(new Error(message));
  expect(downloads).toEqual([]);
});

it('ends without a word when the caller gives up while the server works', async () => {
  const request = new AbortController();
  server.mockImplementation(async () => building({ Location: '/api/reports/7' }));
  const report = generate({ signal: request.signal });
  // This step lets the POST finish and the pause begin, so that the abort falls into the pause.
  await vi.advanceTimersByTimeAsync(1);
  request.abort();
  // When the pause ends, the aborted signal throws before a second request, and `generateReport`
  // swallows that error, so the promise resolves.
  await vi.advanceTimersByTimeAsync(10_000);
  await report;
  expect([server.mock.calls.length, downloads]).toEqual([1, []]);
});

it('needs an episode of care', async () => {
  const report = ReassessmentReportService.generateReport(START, END, null);
  await expect(report).rejects.toThrow('Could not find an episode of care');
  expect(server).not.toHaveBeenCalled();
});

// The expected offsets are those of December, when the period ends, though it starts in June. New
// York's own midnight on 28 June is 04:00 UTC, but at the sent -05:00 it is 05:00.
it.each([
  ['America/New_York', '2026-06-28T05:00:00.000Z', '-05:00:00'],
  ['Australia/Sydney', '2026-06-27T13:00:00.000Z', '11:00:00'],
  ['Asia/Tokyo', '2026-06-27T15:00:00.000Z', '09:00:00'],
])('begins with the midnight of the first day as the sent offset has it, in %s', (zone, start, offset) => {
  // The zone must be set before the dates below are made, because that constructor reads local
  // time; its months count from 0, so 5 is June.
  vi.stubEnv('TZ', zone);
  const period = { start: new Date(2026, 5, 28), end: new Date(2026, 11, 27, 23, 59) };
  expect(reassessmentRequest(period, 'episode', null)).toMatchObject({
    StartDate: start,
    ClientTimeZone: { BaseUtcOffset: offset },
  });
});

// `getTimezoneOffset` counts minutes from local time to UTC, so the sign flips: -330 becomes
// +05:30.
it.each([
  [0, 'UTC', '(UTC) Coordinated Universal Time', '00:00:00'],
  [-330, 'Local', '(UTC+05:30) Local Time', '05:30:00'],
  [300, 'Local', '(UTC-05:00) Local Time', '-05:00:00'],
])('describes the time zone %i minutes from UTC', (minutes, id, displayName, baseOffset) => {
  vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(minutes);
  expect(reassessmentRequest({ start: START, end: END }, 'episode', null)).toMatchObject({
    ClientTimeZone: { Id: id, DisplayName: displayName, BaseUtcOffset: baseOffset },
    ClientTimeZoneId: id,
  });
});
