// Stand-ins for the desktop framework's objects that host modules receive: enough to raise their events
// and to see what reached a page.

import { EventEmitter } from 'node:events';
import type { BrowserWindow, CancelableEvent, IpcMain, WebContents } from '../../host/framework/types';

export interface FakeIpcMain extends IpcMain {
  /** Calls a handler as the page would. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Raises a one-way message; the sender may be missing. */
  receive(channel: string, sender?: WebContents, ...args: unknown[]): void;
  listenerCount(channel: string): number;
}

export function fakeIpcMain(): FakeIpcMain {
  const events = new EventEmitter();
  const handlers = new Map<string, Parameters<IpcMain['handle']>[1]>();
  return Object.assign(events, {
    handle: (channel: string, handler: Parameters<IpcMain['handle']>[1]) =>
      void handlers.set(channel, handler),
    async invoke(channel: string, ...args: unknown[]) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`no handler for ${channel}`);
      return handler({ sender: {} as WebContents }, ...(args as never[]));
    },
    receive: (channel: string, sender?: WebContents, ...args: unknown[]) =>
      void events.emit(channel, { sender }, ...args),
  }) as unknown as FakeIpcMain;
}

export interface FakeWindow extends BrowserWindow {
  /** What was sent to the page: channel and arguments. */
  sent: unknown[][];
  crashed: boolean;
  /** Raises an event of the window; tells whether a listener prevented its default. */
  raise(event: string): boolean;
}

export function fakeWindow(): FakeWindow {
  let destroyed = false;
  const sent: unknown[][] = [];
  const window = Object.assign(new EventEmitter(), {
    sent,
    crashed: false,
    isDestroyed: () => destroyed,
    destroy() {
      destroyed = true;
    },
    raise(name: string) {
      const event = cancelableEvent();
      window.emit(name, event);
      return event.defaultPrevented;
    },
    webContents: {
      isDestroyed: () => destroyed,
      isCrashed: () => window.crashed,
      send(...message: unknown[]) {
        if (destroyed) throw new Error('the page is gone');
        sent.push(message);
      },
    },
  });
  return window as unknown as FakeWindow;
}

export function cancelableEvent(): CancelableEvent {
  let defaultPrevented = false;
  return {
    get defaultPrevented() {
      return defaultPrevented;
    },
    preventDefault() {
      defaultPrevented = true;
    },
  };
}
