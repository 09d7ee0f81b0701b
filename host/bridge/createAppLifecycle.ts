// Lets the page save before the window closes: every request of the host gets exactly one reply, as soon
// as the page's handler is done, and at once when there is none.

import type { AppLifecycleBridge } from '../contract';

export interface AppLifecycle {
  bridge: AppLifecycleBridge;
  onFlushRequest(): void;
}

export function createAppLifecycle(reply: () => void): AppLifecycle {
  let flush: (() => unknown) | null = null;
  return {
    bridge: {
      onFlushBeforeQuit(handler) {
        flush = typeof handler === 'function' ? handler : null;
      },
    },
    onFlushRequest() {
      let saved: unknown;
      try {
        saved = flush?.();
      } catch {
        // The page reports its own failure; the host only waits for the end.
      }
      Promise.resolve(saved).then(reply, reply);
    },
  };
}
