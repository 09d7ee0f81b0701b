// Runs in the page itself, before its own scripts: places the bridge objects, delivers ports to worker
// processes, and has every window that the page wants to open approved by the host first.

import { createHostPort } from './createHostPort';
import { type IsolatedRoot, type PageRoot, TO_ISOLATED, TO_PAGE, takeSharedElement } from './handOver';
import { WorldPeer } from './WorldPeer';

const shared = takeSharedElement();
if (shared) {
  const peer = new WorldPeer(shared, TO_ISOLATED, TO_PAGE);
  const { exposed, guard } = peer.callRoot() as IsolatedRoot;
  const offered: PageRoot = {
    deliverPort(data, socketUrl) {
      const ports = [createHostPort(socketUrl)];
      window.dispatchEvent(
        new MessageEvent('message', { data, source: window, origin: location.origin, ports }),
      );
    },
    reportAbsence,
  };
  peer.setRoot(() => offered);
  for (const [name, value] of Object.entries(exposed ?? {})) {
    Object.defineProperty(globalThis, name, { value, enumerable: true });
  }
  const openWindow = window.open.bind(window);
  window.open = (url, target, features) => {
    const address = url ? new URL(url, document.baseURI).href : 'about:blank';
    return guard.mayOpen(address) ? openWindow(url, target, features) : null;
  };
}

function reportAbsence(): void {
  const isBack = !document.hidden;
  Object.defineProperties(document, {
    visibilityState: { value: 'hidden', configurable: true },
    hidden: { value: true, configurable: true },
  });
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
  // The engine's own answers show again.
  for (const name of ['visibilityState', 'hidden']) Reflect.deleteProperty(document, name);
  if (isBack) document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
}
