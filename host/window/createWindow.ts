// Opens one application window with everything in place before its page runs: the close guard, the
// context menu, the popup's policy and the navigation guard.

import { fileURLToPath } from 'node:url';
import { EVENTS } from '../channels';
import type {
  BrowserWindow,
  BrowserWindowConstructor,
  BrowserWindowOptions,
  MenuConstructor,
  WebContents,
} from '../framework/types';
import type { HostEnvironment } from '../hostEnvironment';
import { probePopup } from '../network/probePopup';
import type { QuitFlushCoordinator } from '../quitFlush';
import { installContextMenu } from './contextMenu';
import { offerToCloseWhileHanging } from './offerToClose';
import { makeNavigationGuard, makePopupOpenHandler, makeWindowOpenHandler } from './windowSecurity';

/**
 * One minute: the least time between two crashes for the second to be answered with a reload.
 */
const CRASH_LOOP_MS = 60_000;

export interface WindowOptions {
  BrowserWindow: BrowserWindowConstructor;
  Menu: MenuConstructor;
  environment: HostEnvironment;
  isPackaged: boolean;
  quitFlush: Pick<QuitFlushCoordinator, 'guardWindow'>;
  isOwnOrigin(url: string): boolean;
  openExternal(url: string): Promise<void>;
}

/**
 * Kept apart from createWindow so that the settings can be checked without opening a window. The
 * bridge script is found relative to this module, not to the working directory, and developer
 * tools exist only in builds that are not packaged.
 */
export function windowOptions(environment: HostEnvironment, isPackaged: boolean): BrowserWindowOptions {
  return {
    width: 1280,
    height: 820,
    minWidth: 480,
    minHeight: 500,
    backgroundColor: '#F2F2F7',
    title: 'Vima ABA 3.0',
    webPreferences: {
      preload: fileURLToPath(new URL('./bridgeScript.js', import.meta.url)),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      webSecurity: true,
      devTools: !isPackaged,
      additionalArguments: environment.windowArguments,
    },
  };
}

/**
 * Runs in one synchronous stretch. loadURL only starts the load, so the handlers attached after it
 * are in place before the page can ask for a popup or navigate. Putting an await in between would
 * open a gap in which the page runs without them.
 */
export function createWindow(options: WindowOptions): BrowserWindow {
  const { environment } = options;
  const window = new options.BrowserWindow(windowOptions(environment, options.isPackaged));
  const { webContents } = window;
  options.quitFlush.guardWindow(window);
  offerToCloseWhileHanging(window, options);
  reloadAfterCrash(webContents);
  installContextMenu(webContents, options);
  // A popup has web contents of its own and inherits no listeners, so it needs its own menu.
  webContents.on('did-create-window', (child) => installContextMenu(child.webContents, options));

  // Without the bridge objects the page shows an unrelated sign-in failure; this line is the only trace.
  webContents.on('preload-error', (_event, script, error) =>
    console.error(`[preload-error] ${script}: ${error?.message ?? error}`),
  );
  if (environment.logRequests) {
    webContents.on('console-message', ({ level, message }) => console.log(`[renderer:${level}] ${message}`));
  }

  // A refusal can arrive after the window has closed, since openExternal settles later; sending to
  // destroyed contents would throw.
  const tellRefusal = (url: string) => {
    if (!webContents.isDestroyed()) webContents.send(EVENTS.systemRefusal, url);
  };
  webContents.on('did-fail-download', tellRefusal);
  // Turns the promise into a plain call for the guards below: a failure is logged and reported to
  // the page here, so no rejection is left unhandled.
  const openExternal = (url: string) => {
    options.openExternal(url).catch((error) => {
      console.error('[browser]', error.message);
      tellRefusal(url);
    });
  };

  window.loadURL(environment.pageUrl).catch((error) => console.error('[window]', error.message));
  webContents.setWindowOpenHandler(
    makeWindowOpenHandler({ auth0Domain: environment.AUTH0_DOMAIN, openExternal }),
  );
  webContents.on('did-create-window', (child, { url }) => probePopup(child, url));
  guardPopups(webContents, openExternal);
  webContents.on('will-navigate', makeNavigationGuard({ isOwnOrigin: options.isOwnOrigin, openExternal }));
  return window;
}

/** A page that dies again at once would go on dying: it is left to the person. */
function reloadAfterCrash(webContents: WebContents): void {
  // Minus infinity makes the first crash infinitely far from the one before, so it is followed by
  // a reload.
  let diedAt = Number.NEGATIVE_INFINITY;
  webContents.on('render-process-gone', () => {
    // A monotonic clock, so setting the system time does not distort the distance.
    const now = performance.now();
    if (now - diedAt > CRASH_LOOP_MS) webContents.reload();
    // Noted also when no reload follows. Crashes at 100 s and 130 s give one reload: the second
    // comes 30 s after the first.
    diedAt = now;
  });
}

/** Whatever a popup opens is a popup again. */
function guardPopups(opener: WebContents, openExternal: (url: string) => void): void {
  // Each call only adds a listener, so the recursion goes one level deeper when a popup really
  // opens, not before.
  opener.on('did-create-window', ({ webContents }) => {
    webContents.setWindowOpenHandler(makePopupOpenHandler({ openExternal }));
    guardPopups(webContents, openExternal);
  });
}
