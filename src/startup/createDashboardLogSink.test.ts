/*
 * Checks which addresses the sink accepts and when it posts what was written to it. Fake timers
 * drive its delay, and a mocked fetch collects the requests, so nothing leaves the test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDashboardLogSink } from './createDashboardLogSink';

/**
 * Resolves like the real fetch, since the sink chains a catch onto what it returns.
 */
const post = vi.fn(async () => new Response());
const write = (sink: ReturnType<typeof createDashboardLogSink>, message: string) =>
  sink?.write({ timestamp: 1, level: 'warn', category: 'app', message });

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', post.mockClear());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('streams only to this machine', () => {
  const addresses = [
    'http://localhost:9100/',
    'https://[::1]',
    'http://localhost.evil.example',
    'ftp://localhost',
    '',
  ];
  expect(addresses.map((address) => createDashboardLogSink(address) !== null)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

test('sends lines together: after a moment, or as soon as there are a hundred', () => {
  const sink = createDashboardLogSink('http://localhost:9100/');
  write(sink, 'one');
  write(sink, 'two');
  vi.advanceTimersByTime(400);
  const [url, request] = post.mock.calls[0] as unknown as [string, { body: string }];
  expect(url).toBe('http://localhost:9100/api/app-log');
  expect(JSON.parse(request.body).logs.map((entry: { message: string }) => entry.message)).toEqual([
    'one',
    'two',
  ]);
  // The first line starts the timer again; the hundredth posts at once and stops it, so the
  // further second brings no third post.
  for (let index = 0; index < 100; index += 1) write(sink, 'more');
  expect(post).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(1000);
  expect(post).toHaveBeenCalledTimes(2);
});
