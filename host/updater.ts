// Keeps an installed copy current: drives the platform's update client on a fixed schedule, retries early
// after network failures, and tells the page every step. No failure here is shown to the user or stops
// the application.

import { createRequire } from 'node:module';
import { CALLS, EVENTS } from './channels';
import type { DesktopUpdateEvent, DesktopUpdateEventName } from './contract';
import type { App, BrowserWindow, Emitter, IpcMain } from './framework/types';

/** Leaves the start-up and the first sync of the page alone on the network. */
export const FIRST_CHECK_DELAY_MS = 30_000;
export const CHECK_INTERVAL_MS = 6 * 60 * 60 * 1000;
export const NETWORK_RETRY_DELAYS_MS = [60_000, 300_000, 900_000] as const;
const MAX_MESSAGE_LENGTH = 200;

const NETWORK_ERROR_CODES = new Set([
  'ETIMEDOUT',
  'ESOCKETTIMEDOUT',
  'ECONNRESET',
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'EPIPE',
]);
/** Certificates, policy and malformed addresses: a retry minutes later cannot fix them. */
const LASTING_ENGINE_ERROR = /net::ERR_(?:CERT_|SSL_|BLOCKED_BY_|(?:UNKNOWN_URL_SCHEME|INVALID_URL)\b)/;
const RETRIABLE_STATUS_CODE = /^HTTP_ERROR_(?:5\d\d|429)$/;
const RETRIABLE_DOWNLOAD_MESSAGE = /^Cannot download "[^"]*", status (?:5\d\d|429):/;

/** What the host needs of the platform's update client. */
export interface UpdateClient
  extends Emitter<{
    'checking-for-update': [];
    'update-available': [info?: { version?: string }];
    'update-not-available': [];
    error: [error: unknown];
    'update-cancelled': [info?: { version?: string }];
    'update-downloaded': [info?: { version?: string }];
  }> {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  allowDowngrade: boolean;
  checkForUpdates(): unknown;
  quitAndInstall(isSilent: boolean, isForceRunAfter: boolean): void;
}

export interface UpdaterMode {
  active: boolean;
  reason: 'ready' | 'not-packaged' | 'unsupported-platform' | 'module-missing';
}

export interface ErrorPayload {
  code: string;
  message: string;
}

export type EmitUpdate = (name: DesktopUpdateEventName, data: DesktopUpdateEvent['data']) => void;

export interface AutoUpdaterDependencies {
  isPackaged: boolean;
  platform: string;
  loadClient(): UpdateClient;
  emit: EmitUpdate;
  timers?: Pick<typeof globalThis, 'setTimeout' | 'clearTimeout' | 'setInterval'>;
  firstCheckDelayMs?: number;
  checkIntervalMs?: number;
}

export function installDesktopUpdater(options: {
  app: Pick<App, 'isPackaged'>;
  ipcMain: Pick<IpcMain, 'handle'>;
  appWindows(): BrowserWindow[];
  platform?: string;
  loadClient?(): UpdateClient;
}): void {
  const { app, ipcMain, appWindows, platform = process.platform, loadClient = loadInstalledClient } = options;
  const emit: EmitUpdate = (name, data) => {
    console.log(`[updater] ${name} ${JSON.stringify(data)}`);
    for (const window of appWindows()) {
      if (!window.isDestroyed()) window.webContents.send(EVENTS.update, { name, data });
    }
  };
  const { install } = installAutoUpdater({ isPackaged: app.isPackaged, platform, loadClient, emit });
  ipcMain.handle(CALLS.updateInstall, () => install());
}

export function installAutoUpdater(deps: AutoUpdaterDependencies): UpdaterMode & { install(): void } {
  const { platform, emit, timers = globalThis } = deps;
  const mode = resolveUpdaterMode(deps.isPackaged, platform);
  if (!mode.active) {
    safeEmit(emit, 'disabled', { reason: mode.reason });
    return { ...mode, install() {} };
  }
  let client: UpdateClient;
  try {
    client = deps.loadClient();
  } catch (error) {
    const reason = 'module-missing';
    safeEmit(emit, 'disabled', { reason, ...describeError(error) });
    return { active: false, reason, install() {} };
  }

  /** True during a check and the download that it starts; holds back early retries only. */
  let busy = false;
  let pendingRetry: ReturnType<typeof setTimeout> | null = null;
  /** One more than the number of delays once the give-up has been reported. */
  let retries = 0;

  const trackedEmit: EmitUpdate = (name, data) => {
    if (name === 'checking') busy = true;
    else if (name !== 'available') busy = false;
    if (name === 'not-available' || name === 'downloaded') resetRetry();
    safeEmit(emit, name, data);
    if (name === 'error') scheduleNetworkRetry(data as ErrorPayload);
  };

  function check(): void {
    const report = (error: unknown) => trackedEmit('error', describeError(error));
    try {
      Promise.resolve(client.checkForUpdates()).catch(report);
    } catch (error) {
      report(error);
    }
  }

  function resetRetry(): void {
    if (pendingRetry !== null) timers.clearTimeout(pendingRetry);
    pendingRetry = null;
    retries = 0;
  }

  function scheduleNetworkRetry(error: ErrorPayload): void {
    // The client may report one failed check twice.
    if (pendingRetry !== null || !isNetworkError(error)) return;
    const delayMs = NETWORK_RETRY_DELAYS_MS[retries];
    if (delayMs === undefined) {
      const attempts = NETWORK_RETRY_DELAYS_MS.length;
      if (retries === attempts) safeEmit(emit, 'retry-exhausted', { attempts });
      retries = attempts + 1;
      return;
    }
    retries += 1;
    const attempt = retries;
    pendingRetry = timers.setTimeout(() => {
      pendingRetry = null;
      if (busy) safeEmit(emit, 'retry-skipped', { attempt, reason: 'busy' });
      else check();
    }, delayMs);
    safeEmit(emit, 'retry-scheduled', { attempt, delayMs });
  }

  attachUpdaterEvents(client, trackedEmit);
  timers.setTimeout(check, deps.firstCheckDelayMs ?? FIRST_CHECK_DELAY_MS);
  // Ignores `busy`, so that a download which never settles cannot silence the regular check.
  timers.setInterval(() => {
    resetRetry();
    check();
  }, deps.checkIntervalMs ?? CHECK_INTERVAL_MS);

  return { ...mode, install: () => installDownloadedUpdate(client, platform, emit) };
}

export function resolveUpdaterMode(isPackaged: boolean, platform: string): UpdaterMode {
  if (!isPackaged) return { active: false, reason: 'not-packaged' };
  if (!isAutoUpdatePlatform(platform)) return { active: false, reason: 'unsupported-platform' };
  return { active: true, reason: 'ready' };
}

export function isAutoUpdatePlatform(platform: string): boolean {
  return platform === 'darwin' || platform === 'win32';
}

export function attachUpdaterEvents(client: UpdateClient, emit: EmitUpdate): void {
  client.autoDownload = true;
  client.autoInstallOnAppQuit = true;
  client.allowDowngrade = false;
  client.on('checking-for-update', () => emit('checking', {}));
  client.on('update-available', (info) => emit('available', versionOf(info)));
  client.on('update-not-available', () => emit('not-available', {}));
  client.on('error', (error) => emit('error', describeError(error)));
  client.on('update-cancelled', (info) => emit('cancelled', versionOf(info)));
  client.on('update-downloaded', (info) => emit('downloaded', { version: info?.version || 'unknown' }));
}

/** Whether an update has been downloaded is the page's business; it asks only then. */
export function installDownloadedUpdate(client: UpdateClient, platform: string, emit: EmitUpdate): void {
  safeEmit(emit, 'restart-accepted', {});
  client.quitAndInstall(platform === 'win32', true);
}

export function describeError(error: unknown): ErrorPayload {
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return { code: String(code || 'unknown'), message: String(message || error).slice(0, MAX_MESSAGE_LENGTH) };
}

export function isNetworkError({ code, message }: ErrorPayload): boolean {
  if (LASTING_ENGINE_ERROR.test(message)) return false;
  return (
    message.includes('net::ERR_') ||
    NETWORK_ERROR_CODES.has(code) ||
    RETRIABLE_STATUS_CODE.test(code) ||
    RETRIABLE_DOWNLOAD_MESSAGE.test(message) ||
    message === 'Request timed out'
  );
}

/** A report that fails loses only itself. */
export function safeEmit(
  emit: EmitUpdate,
  name: DesktopUpdateEventName,
  data: DesktopUpdateEvent['data'],
): void {
  try {
    emit(name, data);
  } catch {
    // The window is going away; the update goes on without it.
  }
}

function versionOf(info: { version?: string } | undefined): { version?: string } {
  return info?.version ? { version: info.version } : {};
}

/** The packaging step puts the platform's client, with its feed setting, beside the host. */
function loadInstalledClient(): UpdateClient {
  return createRequire(import.meta.url)('./updateClient.cjs') as UpdateClient;
}
