// Runs first in every worker process: gives it `process.parentPort`, turns the sockets that arrive into
// message ports, and then loads the worker's own module. The worker ends with the host.

import { EventEmitter } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { pathToFileURL } from 'node:url';
import { type WebSocket, WebSocketServer } from 'ws';
import { MORE_FOLLOWS } from '../socketPieces';
import type { MessageEventMain, MessagePortMain, ParentPort } from '../types';
import { decodeFrame, encodeParts, packRows } from '../window/wireValues';
import type { WorkerMessage } from './utilityProcess';

const MAX_MESSAGE_BYTES = 1024 * 1024 * 1024;

/**
 * Listens on no port of its own; it only completes the handshake on sockets that the host hands
 * over.
 */
const sockets = new WebSocketServer({
  noServer: true,
  perMessageDeflate: false,
  maxPayload: MAX_MESSAGE_BYTES,
});

/**
 * A port exists before its connection does. Until connect is called, outgoing messages wait in
 * waitingOut; until start is called, incoming ones are held back by pausing the socket, so a
 * listener added before start misses nothing.
 */
class SocketPort
  extends EventEmitter<{ message: [event: MessageEventMain]; close: [] }>
  implements MessagePortMain
{
  private socket: WebSocket | null = null;
  private wire: Socket | null = null;
  private started = false;
  private waitingOut: unknown[] = [];
  private pieces: Buffer[] = [];

  connect(socket: WebSocket, wire: Socket): void {
    this.socket = socket;
    this.wire = wire;
    if (!this.started) socket.pause();
    socket.on('message', (piece: Buffer) => this.takePiece(piece));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => this.emit('close'));
    // The socket has to be set by now: otherwise postMessage would put each message back into the
    // list that this loop walks, without end.
    for (const message of this.waitingOut) this.postMessage(message);
    this.waitingOut = [];
  }

  private takePiece(piece: Buffer): void {
    // The first byte says whether more follows and isn't part of the frame. Pieces holding "ab"
    // and "cd", the first marked MORE_FOLLOWS, give the frame "abcd".
    this.pieces.push(piece.subarray(1));
    if (piece[0] === MORE_FOLLOWS) return;
    const [only] = this.pieces;
    // A frame in one piece is passed on without a copy.
    const frame = this.pieces.length === 1 && only ? only : Buffer.concat(this.pieces);
    this.pieces = [];
    this.emit('message', { data: decodeFrame(frame), ports: [] });
  }

  start(): void {
    this.started = true;
    this.socket?.resume();
  }

  postMessage(message: unknown): void {
    const { socket, wire } = this;
    if (!socket) {
      this.waitingOut.push(message);
      return;
    }
    // One message of several pieces, which leave together.
    const parts = encodeParts(message);
    // Holds back the writes of the single parts until uncork, which must follow or nothing would
    // leave.
    wire?.cork();
    for (const [index, part] of parts.entries())
      socket.send(part, { binary: true, fin: index === parts.length - 1 });
    wire?.uncork();
  }

  close(): void {
    this.socket?.close();
  }
}

class HostPort extends EventEmitter<{ message: [event: MessageEventMain] }> implements ParentPort {
  readonly packRows = packRows;

  postMessage(message: unknown): void {
    process.send?.(message);
  }
}

const parentPort = new HostPort();
const ports = new Map<string, SocketPort>();
/** Messages wait for the worker's module to listen. */
let early: MessageEventMain[] | null = [];

process.on('message', (message: WorkerMessage, socket?: Socket) => {
  if (message.type === 'message') {
    const event = {
      data: message.data,
      ports: message.ports.map((id) => {
        const port = new SocketPort();
        ports.set(id, port);
        // After this, a socket that arrives for the same id counts as unknown and is destroyed.
        port.once('close', () => ports.delete(id));
        return port;
      }),
    };
    if (early) early.push(event);
    else parentPort.emit('message', event);
    return;
  }
  const port = ports.get(message.port);
  // The message that names a port has to come before its socket. A socket without a port is
  // closed, so that its other end doesn't wait.
  if (!port || !socket) {
    socket?.destroy();
    return;
  }
  // handleUpgrade gets a plain object with the few fields it needs, since a request can't be sent
  // between processes.
  const request = { method: 'GET', headers: message.headers, url: message.url } as IncomingMessage;
  sockets.handleUpgrade(request, socket, Buffer.from(message.head), (opened) => port.connect(opened, socket));
});
// The channel also closes when the host is killed, so this needs no farewell from it. It matters
// because the signals below no longer end the worker.
process.on('disconnect', () => process.exit());
// The end of the user's session reaches every process at once, but a page may still be writing.
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => {});

const [, , modulePath = '', ...args] = process.argv;
// Removes this script from the arguments: the module sees its own path at index 1, as if it had
// been started directly.
process.argv = [process.argv[0] ?? '', modulePath, ...args];
process.parentPort = parentPort;
void import(pathToFileURL(modulePath).href).then(() => {
  const waiting = early ?? [];
  // Cleared before the loop, which runs without a pause, so later messages go straight to the
  // listeners and can't overtake the waiting ones.
  early = null;
  for (const event of waiting) parentPort.emit('message', event);
});
