// Runs in the page itself, before its own scripts: places the bridge objects, and has every window that
// the page wants to open approved by the host first.

import { TO_ISOLATED, TO_PAGE, takeSharedElement } from './handOver';
import { WorldPeer } from './WorldPeer';

interface Root {
  exposed: Record<string, object>;
  guard: { mayOpen(url: string): boolean };
}

const shared = takeSharedElement();
if (shared) {
  const { exposed, guard } = new WorldPeer(shared, TO_ISOLATED, TO_PAGE).callRoot() as Root;
  for (const [name, value] of Object.entries(exposed ?? {})) {
    Object.defineProperty(globalThis, name, { value, enumerable: true });
  }
  const openWindow = window.open.bind(window);
  window.open = (url, target, features) => {
    const address = url ? new URL(url, document.baseURI).href : 'about:blank';
    return guard.mayOpen(address) ? openWindow(url, target, features) : null;
  };
}
