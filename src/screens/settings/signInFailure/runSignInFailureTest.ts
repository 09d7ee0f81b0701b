// Breaks this device's sign-in in one way, runs a sync and tells how that ended. Local data stays untouched. Never rejects.

import { logger } from '../../../ground/logger/logger';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import { type SyncStatus, syncService } from '../../../services/sync/syncService';
import type { SignInFailureMode } from './signInFailureModes';

export interface SignInTestOutcome {
  readonly tone: 'done' | 'failed';
  readonly text: string;
}

const ENDED_WITH_ERROR = 'Sync failed: the sync ended with an error';

/**
 * Maps the status after a sync to an outcome. A status without an entry here falls back to
 * `ENDED_WITH_ERROR`. `failed` can be called this early because function declarations are hoisted.
 */
const OUTCOMES: Readonly<Partial<Record<SyncStatus, SignInTestOutcome>>> = {
  completed: { tone: 'done', text: 'Sync completed' },
  pendingRetry: failed('Sync incomplete: changes are still waiting for the server to answer'),
  offline: failed('Sync failed: this device is offline'),
};

const log = logger.child('SignInFailureTest');

export async function runSignInFailureTest(mode: SignInFailureMode): Promise<SignInTestOutcome> {
  // A non-null answer is the text for the user, and the test stops there without a sync.
  const obstacle = await breakSignIn(mode);
  if (obstacle) return failed(obstacle);
  log.note(`broke this device's sign-in on purpose: ${mode.title}`);

  let hasRun = false;
  // Must listen before `sync` is called, or the change to 'syncing' could be missed. Without
  // `hasRun`, a 'completed' left over from an earlier sync would pass for the result of this one.
  const unsubscribe = syncService.onStatusChange((status) => {
    if (status === 'syncing') hasRun = true;
  });
  try {
    await syncService.sync('staff-sign-in-test');
  } catch (error) {
    log.warn('the sign-in test sync threw', error);
    return failed(ENDED_WITH_ERROR);
  } finally {
    // Runs on the early return from the catch as well, so no listener outlives its test.
    unsubscribe();
  }
  const status = syncService.getStatus();
  if (hasRun) return OUTCOMES[status] ?? failed(ENDED_WITH_ERROR);
  const reason = status === 'offline' ? 'this device is offline' : 'another sync may be running';
  return failed(`The sign-in is broken, but no sync ran: ${reason}.`);
}

/** Gives what kept it from being broken. */
async function breakSignIn({ plant }: SignInFailureMode): Promise<string | null> {
  const notChanged = "Couldn't change this device's sign-in, so no sync ran.";
  try {
    if (!plant) {
      await auth0Service.clearCredentials();
      return null;
    }
    const credentials = await auth0Service.getSessionCredentials();
    if (!credentials) return "Couldn't read this device's sign-in, so nothing was changed.";
    // `plant` wants whole seconds, while `Date.now()` gives milliseconds: 1700000000900 becomes
    // 1700000000, and the mode 'expire-access-token' then sets `expiresAt` to 1699999880.
    const planted = plant(credentials, Math.floor(Date.now() / 1000));
    return (await auth0Service.injectCredentials(planted)) ? null : notChanged;
  } catch (error) {
    log.warn('could not change the sign-in', error);
    return notChanged;
  }
}

function failed(text: string): SignInTestOutcome {
  return { tone: 'failed', text };
}
