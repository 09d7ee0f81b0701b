/*
 * Checks, with a faked clock and a sink that collects the messages, which line a feed logs when
 * one phase gives way to another.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page } from '../../../../tests/support/installedBrowserGlobals';

afterEach(() => vi.useRealTimers());

it('logs how long a phase took, without the idle time after a push that no sync has ended', async () => {
  page.localStorage.setItem('brevan.logLevel', 'info');
  vi.useFakeTimers();
  const { addLogSink } = await import('../../../ground/logger/logger');
  const { SyncStatusFeed } = await import('./SyncStatusFeed');
  const messages: string[] = [];
  addLogSink({ write: ({ message }) => messages.push(message) });
  const feed = new SyncStatusFeed();
  feed.followPhase('pushing');
  vi.advanceTimersByTime(600_000);
  // The phase becomes 'starting', which gets no line when it ends, so the ten minutes since the
  // push go unreported.
  feed.beginRun();
  feed.followPhase('pulling');
  vi.advanceTimersByTime(3_000);
  feed.followPhase('pushing');
  expect(messages).toEqual(["[sync] phase 'pulling' took 3s"]);
});
