// The host's table of handlers for calls and messages from pages. A call to a channel without a handler
// fails, as does a call whose handler fails; the page's promise then rejects.

import { EventEmitter } from 'node:events';
import type { IpcMain, IpcMainEvent } from './types';

type CallHandler = (event: IpcMainEvent, ...args: never[]) => unknown;

class HandlerTable extends EventEmitter<Record<string, never[]>> implements IpcMain {
  private readonly calls = new Map<string, CallHandler>();

  handle(channel: string, listener: CallHandler): void {
    if (this.calls.has(channel)) throw new Error(`The channel "${channel}" already has a handler`);
    this.calls.set(channel, listener);
  }

  deliver(event: IpcMainEvent, channel: string, args: unknown[]): void {
    this.emit(channel, ...([event, ...args] as never[]));
  }

  async call(event: IpcMainEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.calls.get(channel);
    if (!handler) throw new Error(`No handler is installed for "${channel}"`);
    return handler(event, ...(args as never[]));
  }
}

export const ipcMain = new HandlerTable();
