// The page's named locks in memory: shared and exclusive holders, granted in the order of the requests, as in the Web
// Locks standard. All modules of a test are windows of one app.

interface LockRequest {
  name: string;
  mode: LockMode;
  /** Starts the holder's work. */
  grant(): void;
  /** Ends the request from outside: the lock was stolen. */
  breakOff(): void;
}

export function createMemoryLocks(): LockManager {
  let held: LockRequest[] = [];
  let pending: LockRequest[] = [];

  // Requests `ahead` count as if they were held, so nobody overtakes a conflicting one. With a
  // shared holder and an exclusive request waiting, a second shared request waits too.
  const isFree = ({ name, mode }: LockRequest, ahead: readonly LockRequest[]) =>
    [...held, ...ahead].every(
      (other) => other.name !== name || (mode === 'shared' && other.mode === 'shared'),
    );

  function grantWaiting(): void {
    const waiting: LockRequest[] = [];
    for (const request of pending) {
      if (isFree(request, waiting)) {
        // Held before the loop goes on, so that the next request is checked against it.
        held.push(request);
        request.grant();
      } else {
        waiting.push(request);
      }
    }
    pending = waiting;
  }

  // Does no harm when repeated: the work of a stolen lock still ends here, after its request has
  // left `held`.
  function forget(request: LockRequest): void {
    held = held.filter((other) => other !== request);
    pending = pending.filter((other) => other !== request);
    grantWaiting();
  }

  async function request<T>(
    name: string,
    optionsOrWork: LockOptions | LockGrantedCallback<T>,
    maybeWork?: LockGrantedCallback<T>,
  ): Promise<Awaited<T>> {
    const options = typeof optionsOrWork === 'function' ? {} : optionsOrWork;
    const work = maybeWork ?? (optionsOrWork as LockGrantedCallback<T>);
    const { mode = 'exclusive', ifAvailable = false, steal = false, signal } = options;
    signal?.throwIfAborted();

    return new Promise<Awaited<T>>((resolve, reject) => {
      const own: LockRequest = {
        name,
        mode,
        grant() {
          signal?.removeEventListener('abort', abort);
          // Work starts in a microtask, after `grantWaiting` has stored its new `pending`. A
          // synchronous throw becomes a rejection and still frees the lock.
          const run = Promise.resolve().then(() => work({ name, mode }));
          run.then((value) => resolve(value as Awaited<T>), reject).finally(() => forget(own));
        },
        breakOff: () => reject(new DOMException('The lock was stolen.', 'AbortError')),
      };
      // Ends only a waiting request, as `grant` removes the listener. Those queued behind it may
      // then be free.
      const abort = () => {
        reject(signal?.reason);
        forget(own);
      };
      // Stealing passes over the queue. The earlier holder's promise rejects, but its work is not
      // interrupted.
      if (steal) {
        for (const other of held.filter((holder) => holder.name === name)) {
          other.breakOff();
          held = held.filter((holder) => holder !== other);
        }
        held.push(own);
        // Requests already waiting count as well. The work runs with null and enters neither list,
        // so it holds up nobody.
        own.grant();
      } else if (ifAvailable && !isFree(own, pending)) {
        Promise.resolve()
          .then(() => work(null))
          .then((value) => resolve(value as Awaited<T>), reject);
      } else {
        signal?.addEventListener('abort', abort, { once: true });
        // Queued even when the lock is free; `grantWaiting` then grants it within this same call.
        pending.push(own);
        grantWaiting();
      }
    });
  }

  return {
    request: request as LockManager['request'],
    query: async () => ({ held: held.map(lockInfo), pending: pending.map(lockInfo) }),
  };
}

function lockInfo({ name, mode }: LockRequest): LockInfo {
  return { name, mode, clientId: 'test' };
}
