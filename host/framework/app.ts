// The application's life: one process per user-data directory, ready, windows, and an end that asks the
// listeners first, lets every window close in order, and leaves the browser engine time to write.

import { EventEmitter } from 'node:events';
import { CancelableEvent } from './CancelableEvent';
import { engine } from './desktop';
import { InstanceLock } from './machine/InstanceLock';
import { isPackaged } from './machine/isPackaged';
import { userDataDir } from './machine/userDataDir';
import { utilityProcess } from './machine/utilityProcess';
import type { App, AppEvents, ChildProcessGoneDetails } from './types';
import { BrowserWindow, windowEvents } from './window/BrowserWindow';

const ENGINE_NAME = { serviceName: 'browser-engine', name: 'browser-engine' };

class Application extends EventEmitter<AppEvents> implements App {
  readonly isPackaged = isPackaged;
  private readonly dataDir = userDataDir();
  private readonly lock = new InstanceLock(this.dataDir, ({ argv, workingDirectory }) =>
    this.emit('second-instance', new CancelableEvent(), argv, workingDirectory),
  );
  private readonly ready = new Promise<void>((resolve) => {
    setImmediate(() => {
      this.emit('ready');
      resolve();
    });
  });
  private quitting = false;

  whenReady(): Promise<void> {
    return this.ready;
  }

  requestSingleInstanceLock(): boolean {
    return this.lock.request();
  }

  getPath(_name: 'userData'): string {
    return this.dataDir;
  }

  quit(): void {
    if (this.quitting) return;
    const beforeQuit = new CancelableEvent();
    this.emit('before-quit', beforeQuit);
    if (beforeQuit.defaultPrevented) return;
    this.quitting = true;
    for (const window of BrowserWindow.getAllWindows()) window.close();
    const willQuit = new CancelableEvent();
    const allClosed = BrowserWindow.getAllWindows().length === 0;
    if (allClosed) this.emit('will-quit', willQuit);
    if (!allClosed || willQuit.defaultPrevented) {
      this.quitting = false;
      return;
    }
    this.emit('quit', new CancelableEvent(), 0);
    void engine.close().finally(() => process.exit(0));
  }

  /** The last window has closed; during a quit that is no news. */
  onAllWindowsClosed(): void {
    if (this.quitting) return;
    // Without a listener the application ends with its last window.
    if (!this.emit('window-all-closed')) this.quit();
  }

  exit(exitCode = 0): void {
    process.exit(exitCode);
  }
}

const application = new Application();
export const app: App = application;

windowEvents.on('created', (window) =>
  application.emit('browser-window-created', new CancelableEvent(), window),
);
windowEvents.on('crashed', (contents, reason, exitCode) => {
  const details = { reason, ...(exitCode !== undefined && { exitCode }) };
  application.emit('render-process-gone', new CancelableEvent(), contents, details);
});
windowEvents.on('engine-gone', (fault) => onProcessGone({ type: 'Browser', ...ENGINE_NAME, ...fault }));
windowEvents.on('all-closed', () => application.onAllWindowsClosed());
utilityProcess.onGone = onProcessGone;

function onProcessGone(details: ChildProcessGoneDetails): void {
  application.emit('child-process-gone', new CancelableEvent(), details);
}

// Lines for a terminal that has gone are lost, and nothing else: an unheard error would end the application.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// Ending the session or the terminal quits in order, as closing the window does.
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => app.quit());
