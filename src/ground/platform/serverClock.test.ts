/*
 * Checks which clock watermarks and session times go by when the device's clock is moved. The
 * module's state is not reset between tests, so the first one must run before any server date is
 * noted.
 */
import { addHours, differenceInMinutes } from 'date-fns';
import { afterEach, expect, it, vi } from 'vitest';
import { steadyNow } from '../../shared/time/steadyClock';
import { noteServerDate, presentTime, serverNow, watermarkOfPull } from './serverClock';

afterEach(() => {
  vi.useRealTimers();
});

it('goes by the device’s clock as it is set now when no answer named the server’s time', () => {
  const now = Date.now();
  vi.useFakeTimers({ now: now + 60 * 60_000, toFake: ['Date'] });
  steadyNow();
  vi.setSystemTime(now);
  // Whatever `steadyNow` runs ahead beyond the tolerance is taken off, then the tolerance itself.
  expect(Date.parse(watermarkOfPull(steadyNow()))).toBeLessThan(now);
});

it('goes by a clock that was set ahead and put back, and lets the next answer tell the time of one that is wrong', () => {
  const now = new Date();
  vi.useFakeTimers({ now, toFake: ['Date', 'performance'] });
  noteServerDate(now.toUTCString());
  vi.setSystemTime(addHours(now, 3));
  presentTime();
  expect(serverNow()).toBeNull();
  vi.setSystemTime(now);
  // `toUTCString` drops the milliseconds; equality holds because so small a difference leaves the
  // device's clock in use.
  expect(presentTime()).toEqual(now);

  vi.setSystemTime(addHours(now, 3));
  noteServerDate(now.toUTCString());
  expect(differenceInMinutes(presentTime(), now)).toBe(0);
});
