// What a test file about accounts and sign-in works on: the identity provider's page, the server behind it, and a device
// that is new before each test, with one window. The objects stay the same for the whole file; what they hold is renewed.
//
//   const { signIn, server, host, window } = await installAccountDevice(openAccountWindow, 'clinician@practice.example');
import { afterEach, beforeEach, vi } from 'vitest';
import { type InstalledHost, installHostBridges } from './hostBridges';
import { page } from './installedBrowserGlobals';
import { serveTests } from './serveTests';
import { installSignInPage, startIdentityServer } from './window/signInPage';

/** The person signs in in the first popup of each test. */
export async function installAccountDevice<Window extends { close(): Promise<void> }>(
  openWindow: () => Promise<Window>,
  person: string | null = null,
) {
  const signIn = installSignInPage();
  const server = await serveTests(startIdentityServer);
  const host = {} as InstalledHost;
  const window = {} as Window;
  const open = async () => void Object.assign(window, await openWindow());

  beforeEach(async () => {
    page.reset();
    server.control.reset();
    server.control.removeRule();
    server.control.clearRequests();
    signIn.as = person;
    signIn.popups.length = 0;
    Object.assign(host, installHostBridges());
    await open();
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await window.close();
    host.uninstall();
  });

  return {
    signIn,
    server,
    host,
    window,
    /** The app ends and starts again on the same device. */
    async reopen(whileClosed = () => {}): Promise<void> {
      await window.close();
      whileClosed();
      await open();
    },
  };
}
