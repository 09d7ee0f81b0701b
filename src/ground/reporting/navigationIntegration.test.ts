// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captureErrorReports } from '../../../tests/support/errorReports';
import { navigationIntegration } from './navigationIntegration';
import { configureRequestTracing } from './requestTracing';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('every change of screen makes one transaction, going back to an idle screen none', async () => {
  // Both integrations are needed, as the navigation one starts its spans through the tracing of
  // the client.
  const reports = captureErrorReports({
    integrations: [configureRequestTracing({ name: 'BrowserTracing' }), navigationIntegration] as never,
  });
  let route = { key: 'a-1', name: 'Sessions' };
  const listeners: Record<string, (event: { data: { noop: boolean } }) => void> = {};
  // The container's current route counts as seen on registration, so `a-1` is already known when
  // the test returns to it.
  navigationIntegration.registerNavigationContainer({
    addListener: (event: string, listener: never) => {
      listeners[event] = listener;
      return () => {};
    },
    getCurrentRoute: () => route,
  });
  const navigate = async (key: string, name: string) => {
    listeners.__unsafe_action__?.({ data: { noop: false } });
    // The route has to change between the two events: the action starts the span, and the state
    // listener then reads the new route to name it.
    route = { key, name };
    listeners.state?.({ data: { noop: false } });
    await vi.advanceTimersByTimeAsync(5_000);
  };

  await navigate('b-2', 'Learner');
  await navigate('a-1', 'Sessions');
  // Going back to `a-1` yields only the display span, so that transaction is dropped.
  expect(reports.transactions.map(({ transaction }) => transaction)).toEqual(['Learner']);
  expect(reports.transactions[0]?.spans?.map(({ op }) => op)).toContain('ui.load.initial_display');
});
