// The page's end of a message channel whose other end is in a worker process: a port like any other, but
// what is posted on it goes straight to the worker, packed once and copied by nobody on the way.

import { LAST_PIECE, MORE_FOLLOWS, PIECE_BYTES } from '../socketPieces';
import { decodeFrame, encodeFrame } from '../window/wireValues';

interface MovableBuffer extends ArrayBuffer {
  transfer?(byteLength: number): ArrayBuffer;
}

export function createHostPort(socketUrl: string): MessagePort {
  const { port1: port } = new MessageChannel();
  const socket = new WebSocket(socketUrl);
  socket.binaryType = 'arraybuffer';
  const early: unknown[] = [];

  port.postMessage = (message: unknown) => {
    if (socket.readyState === WebSocket.CONNECTING) early.push(structuredClone(message));
    else sendInPieces(socket, encodeFrame(message, encodeInPlace));
  };
  port.close = () => socket.close();
  socket.onopen = () => {
    for (const message of early.splice(0)) port.postMessage(message);
  };
  socket.onmessage = ({ data }: MessageEvent<MovableBuffer>) => {
    const message = decodeFrame(new Uint8Array(data));
    // Given back at once, the same memory serves for the next message; fresh memory costs more than the decoding.
    data.transfer?.(0);
    deliver(port, message);
  };
  socket.onclose = () => port.dispatchEvent(new Event('close'));
  return port;
}

/**
 * The engine keeps every event until it next looks through its whole memory, and until then copies about what hangs on
 * it: thousands of rows. So the message is there while the listeners are called, and no longer.
 */
function deliver(port: MessagePort, message: unknown): void {
  const event = new MessageEvent('message');
  Object.defineProperty(event, 'data', { value: message, configurable: true });
  port.dispatchEvent(event);
  Reflect.deleteProperty(event, 'data');
}

/** The engine takes twice as long for a large message as for the same bytes in pieces. */
function sendInPieces(socket: WebSocket, frame: Uint8Array<ArrayBuffer>): void {
  const piece = new Uint8Array(Math.min(frame.length, PIECE_BYTES) + 1);
  for (let start = 0; start < frame.length; start += PIECE_BYTES) {
    const part = frame.subarray(start, start + PIECE_BYTES);
    piece[0] = start + PIECE_BYTES < frame.length ? MORE_FOLLOWS : LAST_PIECE;
    piece.set(part, 1);
    // The socket takes its copy at once, so the same memory serves for the next piece.
    socket.send(piece.subarray(0, part.length + 1));
  }
}

let scratch = new Uint8Array(64 * 1024);

/** Encodes into the same memory every time, in a third of the time that fresh memory takes. */
function encodeInPlace(text: string): Uint8Array<ArrayBuffer> {
  const maxBytes = 3 * text.length;
  if (scratch.length < maxBytes) scratch = new Uint8Array(maxBytes);
  return scratch.subarray(0, new TextEncoder().encodeInto(text, scratch).written);
}
