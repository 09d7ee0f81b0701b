/*
 * Drives the updater with an event emitter in place of the platform's client and with fake timers
 * in place of hours of waiting. Client events and failed checks go in, and the reports collected
 * in one list show which checks, retries and give-ups followed. Further tests cover the sorting of
 * errors, the modes in which updating stays off, and the wiring to windows and the install
 * request.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { fakeIpcMain, fakeWindow } from '../tests/support/hostFakes';
import { CALLS, EVENTS } from './channels';
import {
  CHECK_INTERVAL_MS,
  describeError,
  FIRST_CHECK_DELAY_MS,
  installAutoUpdater,
  installDesktopUpdater,
  isNetworkError,
  type UpdateClient,
} from './updater';

/**
 * Its code is in the set of network codes, so a failure with it is worth an early retry.
 */
const OFFLINE = Object.assign(new Error('getaddrinfo ENOTFOUND'), { code: 'ENOTFOUND' });
const MINUTE = 60_000;

let client: EventEmitter & {
  checkForUpdates: ReturnType<typeof vi.fn>;
  quitAndInstall: ReturnType<typeof vi.fn>;
};
let events: [string, object][];

beforeEach(() => {
  vi.useFakeTimers();
  client = Object.assign(new EventEmitter(), {
    checkForUpdates: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  });
  events = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Overrides are spread last, so a test can replace any default, including the emit that fills the
 * event list.
 */
function install(overrides: Partial<Parameters<typeof installAutoUpdater>[0]> = {}) {
  return installAutoUpdater({
    isPackaged: true,
    platform: 'darwin',
    loadClient: () => client as unknown as UpdateClient,
    emit: (name, data) => events.push([name, data]),
    ...overrides,
  });
}

/** Every check fails as a client reports it: by a notification and by the rejection. */
function failEveryCheck(error: Error): void {
  client.checkForUpdates.mockImplementation(() => {
    client.emit('checking-for-update');
    client.emit('error', error);
    return Promise.reject(error);
  });
}
/**
 * Leaves only the names that tell what was decided after a check.
 */
const namesOf = () => events.map(([name]) => name).filter((name) => name !== 'checking' && name !== 'error');

describe('schedule', () => {
  it('checks after 30 seconds and then every six hours, from the installation', async () => {
    install();
    expect(client).toMatchObject({ autoDownload: true, autoInstallOnAppQuit: true, allowDowngrade: false });
    await vi.advanceTimersByTimeAsync(FIRST_CHECK_DELAY_MS - 1);
    expect(client.checkForUpdates).toHaveBeenCalledTimes(0);
    await vi.advanceTimersByTimeAsync(1);
    expect(client.checkForUpdates).toHaveBeenCalledTimes(1);
    // The interval counts from the installation, not from the first check: the second check falls
    // at six hours sharp, not 30 seconds later.
    await vi.advanceTimersByTimeAsync(CHECK_INTERVAL_MS - FIRST_CHECK_DELAY_MS);
    expect(client.checkForUpdates).toHaveBeenCalledTimes(2);
  });

  it('retries after 1, 5 and 15 minutes, gives up once, and starts over at the next regular check', async () => {
    install();
    failEveryCheck(OFFLINE);
    await vi.advanceTimersByTimeAsync(FIRST_CHECK_DELAY_MS);
    // The notification schedules the retry, and the rejection of the same check is reported as a
    // second error but finds a retry pending, so it uses up no further attempt.
    expect(events.map(([name]) => name)).toEqual(['checking', 'error', 'retry-scheduled', 'error']);
    await vi.advanceTimersByTimeAsync(MINUTE);
    await vi.advanceTimersByTimeAsync(5 * MINUTE);
    expect(client.checkForUpdates).toHaveBeenCalledTimes(3);
    // An hour is more than the last delay of 15 minutes, so it shows that nothing follows the
    // third retry: one first check and three retries make four.
    await vi.advanceTimersByTimeAsync(60 * MINUTE);
    expect(client.checkForUpdates).toHaveBeenCalledTimes(4);
    expect(events.filter(([name]) => name.startsWith('retry'))).toEqual([
      ['retry-scheduled', { attempt: 1, delayMs: MINUTE }],
      ['retry-scheduled', { attempt: 2, delayMs: 5 * MINUTE }],
      ['retry-scheduled', { attempt: 3, delayMs: 15 * MINUTE }],
      ['retry-exhausted', { attempts: 3 }],
    ]);
    events = [];
    // The clock stands at 66 minutes and 30 seconds, so this step ends at six hours and 30
    // seconds. The regular check has then run and failed, but its first retry, due a minute after
    // it, has not.
    await vi.advanceTimersByTimeAsync(CHECK_INTERVAL_MS - 66 * MINUTE);
    expect(events).toContainEqual(['retry-scheduled', { attempt: 1, delayMs: MINUTE }]);
  });

  it('leaves a running download alone, and forgets earlier failures once it has landed', async () => {
    install();
    client.emit('error', OFFLINE);
    // From here the client counts as busy, and the available update keeps it so; the retry that
    // falls due a minute after the error must then not start another check.
    client.emit('checking-for-update');
    client.emit('update-available', { version: '4.0.0' });
    await vi.advanceTimersByTimeAsync(MINUTE);
    expect(events.at(-1)).toEqual(['retry-skipped', { attempt: 1, reason: 'busy' }]);
    // Landing clears the busy state and the retry count, so the next failure is attempt 1 again
    // and not 2. Without version information the report says unknown.
    client.emit('update-downloaded', {});
    expect(events.at(-1)).toEqual(['downloaded', { version: 'unknown' }]);
    client.emit('error', OFFLINE);
    expect(events.at(-1)).toEqual(['retry-scheduled', { attempt: 1, delayMs: MINUTE }]);
  });

  it('goes on when a window cannot take an event or a check throws', async () => {
    // Throws instead of rejecting, which takes the other error path of a check.
    client.checkForUpdates.mockImplementation(() => {
      throw OFFLINE;
    });
    install({
      emit: (name, data) => {
        events.push([name, data]);
        throw new Error('window gone');
      },
    });
    // The check at 30 seconds and the retry at 90 seconds both fail, and each schedules a retry
    // although every report throws.
    await vi.advanceTimersByTimeAsync(FIRST_CHECK_DELAY_MS + MINUTE);
    expect(namesOf()).toEqual(['retry-scheduled', 'retry-scheduled']);
  });
});

// Lasting engine errors are ruled out first, so a certificate failure stays final even with the
// code ECONNRESET. The invalid address rule needs a word boundary after the name; the underscore
// in ERR_INVALID_URL_X is a word character, so that message falls under the general engine rule
// and is retried.
it.each([
  ['net::ERR_NETWORK_CHANGED', '', true],
  ['net::ERR_CERT_DATE_INVALID', 'ECONNRESET', false],
  ['net::ERR_INVALID_URL', '', false],
  ['net::ERR_INVALID_URL_X', '', true],
  ['x', 'HTTP_ERROR_503', true],
  ['x', 'HTTP_ERROR_429', true],
  ['x', 'HTTP_ERROR_404', false],
  ['Cannot download "https://updates.example/a.zip", status 502: Bad gateway', '', true],
  ['Cannot download "https://updates.example/a.zip", status 404: Not found', '', false],
  ['Request timed out', '', true],
  ['sha512 checksum mismatch', 'ERR_CHECKSUM_MISMATCH', false],
])('classifies %j with code %j as retriable: %s', (message, code, retriable) => {
  expect(isNetworkError(describeError({ message, code }))).toBe(retriable);
});

it('bounds what an error may say', () => {
  expect(describeError(new Error('x'.repeat(300)))).toEqual({ code: 'unknown', message: 'x'.repeat(200) });
  // A bare string has neither code nor message, so the string itself becomes the message.
  expect(describeError('plain')).toEqual({ code: 'unknown', message: 'plain' });
});

it.each([
  [{ isPackaged: false }, { reason: 'not-packaged' }],
  [{ platform: 'linux' }, { reason: 'unsupported-platform' }],
  [
    {
      loadClient: () => {
        throw new Error('no such module');
      },
    },
    { reason: 'module-missing', code: 'unknown', message: 'no such module' },
  ],
])('stays off, says so once and answers install requests without effect: %o', async (overrides, data) => {
  install(overrides).install();
  // A whole interval passes without a check, so no timer was started in any of these modes.
  await vi.advanceTimersByTimeAsync(CHECK_INTERVAL_MS);
  expect(events).toEqual([['disabled', data]]);
  expect(client.checkForUpdates).not.toHaveBeenCalled();
});

it('restarts into the update on request, tells every window and rejects when that fails', async () => {
  const ipcMain = fakeIpcMain();
  const windows = [fakeWindow(), fakeWindow()];
  // Keeps the log lines out of the test output and records them; the spy is undone after each
  // test.
  const lines = vi.spyOn(console, 'log').mockImplementation(() => {});
  installDesktopUpdater({
    app: { isPackaged: true },
    ipcMain,
    appWindows: () => windows,
    platform: 'win32',
    loadClient: () => client as unknown as UpdateClient,
  });
  expect(await ipcMain.invoke(CALLS.updateInstall)).toBeUndefined();
  // The first argument, a silent installation, is true only on win32; the second, starting again
  // afterwards, is true on every platform.
  expect(client.quitAndInstall).toHaveBeenCalledWith(true, true);
  expect(lines.mock.calls).toEqual([['[updater] restart-accepted {}']]);
  for (const { sent } of windows)
    expect(sent).toEqual([[EVENTS.update, { name: 'restart-accepted', data: {} }]]);
  // Unlike a failed check, a failed restart is not swallowed, so the page that asked learns of it.
  client.quitAndInstall.mockImplementation(() => {
    throw new Error('no update');
  });
  await expect(ipcMain.invoke(CALLS.updateInstall)).rejects.toThrow('no update');
});
