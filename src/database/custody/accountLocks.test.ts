/*
 * Opens several windows on one account and checks what they learn of each other through the
 * account's named lock. The cases go from asking whether another window has the account open,
 * through a teardown that gets the others to close and one that runs out of time, to a browser
 * without named locks. In the last two the work must not go ahead: no confirmation means no
 * teardown.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { databaseImage } from '../../../tests/support/database/databaseImages';
import { ACCOUNT, openDatabaseWindow } from '../../../tests/support/database/databaseWindow';

const page = installBrowserGlobals();
beforeEach(page.reset);

/**
 * The slot is filled before the database is initialized, so that there is an image to open.
 */
const openWindow = async () => {
  const window = await openDatabaseWindow();
  await window.slots.writeOwnedSlot(window.slotKeys.activePlainSlot(), databaseImage());
  await window.databaseService.initializeFromDownload();
  return { ...window, locks: await import('./accountLocks') };
};

it('tells whether another window has the account open', async () => {
  const first = await openWindow();
  expect(await first.databaseService.isAccountOpenElsewhere(ACCOUNT)).toBe(false);
  const second = await openWindow();
  expect(await first.databaseService.isAccountOpenElsewhere(ACCOUNT)).toBe(true);
  await second.databaseService.close();
  expect(await first.databaseService.isAccountOpenElsewhere(ACCOUNT)).toBe(false);
});

it('closes the account in other windows before it is torn down', async () => {
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  const first = await openWindow();
  await openDatabaseWindow();
  const { withAccountClosedEverywhere } = await import('./accountLocks');
  // The work runs once the exclusive lock is granted and reports whether the first window's
  // database is still ready. False shows that it was closed before the teardown began.
  const wasOpen = await withAccountClosedEverywhere(ACCOUNT, async () => first.databaseService.isReady());
  expect(wasOpen).toBe(false);
  await vi.waitFor(() => expect(reload).toHaveBeenCalledTimes(1));
  vi.unstubAllGlobals();
});

it('does not tear down what another window keeps open', async () => {
  const { locks } = await openWindow();
  // The clock is faked before the claim is waited for, so that the timeout is set on the fake
  // timers and thirty seconds pass at once.
  vi.useFakeTimers();
  // Claimed without closeOthers, so no window is told to close. The shared hold of the open
  // account keeps the exclusive request waiting.
  const release = locks.claimAccountForTeardown(ACCOUNT);
  const work = vi.fn(async () => undefined);
  // The expectation is attached before the clock moves; otherwise the rejection would come while
  // nothing handles it.
  const teardown = expect(locks.withAccountClosedEverywhere(ACCOUNT, work)).rejects.toThrow(
    'another window did not close this account',
  );
  await vi.advanceTimersByTimeAsync(locks.CLOSE_ELSEWHERE_MS);
  await teardown;
  release();
  vi.useRealTimers();
  expect(work).not.toHaveBeenCalled();
});

it('confirms nothing where windows cannot be asked', async () => {
  Object.defineProperty(navigator, 'locks', { value: undefined, configurable: true });
  const { databaseService, locks } = await openWindow();
  // Without named locks the answer is true, since it cannot be told that no other window has the
  // account open.
  expect(await databaseService.isAccountOpenElsewhere(ACCOUNT)).toBe(true);
  await expect(locks.withAccountClosedEverywhere(ACCOUNT, async () => undefined)).rejects.toThrow(
    'cannot confirm that other windows have closed this account',
  );
});
