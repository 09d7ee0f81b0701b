// The application's start: takes the single-instance lock, then installs every bridge and policy in one
// fixed order before the window exists. Composes the host's modules and hands them their collaborators.

import fs from 'node:fs';
import path from 'node:path';
import { CALLS, EVENTS } from './channels';
import { createLogSync } from './createLogSync';
import { createDiskReserve } from './database/createDiskReserve';
import { DB_DIR_NAME, installDesktopDbBridge } from './database/dbBridge';
import { applyDevelopmentSwitches, practiceServer, savePictureOf } from './developmentSwitches';
import {
  app,
  BrowserWindow,
  ipcMain,
  Menu,
  MessageChannelMain,
  net,
  powerMonitor,
  safeStorage,
  session,
  shell,
  systemPreferences,
  utilityProcess,
} from './framework';
import { APP_ORIGIN, APP_SCHEME, DIST_DIR, resolveHostEnvironment } from './hostEnvironment';
import { acquireInstanceLock } from './instanceLock';
import { apiUrlFilter, installApiCorsHandler, makeIsInjectableApiRequest } from './network/apiCors';
import {
  type ApiHostAllowlist,
  createApiHostAllowlist,
  hostOf,
  installApiHostsBridge,
} from './network/apiHosts';
import { apiRoutes } from './network/apiRoutes';
import { createBrevanApiChoiceFileStore, installBrevanApiChoiceBridge } from './network/brevanApiChoice';
import { installSupportDbUploadBridge } from './network/supportDbUpload';
import { installTlsProbeBridge } from './network/tlsProbe';
import { installProcessGoneReporting, PENDING_FILE_NAME } from './processGone';
import { createQuitFlushCoordinator } from './quitFlush';
import { installSecureStorageBridge } from './secureStorage';
import { installDesktopUpdater } from './updater';
import { installAppProtocol } from './window/appProtocol';
import { createWindow } from './window/createWindow';
import { installDeviceLockBridge } from './window/deviceLockBridge';
import { installQuestionPage } from './window/offerToClose';
import { installProductionMenu } from './window/productionMenu';
import { installReportPdfBridge, isReportWindow } from './window/reportPdf';
import { installTouchIdBridge } from './window/touchId';
import {
  installPermissionHandler,
  makeIsIdentityProviderRequest,
  makeIsOwnOrigin,
} from './window/windowSecurity';

/** Where the engine keeps what the page stores: sealed drafts and tokens among it. */
const LOCAL_STORAGE_DIR = 'Default/Local Storage/leveldb';
const LOCAL_STORAGE_SYNC_MS = 2000;
const DISK_RESERVE_CHECK_MS = 1000;
/**
 * Matches by the beginning of an argument, so that "--inspect-brk" and "--inspect=9229" are caught
 * along with "--inspect".
 */
const DEBUGGING_SWITCH = /^--(inspect|debug|remote-debugging)/;

const { isPackaged } = app;
const environment = resolveHostEnvironment(isPackaged, process.env);
// Comes before the lock, so that a refused start ends without ever asking for it.
if (isPackaged) refuseDebugging(process.execArgv, process.argv, process.env);
// The tries block this thread: ten of them with nine pauses of 60 ms make a launch wait about 540
// ms before it gives up.
if (!acquireInstanceLock({ requestLock: () => app.requestSingleInstanceLock() }).acquired) app.exit(0);

// Brings the existing window to the front, and restores it first if it is minimized. Without an
// open window nothing happens.
app.on('second-instance', () => {
  const [window] = appWindows();
  if (!window) return;
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
});

/**
 * Made once at load and shared: start attaches it to the application, and openWindow hands it to
 * every window, including those opened later by "activate".
 */
const quitFlush = createQuitFlushCoordinator({
  ipcMain,
  log: (line) => console.log(`[quit-flush] ${line}`),
});
const isOwnOrigin = makeIsOwnOrigin(environment.OWN_ORIGIN);
const isIdentityProviderRequest = makeIsIdentityProviderRequest(environment.AUTH0_DOMAIN);
// Runs while the module loads, ahead of start, which installs the handler for this scheme and
// opens the page that uses it.
session.defaultSession.protocol.registerSchemesAsPrivileged([
  { scheme: APP_SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true } },
]);
/**
 * Several routes may lie on one host; the set keeps each host once.
 */
const API_HOSTS = [...new Set(Object.values(apiRoutes).map(hostOf))];
const API_URL_FILTER = apiUrlFilter({ isPackaged });
let apiHostAllowlist: ApiHostAllowlist | undefined;

void app.whenReady().then(start);
// On macOS the application stays alive without windows, and "activate" opens a new one.
app.on('window-all-closed', () => {
  if (process.platform !== 'darwin') app.quit();
});

/**
 * Runs once the application is ready. The handlers that a page calls are installed before
 * openWindow, since a page that loads earlier could ask for one that isn't there yet.
 */
function start(): void {
  const { defaultSession } = session;
  const userFile = (name: string) => path.join(app.getPath('userData'), name);

  if (isPackaged) installProductionMenu(Menu, process.platform);
  else applyDevelopmentSwitches(process.env);
  // Holds for an unpackaged run with VIMA_PREVIEW set to 1 as well, since that too loads the built
  // interface from the application's own scheme.
  if (!environment.isDev) {
    installAppProtocol({ protocol: defaultSession.protocol, net, scheme: APP_SCHEME, distDir: DIST_DIR });
  }
  installQuestionPage(defaultSession.protocol);
  installApiCorsHandler({
    session: defaultSession,
    urlFilter: API_URL_FILTER,
    defaultOrigin: APP_ORIGIN,
    isIdentityProviderRequest,
    isInjectableApiRequest: makeIsInjectableApiRequest(getApiHostAllowlist),
    logRequests: environment.logRequests,
  });
  // Calling the getter here builds the allowlist during start. The request handler above was given
  // the getter itself and so reads the same single instance.
  installApiHostsBridge(ipcMain, getApiHostAllowlist());
  installSecureStorageBridge({ ipcMain, safeStorage });
  installBrevanApiChoiceBridge(
    ipcMain,
    createBrevanApiChoiceFileStore(userFile('brevan-api-environment.json'), fs),
  );
  installTouchIdBridge({ ipcMain, systemPreferences, platform: process.platform });
  // Only an unpackaged run can have a practice server, and only there does the TLS probe get leave
  // to reach loopback addresses.
  const localServer = isPackaged ? null : practiceServer(process.env);
  installTlsProbeBridge({ ipcMain, allowLoopback: !isPackaged, net, session, localServer });
  installReportPdfBridge({ ipcMain, BrowserWindow, session });
  // Captures the page that asked, not whichever window is in front, and answers with the PNG as
  // base64 text.
  ipcMain.handle(CALLS.screenCapture, async ({ sender }) => {
    const picture = await sender.capturePage();
    return picture.toPNG().toString('base64');
  });
  installSupportDbUploadBridge({ ipcMain, getDbDir: () => userFile(DB_DIR_NAME), net, session });
  installDeviceLockBridge({ powerMonitor, appWindows });
  // The system ends the engine's processes next, and the page could save nothing any more.
  powerMonitor.on('shutdown', () => app.quit());

  const { ensureWorker } = installDesktopDbBridge({
    ipcMain,
    utilityProcess,
    MessageChannelMain,
    getUserDataDir: () => app.getPath('userData'),
  });

  installPermissionHandler(defaultSession, { ownOrigin: environment.OWN_ORIGIN });
  // The window is looked up when it is needed, because the first one may have been closed and
  // replaced by then.
  quitFlush.attachApp(app, () => appWindows()[0]);
  const processGone = installProcessGoneReporting({
    app,
    pendingFile: userFile(PENDING_FILE_NAME),
    fs,
    platform: process.platform,
    powerMonitor,
    // Goes to the first application window only; with none open, nothing is sent from here.
    emit(record) {
      const [window] = appWindows();
      if (window && !window.isDestroyed()) window.webContents.send(EVENTS.processGone, record);
    },
  });

  const firstWindow = openWindow();
  // The engine takes the longest, so it starts first: this process stands still while it starts another.
  setImmediate(() => {
    // The pre-warm is only a head start. Uncaught, an error thrown in this callback would by
    // default end the whole process, so it is logged and the window stays usable.
    try {
      ensureWorker();
    } catch (error) {
      console.warn('[desktopDb] worker pre-warm error:', error);
    }
  });
  // Waits until the page has loaded and can listen for events; "once" keeps later reloads from
  // flushing again.
  firstWindow.webContents.once('did-finish-load', () => processGone.flush());
  if (!isPackaged) savePictureOf(firstWindow, process.env);
  // Neither timer's handle is kept, so both run until the process ends.
  setInterval(createLogSync(userFile(LOCAL_STORAGE_DIR), '.log'), LOCAL_STORAGE_SYNC_MS);
  setInterval(createDiskReserve(app.getPath('userData')), DISK_RESERVE_CHECK_MS);
  installDesktopUpdater({ app, ipcMain, appWindows });
  // Windows that render reports don't count here, so a hidden one doesn't keep the application
  // window from being opened again.
  app.on('activate', () => {
    if (appWindows().length === 0) openWindow();
  });
}

function openWindow() {
  return createWindow({
    BrowserWindow,
    Menu,
    environment,
    isPackaged,
    quitFlush,
    isOwnOrigin,
    openExternal: shell.openExternal,
  });
}

/** Every open window but the hidden ones that render reports. */
function appWindows() {
  // Whoever takes the first entry or counts the windows relies on this filter; without it a hidden
  // report window could be focused or sent events in place of the interface.
  return BrowserWindow.getAllWindows().filter((window) => !isReportWindow(window));
}

/** Built at its first use, once the user-data directory is known. */
function getApiHostAllowlist(): ApiHostAllowlist {
  const file = path.join(app.getPath('userData'), 'api-cors-hosts.json');
  apiHostAllowlist ??= createApiHostAllowlist({
    seedHosts: API_HOSTS,
    // Throws when the file doesn't exist, as before the first save, or when it holds no valid
    // JSON.
    load: () => JSON.parse(fs.readFileSync(file, 'utf8')),
    save: (hosts) => fs.writeFileSync(file, JSON.stringify(hosts)),
  });
  return apiHostAllowlist;
}

/** An installed application never runs under a debugger: it would hand out the keystore and the databases. */
function refuseDebugging(execArgv: string[], argv: string[], env: NodeJS.ProcessEnv): void {
  // Gathers the switches that Node took for itself, the program's own arguments without the
  // executable's path, and those from NODE_OPTIONS, cut at white space. "--no-warnings
  // --inspect=9229" there gives two entries, and the second one matches.
  const given = [...execArgv, ...argv.slice(1), ...(env.NODE_OPTIONS ?? '').split(/\s+/)];
  if (!given.some((argument) => DEBUGGING_SWITCH.test(argument))) return;
  console.error('This application does not start with debugging switches.');
  // Exit code 1 tells this refusal from a launch that didn't get the lock, which ends with 0.
  process.exit(1);
}
