// Gives a connection to another process, as it is.

import type { ChildProcess, Serializable } from 'node:child_process';
import type { Socket } from 'node:net';

/**
 * Node goes on reading a socket until the other process has confirmed it, and throws away what comes: the first request
 * of a page to its database got lost that way, and the application waited for the answer without end.
 */
export function sendSocket(
  child: ChildProcess,
  message: Serializable,
  socket: Socket,
  onSent: (error: Error | null) => void,
): void {
  const { _handle: handle } = socket as unknown as { _handle: { readStop(): void } | null };
  handle?.readStop();
  child.send(message, socket, {}, onSent);
}
