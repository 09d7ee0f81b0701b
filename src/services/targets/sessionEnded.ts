// Tells services that build on sessions when the end of one was tried, whether it succeeded or not.
import { logger } from '../../ground/logger/logger';

/** Takes the session and the connection generation under which its end began. */
export type SessionEndedListener = (sessionId: string, connectionGeneration: number) => void;

const log = logger.child('sessionEnded');
const listeners = new Set<SessionEndedListener>();

/** Gives the function that ends the subscription. */
export function onSessionEnded(listener: SessionEndedListener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function notifySessionEnded(sessionId: string, connectionGeneration: number): void {
  for (const listener of listeners) {
    try {
      listener(sessionId, connectionGeneration);
    } catch (error) {
      log.warn('a listener of the session end failed', error);
    }
  }
}
