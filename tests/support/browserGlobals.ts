// What every window of the interface finds in its page and Node.js doesn't offer: local storage, named locks, broadcast
// channels and IndexedDB, all in memory and fresh for each test.
//
//   const page = installBrowserGlobals();
//   beforeEach(page.reset);
import { IDBFactory } from 'fake-indexeddb';
import 'fake-indexeddb/auto';
import { createBroadcastChannelClass } from './memoryBroadcast';
import { createMemoryLocks } from './memoryLocks';
import { createMemoryStorage, type MemoryStorage } from './memoryStorage';

export interface BrowserGlobals {
  readonly localStorage: MemoryStorage;
  readonly locks: LockManager;
  /** Empty storage and databases, no lock held, no channel open. */
  reset(): void;
}

/** Call it before the modules under test load: some read local storage as they do. */
export function installBrowserGlobals(): BrowserGlobals {
  let localStorage: MemoryStorage;
  let locks: LockManager;

  const reset = () => {
    localStorage = createMemoryStorage();
    locks = createMemoryLocks();
    place(globalThis, 'localStorage', localStorage);
    place(globalThis, 'BroadcastChannel', createBroadcastChannelClass());
    place(globalThis, 'indexedDB', new IDBFactory());
    // That of Node.js 22 and newer knows nothing of the network.
    if (globalThis.navigator?.onLine === undefined) {
      place(globalThis, 'navigator', { userAgent: '', onLine: true });
    }
    place(globalThis.navigator, 'locks', locks);
  };
  reset();

  return {
    get localStorage() {
      return localStorage;
    },
    get locks() {
      return locks;
    },
    reset,
  };
}

function place(target: object, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, configurable: true, writable: true, enumerable: true });
}
