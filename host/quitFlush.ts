// Holds every close of the application window and every quit until the page has saved its database, or
// the wait has run out, or the page is found to be gone. Every path ends with the window closed or the
// held quit issued again: an application that cannot be closed is worse than a lost last write.

import { EVENTS, MESSAGES } from './channels';
import type { App, BrowserWindow, IpcMain, IpcMainEvent } from './framework/types';

/** Covers the page's export, sealing and storage commit of the whole database image. */
export const FLUSH_TIMEOUT_MS = 2000;

type FlushOutcome = 'no-renderer' | 'flushed' | 'timeout' | 'send-failed';
export type QuitFlushPhase = 'idle' | 'flushing' | 'flushed';

export interface QuitFlushOptions {
  ipcMain: Pick<IpcMain, 'on' | 'removeListener'>;
  timeoutMs?: number;
  timers?: Pick<typeof globalThis, 'setTimeout' | 'clearTimeout'>;
  log?(line: string): void;
}

export interface QuitFlushCoordinator {
  /** To be called for each application window before its page loads. */
  guardWindow(window: BrowserWindow): void;
  /** `getWindow` is asked at every quit for the window whose page holds the database. */
  attachApp(app: Pick<App, 'on' | 'quit'>, getWindow: () => BrowserWindow | null | undefined): void;
  getPhase(): QuitFlushPhase;
}

export function createQuitFlushCoordinator(options: QuitFlushOptions): QuitFlushCoordinator {
  const { ipcMain, timeoutMs = FLUSH_TIMEOUT_MS, timers = globalThis, log = () => {} } = options;
  let phase: QuitFlushPhase = 'idle';
  let quitApp: Pick<App, 'quit'> | null = null;
  let quitRequested = false;

  function requestFlush(window: BrowserWindow): Promise<FlushOutcome> {
    const page = window.isDestroyed() ? null : window.webContents;
    if (!page || page.isDestroyed() || page.isCrashed()) return Promise.resolve('no-renderer');
    return new Promise((resolve) => {
      const finish = (outcome: FlushOutcome) => {
        timers.clearTimeout(timer);
        ipcMain.removeListener(MESSAGES.flushDone, onReply);
        resolve(outcome);
      };
      const onReply = (event: Partial<IpcMainEvent>) => {
        // Another page's reply would cut this page's save short.
        if (!event.sender || event.sender === page) finish('flushed');
      };
      ipcMain.on(MESSAGES.flushDone, onReply);
      const timer = timers.setTimeout(() => finish('timeout'), timeoutMs);
      try {
        page.send(EVENTS.flushRequest);
      } catch {
        finish('send-failed');
      }
    });
  }

  async function flushThen(window: BrowserWindow, proceed: () => void): Promise<void> {
    phase = 'flushing';
    const outcome = await requestFlush(window);
    phase = 'flushed';
    log(outcome);
    try {
      proceed();
    } catch (error) {
      log(`teardown-error ${(error as Error | null)?.message || String(error)}`);
    }
    if (!quitRequested) return;
    quitRequested = false;
    quitApp?.quit();
  }

  return {
    guardWindow(window) {
      // A flush of an earlier page says nothing about this page's unsaved work.
      phase = 'idle';
      window.on('close', (event) => {
        if (phase === 'flushed') return;
        event.preventDefault();
        if (phase === 'flushing') return;
        // Destroying raises no further close request, so the teardown cannot come back here.
        void flushThen(window, () => {
          if (!window.isDestroyed()) window.destroy();
        });
      });
    },

    attachApp(app, getWindow) {
      quitApp = app;
      app.on('before-quit', (event) => {
        if (phase === 'flushed') return;
        const window = getWindow();
        if (!window || window.isDestroyed()) return;
        event.preventDefault();
        // Whichever flush lands next issues the quit again, also one that a close has started.
        quitRequested = true;
        if (phase === 'idle') void flushThen(window, () => {});
      });
    },

    getPhase: () => phase,
  };
}
