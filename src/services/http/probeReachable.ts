// One question to the server: does it answer at all? Never rejects.

import { CONNECTIVITY_PROBE_TIMEOUT_MS } from '../../config/constants';
import { isE2eSyncDisabled } from '../../config/e2eMode';
import { logger } from '../../ground/logger/logger';
import { connectivityMonitor, isAnswered } from './connectivityMonitor';
import { healthUrl } from './healthUrl';

export interface ProbeOptions {
  /** Asks the server even while the window says that there is no network. */
  ignoreLinkDown?: boolean;
}

const log = logger.child('ConnectivityProbe');

/**
 * The first of three to settle decides: the server's answer, the timer or the window's link flag.
 * End-to-end runs without sync get true before any request is made.
 */
export async function probeReachable(
  timeoutMs: number = CONNECTIVITY_PROBE_TIMEOUT_MS,
  { ignoreLinkDown = false }: ProbeOptions = {},
): Promise<boolean> {
  if (isE2eSyncDisabled()) return true;
  const url = healthUrl();
  const giveUp = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timedOut = new Promise<boolean>((resolve) => {
    timer = setTimeout(() => {
      log.debug(`probeReachable: timed out after ${timeoutMs}ms — treating as unreachable`);
      resolve(false);
    }, timeoutMs);
  });
  // Stays pending unless the link is known to be down, and a pending promise can't win the race.
  // An unknown state (null) therefore leaves the decision to the server.
  const linkDown = new Promise<boolean>((resolve) => {
    if (ignoreLinkDown) return;
    connectivityMonitor.read().then(
      ({ isConnected }) => {
        if (isConnected === false) resolve(false);
      },
      () => undefined,
    );
  });
  try {
    return await Promise.race([timedOut, linkDown, isAnswered(url, timeoutMs, giveUp.signal)]);
  } finally {
    clearTimeout(timer);
    // Ends a request that lost the race. isAnswered turns the abort into false, so no rejection is
    // left unhandled.
    giveUp.abort();
  }
}
