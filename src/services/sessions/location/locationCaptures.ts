// Looking for the place of a visit takes up to 45 seconds, and what is found may move the visit's times. The session can be
// submitted meanwhile: the submit waits, since afterwards the server takes no changes.
import { acquireBusyHold } from '../../../database/base/busyHolds';

const running = new Map<string, Set<Promise<unknown>>>();

export async function runLocationCapture<T>(sessionId: string, capture: () => Promise<T>): Promise<T> {
  const release = acquireBusyHold();
  const run = capture();
  const ofSession = running.get(sessionId) ?? new Set();
  running.set(sessionId, ofSession.add(run));
  try {
    return await run;
  } finally {
    release();
    ofSession.delete(run);
    if (ofSession.size === 0) running.delete(sessionId);
  }
}

export const isCapturingLocation = (sessionId: string): boolean => running.has(sessionId);

/** Also when captures fail. */
export async function awaitLocationCaptures(sessionId: string): Promise<void> {
  await Promise.allSettled(running.get(sessionId) ?? []);
}
