import { afterEach, expect, it, vi } from 'vitest';
import { steadyNow } from '../../shared/time/steadyClock';
import { watermarkOfPull } from './serverClock';

afterEach(() => {
  vi.useRealTimers();
});

it('goes by the device’s clock as it is set now when no answer named the server’s time', () => {
  const now = Date.now();
  vi.useFakeTimers({ now: now + 60 * 60_000, toFake: ['Date'] });
  steadyNow();
  vi.setSystemTime(now);
  expect(Date.parse(watermarkOfPull(steadyNow()))).toBeLessThan(now);
});
