// Keeps one window from deleting an account's database while another has it open. An open account holds a named
// lock in shared mode; a teardown takes the same lock exclusively, after asking the other windows to close.
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';

const ACCOUNT_REMOVED_CHANNEL = 'brevan-vima.account-removed';
/** How long a teardown waits for other windows to close the account. */
export const CLOSE_ELSEWHERE_MS = 30_000;

const log = logger.child('DatabaseService.web');

export const openAccountLock = (accountKey: string): string => `brevan-vima.open-db.${accountKey}`;

const webLocks = (): LockManager | undefined =>
  (globalThis.navigator as Partial<Navigator> | undefined)?.locks;

const removals =
  typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(ACCOUNT_REMOVED_CHANNEL);

interface TeardownClaim {
  granted: Promise<void>;
}

/** The exclusive requests of this window, by account. */
const claims = new Map<string, TeardownClaim>();

/** Calls the listener when another window removes the account that this one has open. */
export function onAccountRemovedElsewhere(listener: () => void): void {
  removals?.addEventListener('message', (event: MessageEvent<{ removed?: unknown }>) => {
    if (event.data?.removed === getAccountKey()) listener();
  });
}

const announceRemoval = (accountKey: string) => removals?.postMessage({ removed: accountKey });

/** This window's shared hold on the account that it has open: at most one. */
export class OpenAccountHold {
  releaseOpenLock: (() => void) | null = null;

  get isHeld(): boolean {
    return this.releaseOpenLock !== null;
  }

  /** Waits while another window tears the account down. Without named locks the account opens unguarded. */
  async holdOpenLock(accountKey: string): Promise<void> {
    const locks = webLocks();
    if (!locks) return;
    await new Promise<void>((resolve) => {
      const holding = locks.request(openAccountLock(accountKey), { mode: 'shared' }, () => {
        const held = new Promise<void>((release) => {
          this.releaseOpenLock = release;
        });
        resolve();
        return held;
      });
      holding.catch((error) => {
        log.warn('could not hold the account open lock', error);
        resolve();
      });
    });
  }

  dropOpenLock(): void {
    this.releaseOpenLock?.();
    this.releaseOpenLock = null;
  }

  /** True also when it cannot be told. */
  async isAccountOpenElsewhere(accountKey: string): Promise<boolean> {
    const locks = webLocks();
    if (!locks?.query) return true;
    const { held = [], pending = [] } = await locks.query();
    const name = openAccountLock(accountKey);
    const open = [...held, ...pending].filter((lock) => lock.name === name && lock.mode !== 'exclusive');
    const own = this.isHeld && accountKey === getAccountKey() ? 1 : 0;
    return open.length > own;
  }
}

/** Requests the account's lock for a teardown without waiting for it; returns the release. */
export function claimAccountForTeardown(
  accountKey: string,
  options: { closeOthers?: boolean } = {},
): () => void {
  const locks = webLocks();
  if (!locks) return () => undefined;
  if (options.closeOthers) announceRemoval(accountKey);

  let release: () => void = () => undefined;
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const claim: TeardownClaim = {
    granted: new Promise((resolve, reject) => {
      const grant = () => {
        resolve();
        return released;
      };
      locks.request(openAccountLock(accountKey), { mode: 'exclusive' }, grant).catch(reject);
    }),
  };
  // A failed request is for `withAccountClosedEverywhere` to report, not for the claimer.
  claim.granted.catch(() => undefined);
  claims.set(accountKey, claim);
  return () => {
    if (claims.get(accountKey) === claim) claims.delete(accountKey);
    release();
  };
}

/** Runs the work once no window has the account open; fails, without running it, when one keeps it open. */
export async function withAccountClosedEverywhere<T>(accountKey: string, work: () => Promise<T>): Promise<T> {
  const locks = webLocks();
  if (!locks || !removals) throw new Error('cannot confirm that other windows have closed this account');
  const claim = claims.get(accountKey);
  if (claim) {
    await grantedInTime(claim);
    return work();
  }
  announceRemoval(accountKey);
  const signal = AbortSignal.timeout(CLOSE_ELSEWHERE_MS);
  return locks.request(openAccountLock(accountKey), { mode: 'exclusive', signal }, work);
}

async function grantedInTime(claim: TeardownClaim): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(
      () => reject(new Error('another window did not close this account')),
      CLOSE_ELSEWHERE_MS,
    );
  });
  try {
    await Promise.race([claim.granted, timeout]);
  } finally {
    clearTimeout(timer);
  }
}
