// Ends the running support session. However many controls ask for it, one exit runs and all of them follow it.
import { useSyncExternalStore } from 'react';
import { supportSessionParties } from '../../../services/accounts/records/supportSession';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { type TeardownOptions, tearDownSupportSession } from './tearDownSupportSession';

/**
 * Shared by the whole module, so each control that uses the hook sees the same exit.
 */
let supportExitInFlight: Promise<void> | null = null;
const listeners = new Set<() => void>();

export interface SupportSessionExit {
  readonly exit: () => Promise<void>;
  /** An exit runs, whoever asked for it. */
  readonly exiting: boolean;
}

/**
 * The functions handed to useSyncExternalStore are module constants, so a render doesn't subscribe
 * anew.
 */
export function useSupportSessionExit(): SupportSessionExit {
  return { exit: endByHand, exiting: useSyncExternalStore(subscribe, isExiting, isExiting) };
}

/**
 * Options count for the call that starts the exit; a later caller gets the running promise and its
 * own options are ignored. Without a session it resolves at once.
 */
export function endSupportSession(options: TeardownOptions = {}): Promise<void> {
  if (supportExitInFlight) return supportExitInFlight;
  const session = useSupportSessionStore.getState();
  if (!session.sessionId) return Promise.resolve();
  const engineerEmail = supportSessionParties()?.engineerEmail ?? null;
  // Clears the slot on success and on failure, so a failed exit can be tried again.
  const running = tearDownSupportSession(session, engineerEmail, options).finally(() => setInFlight(null));
  setInFlight(running);
  return running;
}

/**
 * Takes no arguments, so a press event can't end up as options.
 */
const endByHand = () => endSupportSession();

function setInFlight(running: Promise<void> | null): void {
  supportExitInFlight = running;
  // Loops over a copy, because a listener may unsubscribe while it is being told.
  for (const listener of [...listeners]) listener();
}

const isExiting = () => supportExitInFlight !== null;

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
