/*
 * Drives the installer with power events and a mocked clock, and reads the outcome from the
 * install mock and the list of skips. Each createInstaller call gives an installer its own
 * collaborators, which a test changes to stage a failure or an interruption. The clock is advanced
 * with the async variant, because an attempt awaits several promises between its timer and the
 * install.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UnattendedUpdateInstaller } from './UnattendedUpdateInstaller';

const MINUTE_MS = 60_000;

function createInstaller({ hasWork = false } = {}) {
  const skips: string[] = [];
  // By default every condition allows an install. The install mock resolves without ending
  // anything, so the installer stays busy until its watchdog fires after 60 seconds.
  const app = {
    isUpdateReady: vi.fn(() => true),
    hasWorkInProgress: vi.fn(async () => hasWork),
    flush: vi.fn(async () => true),
    isRestartUnderWay: vi.fn(() => false),
    install: vi.fn(async () => {}),
    skip: (trigger: string, reason: string) => void skips.push(`${trigger}: ${reason}`),
  };
  return { app, skips, installer: new UnattendedUpdateInstaller(app) };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('installs 15 seconds after a lock, and not for an update that arrives later', async () => {
  const { app, installer } = createInstaller();
  // Readiness is read at the moment of the lock. The first lock sees false and sets no timer, so
  // the true answers that follow go unasked until the next lock.
  app.isUpdateReady.mockReturnValueOnce(false);
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  expect(app.install).not.toHaveBeenCalled();
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(14_999);
  expect(app.install).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(app.install).toHaveBeenCalledOnce();
});

test('work in progress is asked about 31 times a lock, and no more once the user is back', async () => {
  const { app, skips, installer } = createInstaller({ hasWork: true });
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(60 * MINUTE_MS);
  // One attempt at 15 seconds and 30 retries a minute apart make 31; the last comes at 30 minutes
  // 15 seconds, well inside the hour.
  expect(skips).toHaveLength(31);
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  installer.onPowerEvent('unlock-screen');
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  // The second lock adds one skip at 15 seconds and plans a retry for 75 seconds, which the unlock
  // at 60 seconds cancels.
  expect(skips).toHaveLength(32);
  expect(app.flush).not.toHaveBeenCalled();
});

test('stops when the user comes back, or work begins, while the database is saved', async () => {
  const cases: [reason: string, during: (setup: ReturnType<typeof createInstaller>) => void][] = [
    ['user-returned', ({ installer }) => installer.onPowerEvent('unlock-screen')],
    ['went-to-sleep', ({ installer }) => installer.onPowerEvent('suspend')],
    ['work-in-progress', ({ app }) => void app.hasWorkInProgress.mockResolvedValue(true)],
    ['restart-under-way', ({ app }) => void app.isRestartUnderWay.mockReturnValue(true)],
  ];
  for (const [reason, during] of cases) {
    const setup = createInstaller();
    // The change happens inside the save, after the first round of checks has passed, so only the
    // checks repeated after the flush can catch it.
    setup.app.flush.mockImplementation(async () => {
      during(setup);
      return true;
    });
    setup.installer.onPowerEvent('lock-screen');
    await vi.advanceTimersByTimeAsync(15_000);
    expect(setup.skips).toEqual([`lock-screen: ${reason}`]);
    expect(setup.app.install).not.toHaveBeenCalled();
  }
});

test('an install owed when the machine fell asleep is tried once as it wakes', async () => {
  const { app, skips, installer } = createInstaller({ hasWork: true });
  installer.onPowerEvent('suspend');
  // A lock during sleep starts no timer and leaves the owed install in place for the resume. An
  // attempt made on resume has no retries, hence the single question about work.
  installer.onPowerEvent('lock-screen');
  installer.onPowerEvent('resume');
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  expect(skips).toEqual(['resume: work-in-progress']);
  expect(app.hasWorkInProgress).toHaveBeenCalledOnce();
});

test('an install that does not end the app is given up once, and a newer lock may try again', async () => {
  const { app, skips, installer } = createInstaller();
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(15_000);
  installer.onPowerEvent('lock-screen');
  await vi.advanceTimersByTimeAsync(15_000);
  // The first install began at 15 seconds and still counts as running at 30, so the second lock's
  // attempt is put off, not dropped.
  expect(skips).toEqual(['lock-screen: already-installing']);
  await vi.advanceTimersByTimeAsync(45_000);
  expect(skips.at(-1)).toBe('lock-screen: install-did-not-quit');
  // The watchdog gives up at 75 seconds and plans the deferred retry, which installs at 135
  // seconds.
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(app.install).toHaveBeenCalledTimes(2);
});
