/*
 * Drives the Touch ID bridge through its two calls, with a fake IPC and a prompt that each test
 * supplies. The cases follow a reason on its way to the system dialog and a failure on its way
 * back to the page. The last one checks that the platform is asked first.
 */
import { expect, it, vi } from 'vitest';
import { fakeIpcMain } from '../../tests/support/hostFakes';
import { CALLS } from '../channels';
import { installTouchIdBridge } from './touchId';

function install(promptTouchID: (reason: string) => Promise<void>, platform = 'darwin') {
  const ipcMain = fakeIpcMain();
  installTouchIdBridge({
    ipcMain,
    platform,
    systemPreferences: { canPromptTouchID: () => true, promptTouchID },
  });
  return ipcMain;
}

// Only control characters are replaced, so the double blank survives. A run of them becomes one
// blank, which trims to nothing and gives way to the default reason.
it.each([
  ['open\nyour  notes', 'open your  notes'],
  ['\u0000\u0007', 'unlock Vima'],
  [undefined, 'unlock Vima'],
  ['x'.repeat(100), 'x'.repeat(80)],
])('shows the reason %j as %j', async (reason, shown) => {
  const prompt = vi.fn(async () => {});
  expect(await install(prompt).invoke(CALLS.touchIdPrompt, reason)).toEqual({ ok: true });
  expect(prompt).toHaveBeenCalledWith(shown);
});

it.each([
  ['Canceled by user.', 'canceled'],
  ['Fallback authentication mechanism selected.', 'canceled'],
  ['Biometry is not enrolled.', 'unavailable'],
  ['Biometry is locked out.', 'unavailable'],
  ['x'.repeat(300), 'failed'],
])('answers the failure %j with %s', async (message, code) => {
  const ipcMain = install(() => Promise.reject(new Error(message)));
  expect(await ipcMain.invoke(CALLS.touchIdPrompt, '')).toEqual({
    ok: false,
    code,
    message: message.slice(0, 200),
  });
});

it('shows nothing off the Mac', async () => {
  const prompt = vi.fn();
  // The fake preferences still report that a prompt is possible; the platform alone decides here.
  const ipcMain = install(prompt, 'win32');
  expect(await ipcMain.invoke(CALLS.touchIdIsAvailable)).toBe(false);
  expect(await ipcMain.invoke(CALLS.touchIdPrompt, 'x')).toEqual({
    ok: false,
    code: 'unavailable',
    message: 'Touch ID is not available on this device.',
  });
  expect(prompt).not.toHaveBeenCalled();
});
