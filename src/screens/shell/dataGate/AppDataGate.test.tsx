// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectStores } from '../../../../tests/support/connectStores';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { databaseService } from '../../../database/databaseService';
import * as keptData from '../../../services/accounts/supportCopies/keptDataSupport';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { AppDataGate } from './AppDataGate';

connectStores();
/**
 * Taken before the first test and put back in `beforeEach`, so that fields set by one test don't
 * reach the next.
 */
const initial = useAuthStore.getState();
const open = vi.spyOn(databaseService, 'initializeFromDownload');
const sendCopy = vi.spyOn(keptData, 'sendKeptDataToSupport');

/**
 * Moves the fake clock inside `act`, so that state set by the gate's timers is rendered before the
 * next assertion.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const gateText = () => screen.getByTestId('app-data-gate').textContent;
const press = (testId: string) => act(async () => void fireEvent.click(screen.getByTestId(testId)));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  open.mockReset().mockResolvedValue(undefined);
  sendCopy.mockReset();
  // `true` replaces the whole state instead of merging. Authenticated and not loading is also what
  // `mayOpen` asks for before a retry reaches the database.
  useAuthStore.setState({ ...initial, isLoading: false, isAuthenticated: true }, true);
});
afterEach(() => {
  // Unmounts while the fake clock is still in place, so the gate clears its timers on the clock
  // that made them.
  cleanup();
  vi.useRealTimers();
});

test('says nothing about a quick opening, then that it waits, then that it takes long', async () => {
  useAuthStore.setState({ error: DB_UNOPENABLE_KEPT_MESSAGE });
  render(<AppDataGate />);
  // The error of an earlier attempt is not this one's.
  expect(gateText()).toBe('');
  // After 3 s the 400 ms cover is over and the one-second clock has ticked three times.
  await wait(3_000);
  expect(gateText()).toContain('This usually takes a few seconds. (3s)');
  expect(screen.queryByTestId('app-data-gate-try-again')).toBeNull();
  // Makes 45 s in all, by which time the phase has turned slow.
  await wait(42_000);
  expect(gateText()).toContain('This is taking longer than usual');
  await press('app-data-gate-sign-out');
  expect(useAuthStore.getState().envManagerMode).toBe('switch');
});

test('opens the kept database again without ever deleting it, once for two presses', async () => {
  // Keeps the opening pending until the test rejects it, so that the second press arrives while
  // the first attempt still runs.
  let fail = (_error: Error) => {};
  const opening = new Promise<void>((_opened, reject) => {
    fail = reject;
  });
  open.mockReturnValue(opening);
  render(<AppDataGate />);
  await wait(45_000);
  await press('app-data-gate-try-again');
  await press('app-data-gate-try-again');
  await wait(100);
  fail(new Error('DATABASE_OPEN_FAILED'));
  await wait(0);
  // One call in the list shows that the second press was dropped; its argument shows that deletion
  // was refused.
  expect(open.mock.calls).toEqual([[{ allowDeleteOnFailure: false }]]);
  expect(screen.getByTestId('app-data-gate-stop').textContent).toBe(DB_UNOPENABLE_KEPT_MESSAGE);

  sendCopy.mockResolvedValue('sent');
  await press('app-data-gate-send-support');
  expect(screen.getByTestId('app-data-gate-send-status').textContent).toMatch(/^A copy was sent/);
  // Once a copy is sent, `offersSend` is false for this message and the button goes.
  expect(screen.queryByTestId('app-data-gate-send-support')).toBeNull();
});

test('does not open the database of an account that was switched away meanwhile', async () => {
  render(<AppDataGate />);
  await wait(45_000);
  // Set only after the gate is up: `mayOpen` reads the store when the attempt gets its turn, not
  // when the gate was rendered.
  useAuthStore.setState({ isSwitchingEnv: true });
  await press('app-data-gate-try-again');
  await wait(100);
  expect(open).not.toHaveBeenCalled();
});
