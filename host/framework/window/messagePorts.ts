// Message channels between a page and a worker process. The two ends are only names in this process:
// one is transferred to the worker, the other to a page, whose socket then goes to the worker as a whole,
// so that their traffic never passes through here.

import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { MessageChannelMainConstructor, MessageEventMain, MessagePortMain } from '../types';

export interface PortHolder {
  adoptSocket(portId: string, request: IncomingMessage, socket: Duplex, head: Buffer): void;
}

const holders = new Map<string, PortHolder>();

class TransferablePort
  extends EventEmitter<{ message: [event: MessageEventMain]; close: [] }>
  implements MessagePortMain
{
  constructor(readonly id: string) {
    super();
  }

  start(): void {
    throw new Error('A port is used by the page or the worker that it was transferred to');
  }

  postMessage(): void {
    this.start();
  }

  close(): void {
    holders.delete(this.id);
  }
}

export const MessageChannelMain: MessageChannelMainConstructor = class {
  private readonly id = randomUUID();
  readonly port1 = new TransferablePort(this.id);
  readonly port2 = new TransferablePort(this.id);
};

export function portIds(transfer: MessagePortMain[]): string[] {
  return transfer.map((port) => (port as TransferablePort).id);
}

export function holdPorts(ids: string[], holder: PortHolder): void {
  for (const id of ids) holders.set(id, holder);
}

/** The page's end connects; each channel has one connection in its life. */
export function connectPort(id: string, request: IncomingMessage, socket: Duplex, head: Buffer): void {
  const holder = holders.get(id);
  holders.delete(id);
  if (holder) holder.adoptSocket(id, request, socket, head);
  else socket.destroy();
}
