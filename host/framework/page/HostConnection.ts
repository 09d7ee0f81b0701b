// The isolated script's way to the host process: calls with answers, one-way messages, events, and ports
// to a worker process. Byte blocks travel beside the message, over the private origin.

import { BYTES, PORT } from '../machine/hostPaths';
import type { IpcRenderer } from '../types';
import type { HostMessage, PackedValue, PageMessage } from '../window/pageMessages';
import { packValue, unpackValue } from '../window/wireValues';

type EventListener = (event: { ports: MessagePort[] }, ...args: never[]) => void;

export class HostConnection implements IpcRenderer {
  private lastCall = 0;
  private readonly calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private readonly socketUrls = new WeakMap<MessagePort, string>();
  private readonly listeners = new Map<string, EventListener[]>();

  constructor(
    private readonly hostBase: string,
    private readonly post: (message: PageMessage) => void,
  ) {}

  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    const id = ++this.lastCall;
    const answer = new Promise((resolve, reject) => this.calls.set(id, { resolve, reject }));
    await this.postPacked(args, (packed) => ({ type: 'invoke', id, channel, ...packed }));
    return answer;
  }

  send(channel: string, ...args: unknown[]): void {
    this.postPacked(args, (packed) => ({ type: 'send', channel, ...packed })).catch(console.error);
  }

  on(channel: string, listener: EventListener): this {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), listener]);
    return this;
  }

  async receive(message: Extract<HostMessage, { type: 'answer' | 'event' }>): Promise<void> {
    // Without blocks the value is there at once, and events keep their order.
    const value = message.blocks.length > 0 ? await this.unpackBlocks(message) : unpack(message, []);
    if (message.type === 'event') {
      const ports = message.ports.map((id) => this.openPort(id));
      for (const listener of this.listeners.get(message.channel) ?? []) {
        listener({ ports }, ...(value as never[]));
      }
      return;
    }
    const call = this.calls.get(message.id);
    this.calls.delete(message.id);
    if (message.ok) call?.resolve(value);
    else call?.reject(new Error(String(value)));
  }

  private async postPacked(args: unknown[], toMessage: (packed: PackedValue) => PageMessage): Promise<void> {
    const { text, blocks } = packValue(args);
    const ids = blocks.map(() => crypto.randomUUID());
    if (blocks.length > 0) {
      await Promise.all(
        blocks.map(async (block, index) => {
          const url = this.hostBase + BYTES + ids[index];
          const response = await fetch(url, { method: 'POST', body: block as Uint8Array<ArrayBuffer> });
          if (!response.ok) throw new Error(`The bytes could not be passed on (${response.status})`);
        }),
      );
    }
    this.post(toMessage({ value: text, blocks: ids }));
  }

  private async unpackBlocks(packed: PackedValue): Promise<unknown> {
    const blocks = await Promise.all(
      packed.blocks.map(
        async (id) => new Uint8Array(await (await fetch(this.hostBase + BYTES + id)).arrayBuffer()),
      ),
    );
    return unpack(packed, blocks);
  }

  /** Stands for the port until it is posted to the page, which then gets the real one. */
  private openPort(id: string): MessagePort {
    const { port1: placeholder } = new MessageChannel();
    this.socketUrls.set(placeholder, `${this.hostBase.replace(/^http/, 'ws')}${PORT}${id}`);
    return placeholder;
  }

  /** Address of the worker's end; undefined for a port that is not the host's. */
  socketUrlOf(port: unknown): string | undefined {
    return this.socketUrls.get(port as MessagePort);
  }
}

function unpack({ value }: PackedValue, blocks: Uint8Array[]): unknown {
  return unpackValue({ text: value, blocks });
}
