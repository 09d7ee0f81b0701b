// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setE2eDisableSync, setE2eSeedScenario } from '../config/e2eMode';
import { databaseService } from '../database/databaseService';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { useSessionsStore } from '../stores/sessions/useSessionsStore';
import { useSeedScenario } from './useSeedScenario';

/**
 * The factory of `vi.mock` is lifted above the imports, so the function it hands out has to be
 * lifted too, or it would not exist yet when the factory needs it.
 */
const runSeedScenario = vi.hoisted(() => vi.fn(async () => undefined));
vi.mock('../e2e/runSeedScenario', () => ({ runSeedScenario }));
const loadSessions = vi.fn(async () => undefined);
const isReady = vi.spyOn(databaseService, 'isReady');
const POLL_SECONDS = 5;

/** Each wait for the database begins when the one before has been shown. */
async function pass(seconds: number): Promise<void> {
  // `pass(10)` makes two rounds and `pass(120)` makes 24. One big jump within a single `act` would
  // fire only the first timer, because the hook sets the next one in an effect that runs after the
  // render.
  for (let passed = 0; passed < seconds; passed += POLL_SECONDS) {
    await act(() => vi.advanceTimersByTimeAsync(POLL_SECONDS * 1000));
  }
}

/** As at a further sync from the start. */
function buildDatabaseAgain(): void {
  // Each value gets its own `act`. Set together, they would be batched into no change at all, and
  // the hook's effect would not run again.
  for (const needsInitialSync of [true, false]) act(() => useAuthStore.setState({ needsInitialSync }));
}

beforeEach(() => {
  vi.useFakeTimers();
  runSeedScenario.mockClear();
  isReady.mockReturnValue(false);
  useSessionsStore.setState({ loadSessions, loadInProgressSession: async () => undefined });
  useAuthStore.setState({ isAuthenticated: true, needsInitialSync: true, userId: 'ada' });
  setE2eDisableSync(true);
  setE2eSeedScenario('default');
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('the scenario runs once, when the database is built and open', async () => {
  // The database reports itself open while the initial sync is still owed: being open alone must
  // not start the scenario.
  isReady.mockReturnValue(true);
  renderHook(useSeedScenario);
  await pass(10);
  expect(runSeedScenario).not.toHaveBeenCalled();

  isReady.mockReturnValue(false);
  act(() => useAuthStore.setState({ needsInitialSync: false }));
  // Two polls find the database closed. The third, in the `pass(5)` below, raises the count once
  // more, and the effect that follows finds it open.
  await pass(10);
  isReady.mockReturnValue(true);
  await pass(5);
  expect(runSeedScenario).toHaveBeenCalledExactlyOnceWith('default', { userId: 'ada' });
  // The sessions are loaded after a further dynamic import, so this call may come later than the
  // scenario's.
  await vi.waitFor(() => expect(loadSessions).toHaveBeenCalledOnce());

  buildDatabaseAgain();
  expect(runSeedScenario).toHaveBeenCalledOnce();
});

test('a database that never opens ends the scenario after two minutes', async () => {
  useAuthStore.setState({ needsInitialSync: false });
  renderHook(useSeedScenario);
  await pass(120);
  // The 24 polls are used up by now. Since the hook looks at readiness before it looks at the
  // limit, only its memory of having given up keeps the rebuilt, open database from being filled.
  isReady.mockReturnValue(true);
  buildDatabaseAgain();
  await pass(10);
  expect(runSeedScenario).not.toHaveBeenCalled();
});
