// The browser engine's debugging protocol over the two pipes that it was started with: commands with
// their answers, and events by session. When the pipe ends, every open command fails.

import type { Readable, Writable } from 'node:stream';

// biome-ignore lint/suspicious/noExplicitAny: the protocol has hundreds of shapes, each used in one place
export type ProtocolObject = any;
export type ProtocolListener = (
  method: string,
  params: ProtocolObject,
  sessionId: string | undefined,
) => void;

class ProtocolError extends Error {
  override readonly name = 'ProtocolError';
  constructor(
    readonly method: string,
    message: string,
  ) {
    super(`${method}: ${message}`);
  }
}

interface PendingCommand {
  method: string;
  resolve(result: ProtocolObject): void;
  reject(error: Error): void;
}

const MESSAGE_END = 0;

export class ProtocolConnection {
  private nextId = 1;
  /**
   * Commands that wait for an answer, by id. An entry leaves on its answer in dispatch() or when
   * end() clears the map, so its promise settles once.
   */
  private readonly pending = new Map<number, PendingCommand>();
  private readonly listeners = new Set<ProtocolListener>();
  /**
   * Pieces of a message whose end byte has not come yet. They are joined as bytes before decoding,
   * since a chunk may stop in the middle of a multi-byte character.
   */
  private chunks: Buffer[] = [];
  private closed = false;

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    output.on('data', (chunk: Buffer) => this.receive(chunk));
    // Several of these can report the same loss; end() acts on the first and ignores the rest.
    output.on('close', () => this.end());
    output.on('error', () => this.end());
    input.on('error', () => this.end());
  }

  /** Rejects with a `ProtocolError` when the engine refuses the command or is gone. */
  send(method: string, params: object = {}, sessionId?: string): Promise<ProtocolObject> {
    if (this.closed) return Promise.reject(new ProtocolError(method, 'the browser engine is gone'));
    const id = this.nextId++;
    return new Promise((resolve, reject) => {
      // Entered before the write, so that whatever ends the command finds it in the map.
      this.pending.set(id, { method, resolve, reject });
      // JSON escapes a zero character within strings, so the one behind the text can't be
      // mistaken. An undefined sessionId is left out.
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  onEvent(listener: ProtocolListener): void {
    this.listeners.add(listener);
  }

  private receive(chunk: Buffer): void {
    let start = 0;
    // One chunk can hold several messages or part of one. With {"id":1}, a zero byte and {"id" in
    // it, end is 8, the first eight bytes are dispatched, start becomes 9 and the last five bytes
    // wait in chunks.
    for (let end = chunk.indexOf(MESSAGE_END); end >= 0; end = chunk.indexOf(MESSAGE_END, start)) {
      this.chunks.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.chunks).toString('utf8');
      this.chunks = [];
      start = end + 1;
      this.dispatch(JSON.parse(text));
    }
    if (start < chunk.length) this.chunks.push(chunk.subarray(start));
  }

  private dispatch(message: ProtocolObject): void {
    // Answers carry the id of their command; a message without one is an event.
    if (message.id === undefined) {
      for (const listener of this.listeners) listener(message.method, message.params, message.sessionId);
      return;
    }
    const command = this.pending.get(message.id);
    if (!command) return;
    this.pending.delete(message.id);
    if (message.error) command.reject(new ProtocolError(command.method, message.error.message));
    else command.resolve(message.result);
  }

  private end(): void {
    if (this.closed) return;
    this.closed = true;
    for (const command of this.pending.values()) {
      command.reject(new ProtocolError(command.method, 'the browser engine is gone'));
    }
    this.pending.clear();
  }
}
