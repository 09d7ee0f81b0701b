/*
 * Runs the flush coordinator against a fake page, a fake message channel and a stub application,
 * all on fake timers. Each test raises closes and quits, lets the page answer or stay silent, and
 * then reads three traces: what the window was sent, what was logged, and how each quit ended. The
 * fixture is rebuilt before every test, because the coordinator carries its phase and a pending
 * quit from one event to the next.
 */
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  cancelableEvent,
  type FakeIpcMain,
  type FakeWindow,
  fakeIpcMain,
  fakeWindow,
} from '../tests/support/hostFakes';
import { EVENTS, MESSAGES } from './channels';
import type { App, WebContents } from './framework/types';
import { createQuitFlushCoordinator, type QuitFlushCoordinator } from './quitFlush';

let ipcMain: FakeIpcMain;
let window: FakeWindow;
let log: string[];
let coordinator: QuitFlushCoordinator;
let app: EventEmitter & { quit(): void };
/** How each quit of the application ended: held, or let through. */
let quits: string[];

beforeEach(() => {
  vi.useFakeTimers();
  ipcMain = fakeIpcMain();
  log = [];
  quits = [];
  // Emitting is synchronous, so the verdict is read after the coordinator's listener has run. A
  // quit that the coordinator issues itself passes through here too and adds its own entry.
  app = Object.assign(new EventEmitter(), {
    quit() {
      const event = cancelableEvent();
      app.emit('before-quit', event);
      quits.push(event.defaultPrevented ? 'held' : 'passed');
    },
  });
  coordinator = createQuitFlushCoordinator({ ipcMain, log: (line) => log.push(line) });
  // The callback reads the variable at each quit, so the window may be created afterwards, and a
  // test may put another in its place.
  coordinator.attachApp(app as unknown as App, () => window);
  window = fakeWindow();
  coordinator.guardWindow(window);
});
afterEach(() => vi.useRealTimers());

/**
 * Advancing by zero lets the promise steps behind the reply run, so the teardown and any repeated
 * quit are done when this returns. Without a sender, the reply is accepted for whichever page is
 * waiting.
 */
const reply = async (sender?: WebContents) => {
  ipcMain.receive(MESSAGES.flushDone, sender);
  await vi.advanceTimersByTimeAsync(0);
};

it('holds a close until this very page has answered, asks once, and then destroys the window', async () => {
  expect(window.raise('close')).toBe(true);
  expect(window.raise('close')).toBe(true);
  expect(window.sent).toEqual([[EVENTS.flushRequest]]);
  // A reply whose sender is another page is ignored, and the wait goes on.
  await reply(fakeWindow().webContents);
  expect(window.isDestroyed()).toBe(false);
  await reply(window.webContents);
  expect(window.isDestroyed()).toBe(true);
  expect(log).toEqual(['flushed']);
  expect(ipcMain.listenerCount(MESSAGES.flushDone)).toBe(0);
  app.quit();
  expect(quits).toEqual(['passed']);
});

it('issues a held quit again exactly once, whether it came before or after a close', async () => {
  app.quit();
  // The quit has already started the flush, so this close is only held and sends no second
  // request.
  window.raise('close');
  app.quit();
  expect(quits).toEqual(['held', 'held']);
  await reply(window.webContents);
  expect(quits).toEqual(['held', 'held', 'passed']);
  expect(window.raise('close')).toBe(false);
  expect(window.sent).toHaveLength(1);
});

it('lets go after two seconds, and at once when the page is gone', async () => {
  app.quit();
  // One millisecond short of the 2000 ms limit the quit is still held.
  await vi.advanceTimersByTimeAsync(1999);
  expect(quits).toEqual(['held']);
  await vi.advanceTimersByTimeAsync(1);
  expect(quits).toEqual(['held', 'passed']);

  const crashed = fakeWindow();
  crashed.crashed = true;
  // Guarding a new window sets the phase back to idle; the finished flush above would otherwise
  // let this close straight through.
  coordinator.guardWindow(crashed);
  expect(crashed.raise('close')).toBe(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(crashed.isDestroyed()).toBe(true);
  expect(crashed.sent).toEqual([]);
  expect(log).toEqual(['timeout', 'no-renderer']);
});

it('does not delay a quit without a window, and guards a window that is created later', async () => {
  window.destroy();
  app.quit();
  expect(quits).toEqual(['passed']);
  window = fakeWindow();
  coordinator.guardWindow(window);
  expect(coordinator.getPhase()).toBe('idle');
  app.quit();
  expect(quits).toEqual(['passed', 'held']);
});

it('still quits when the teardown or the request fails', async () => {
  vi.spyOn(window, 'destroy').mockImplementation(() => {
    throw new Error('stuck');
  });
  // The close starts the flush and the quit joins it, so the failing destroy belongs to the close
  // while the quit must still be issued.
  window.raise('close');
  app.quit();
  await reply();
  expect(log).toEqual(['flushed', 'teardown-error stuck']);
  expect(quits).toEqual(['held', 'passed']);

  const leaving = fakeWindow();
  coordinator.guardWindow(leaving);
  vi.spyOn(leaving.webContents, 'send').mockImplementation(() => {
    throw new Error('gone');
  });
  leaving.raise('close');
  await vi.advanceTimersByTimeAsync(0);
  expect(log.at(-1)).toBe('send-failed');
  expect(leaving.isDestroyed()).toBe(true);
});
