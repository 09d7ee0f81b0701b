// Opens one stored account. Equal selections share one run; a different one waits for the running one, but not for ever.
import { accountKeyFor, type DiscoveredEnv, environmentKeyFor } from '../../../config/environmentKeys';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import {
  type ArmedTimer,
  MAX_SUSPENSION_EXTENSIONS,
  wasSuspendedDuring,
} from '../../../ground/platform/appSuspensionTracker';
import { settleWithin } from '../../../shared/time/waiting';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import type { StoredEnv } from '../records/accountLists';
import { currentWipeGeneration } from '../records/accountMarks';
import { openSelectedAccount } from './openSelectedAccount';
import { ownerEmailFor } from './ownerEmailFor';

/**
 * Decides whether a selection starts, joins the running one or waits for it, then runs it inside
 * the account lifecycle. The module-wide running record holds the current run; equal requests get
 * its promise, while others wait for what is left of its limit of 600,000 ms, ten minutes, and
 * then ask again. Once its turn comes, a run first checks whether a sign-in has opened an account
 * meanwhile, and only then hands over to openSelectedAccount.
 */
const SELECTION_LIMIT_MS = 600_000;

export interface SelectEnvOptions {
  /** The caller already runs a step of the account lifecycle. */
  lifecycleHeld?: boolean;
  /** The wipe generation when the selection was asked for. */
  askedAt?: number;
  /** Nobody was signed in when it was asked for. */
  askedSignedOut?: boolean;
}

interface RunningSelection {
  key: string;
  startedAt: number;
  /** How often its limit started again because the app was suspended. */
  extensions: number;
  done: Promise<void>;
}

const log = logger.child('AuthStore');

let running: RunningSelection | null = null;

/** Rejects with the failure after the store shows it. The last argument belongs to the function's own repeats. */
export async function selectDiscoveredEnv(
  env: DiscoveredEnv,
  authEmail?: string,
  options: SelectEnvOptions = {},
  waitTimer?: ArmedTimer,
): Promise<void> {
  // Fixed at the first call and handed on with each repeat, so a long wait doesn't make an old
  // request look new.
  const asked = {
    ...options,
    askedAt: options.askedAt ?? currentWipeGeneration(),
    askedSignedOut: options.askedSignedOut ?? !accountParts.auth.getState().isAuthenticated,
  };
  // Skips the running record: waiting here could lock up, with the caller holding the lifecycle
  // that the running selection is queued for.
  if (options.lifecycleHeld) return runSelection(env, authEmail, asked);

  // The address is part of the key, so the same environment asked for with and without a named
  // owner counts as two selections.
  const key = `${environmentKeyFor(env)}\n${authEmail ?? ''}`;
  if (running) {
    const remaining = remainingMs(running, waitTimer);
    if (remaining > 0) {
      if (running.key === key) return running.done;
      const timer = { armedAt: Date.now(), delayMs: remaining };
      // After the wait the whole function runs again, because another waiter may have started its
      // selection first. For a run that began 200,000 ms ago the wait is at most 400,000 ms.
      await settleWithin(running.done, remaining);
      return selectDiscoveredEnv(env, authEmail, asked, timer);
    }
    log.warn(
      `selectDiscoveredEnv: a selection has run past ${SELECTION_LIMIT_MS}ms; running this one in its place`,
    );
  }
  const done = runSelection(env, authEmail, asked);
  const own: RunningSelection = { key, startedAt: Date.now(), extensions: 0, done };
  // Nothing is awaited between the check of running and this line, so two calls can't both find
  // the place free.
  running = own;
  try {
    await done;
  } finally {
    // A run that was replaced after its limit may end later; it must not clear the record of its
    // successor.
    if (running === own) running = null;
  }
}

function remainingMs(selection: RunningSelection, timer: ArmedTimer | undefined): number {
  const remaining = selection.startedAt + SELECTION_LIMIT_MS - Date.now();
  // At 601,000 ms the rest is -1,000, so an extension is considered; with time left, or with the
  // extensions used up, the plain rest is returned.
  const mayExtend = remaining <= 0 && selection.extensions < MAX_SUSPENSION_EXTENSIONS;
  if (!mayExtend || !wasSuspendedDuring(selection.startedAt, timer)) return remaining;
  log.info('selectDiscoveredEnv: the running selection was suspended with the app; its limit starts again');
  selection.extensions += 1;
  selection.startedAt = Date.now();
  return SELECTION_LIMIT_MS;
}

function runSelection(
  env: StoredEnv,
  authEmail: string | undefined,
  options: SelectEnvOptions & { askedAt: number },
): Promise<void> {
  const step = async () => {
    const auth = accountParts.auth;
    // Checked inside the step, not when it was asked for, because a sign-in may have finished
    // while this waited for the lifecycle.
    const openedMeanwhile =
      options.askedSignedOut && auth.getState().isAuthenticated
        ? await findOpenedWhileWaiting(env, authEmail)
        : null;
    if (openedMeanwhile === 'same') {
      log.info(
        'selectDiscoveredEnv: a sign-in opened this account while the selection waited — keeping its database',
      );
      return;
    }
    const retry = () => selectDiscoveredEnv(env, authEmail);
    if (openedMeanwhile === null) return openSelectedAccount(env, authEmail, options.askedAt, retry);
    // Another account was opened meanwhile, so this is now a switch; closeOpenAccount reads the
    // flag and then leaves the picker's old contents out.
    auth.setState({ isSwitchingEnv: true });
    try {
      await openSelectedAccount(env, authEmail, options.askedAt, retry);
    } finally {
      auth.setState({ isSwitchingEnv: false, isFastEnvSwitch: false });
    }
  };
  return options.lifecycleHeld ? step() : withAccountLifecycle(step);
}

async function findOpenedWhileWaiting(
  env: StoredEnv,
  authEmail: string | undefined,
): Promise<'same' | 'other' | null> {
  // Without an open database there is nothing to keep or to switch from, so the selection runs as
  // first asked.
  if (!databaseService.isReady()) return null;
  const email = await ownerEmailFor(env, authEmail);
  return accountKeyFor(env, email) === getAccountKey() ? 'same' : 'other';
}
