/*
 * Stores a running stopwatch after the clock went back ten minutes and reads it again with the
 * same modules or with fresh ones.
 */
import { afterEach, expect, it, vi } from 'vitest';

const START = new Date('2026-03-02T10:00:00Z').getTime();

afterEach(() => void vi.useRealTimers());

it.each(['goes on', 'starts anew'])(
  'counts what ran since the clock was set back, also when the app %s',
  async (app) => {
    vi.useFakeTimers({ now: START, toFake: ['Date'] });
    const { serializeStopwatch } = await import('./stopwatchFormat');
    vi.setSystemTime(START - 600_000);
    const stored = serializeStopwatch('running', 1_000);
    if (app === 'starts anew') vi.resetModules();
    const { parseStopwatch } = await import('./stopwatchFormat');
    // Five seconds after the save: 1,000 ms stored and 5,000 since give 6,000.
    vi.setSystemTime(START - 595_000);
    expect(parseStopwatch(stored)).toEqual({ status: 'running', elapsedMs: 6_000 });
  },
);
