// The one record of a downloaded desktop update: which version waits, whether its banner is due, and whether a restart
// into it is under way. The open database is saved before the host may quit and install. Without the host's bridge
// nothing is ever downloaded.
import type { DesktopUpdateBridge, DesktopUpdateEvent } from '../../../host/contract';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { hostBridge } from '../../ground/platform/hostBridge';

export const UPDATE_BANNER_SNOOZE_MS = 24 * 60 * 60_000;
const BANNER_CHECK_INTERVAL_MS = 60_000;
const FLUSH_TIMEOUT_MS = 5 * 60_000;
/** A restart that has not ended the app by then has failed. */
export const RESTART_WATCHDOG_MS = 60_000;
const UNNAMED_VERSION = 'new';

export const log = logger.child('DesktopUpdateStore');

type Listener = () => void;

const listeners = new Set<Listener>();
let isSubscribed = false;
let downloadedVersion: string | null = null;
let bannerDueAt: number | null = null;
let bannerDue = false;
let bannerCheck: ReturnType<typeof setInterval> | undefined;
let restarting = false;
let restartAttempt = 0;
let restartWatchdog: ReturnType<typeof setTimeout> | undefined;

export const getDownloadedVersion = (): string | null => downloadedVersion;
export const isBannerDue = (): boolean => bannerDue;
export const isUpdateRestarting = (): boolean => restarting;

// --- Downloads and the banner -------------------------------------------------------------------

export function getDesktopUpdateBridge(): DesktopUpdateBridge | null {
  const bridge = hostBridge('__desktopUpdate');
  return typeof bridge?.subscribe === 'function' ? bridge : null;
}

export function ensureDesktopUpdateSubscription(): void {
  const bridge = getDesktopUpdateBridge();
  if (isSubscribed || !bridge) return;
  isSubscribed = true;
  bridge.subscribe(onUpdateEvent);
}

export function subscribeDesktopUpdate(listener: Listener): () => void {
  listeners.add(listener);
  ensureDesktopUpdateSubscription();
  armBannerCheck();
  checkBannerDue();
  return () => {
    listeners.delete(listener);
    armBannerCheck();
  };
}

/** "Later" on the banner. */
export function snoozeUpdateBanner(): void {
  if (downloadedVersion === null) return;
  scheduleBanner();
  notify();
}

function onUpdateEvent({ name, data }: DesktopUpdateEvent): void {
  if (name !== 'downloaded') return;
  // A newer download does not restart the wait.
  if (downloadedVersion === null) scheduleBanner();
  downloadedVersion = data?.version || UNNAMED_VERSION;
  notify();
}

function scheduleBanner(): void {
  bannerDueAt = Date.now() + UPDATE_BANNER_SNOOZE_MS;
  bannerDue = false;
  armBannerCheck();
}

/** Ticks only while somebody listens and the banner is still to come. */
function armBannerCheck(): void {
  const isNeeded = listeners.size > 0 && bannerDueAt !== null && !bannerDue;
  if (isNeeded) {
    bannerCheck ??= setInterval(checkBannerDue, BANNER_CHECK_INTERVAL_MS);
  } else {
    clearInterval(bannerCheck);
    bannerCheck = undefined;
  }
}

function checkBannerDue(): void {
  if (bannerDue || bannerDueAt === null || Date.now() < bannerDueAt) return;
  bannerDue = true;
  armBannerCheck();
  notify();
}

function notify(): void {
  for (const listener of [...listeners]) listener();
}

// --- Restarting into the update -----------------------------------------------------------------

/** Gives the number of the attempt, which alone can end it. */
export function beginUpdateRestart(): number {
  restarting = true;
  restartAttempt += 1;
  notify();
  return restartAttempt;
}

export function endUpdateRestart(attempt: number): void {
  if (attempt !== restartAttempt) return;
  clearTimeout(restartWatchdog);
  if (!restarting) return;
  restarting = false;
  notify();
}

/** True when nothing is left to save. */
export async function flushBeforeUpdateInstall(): Promise<boolean> {
  if (!databaseService.isReady()) return true;
  try {
    if (await databaseService.persistNow()) return true;
    log.warn('could not save the database before installing the update');
  } catch (error) {
    log.warn('flush before update install failed', error);
  }
  return false;
}

/** False without an updater; the host quits the app after a hand-over. Rejects when the host refuses. */
export async function handInstallToUpdater(attempt: number): Promise<boolean> {
  const bridge = getDesktopUpdateBridge();
  if (typeof bridge?.install !== 'function') return false;
  clearTimeout(restartWatchdog);
  restartWatchdog = setTimeout(() => endUpdateRestart(attempt), RESTART_WATCHDOG_MS);
  await bridge.install();
  return true;
}

/** "Restart to update". True when the host took the install. */
export async function restartToUpdate(): Promise<boolean> {
  if (restarting) return false;
  const attempt = beginUpdateRestart();
  const flush = await flushWithinLimit();
  if (flush === 'timed-out') {
    log.warn('not installing the update: the save before it did not finish in time');
    endUpdateRestart(attempt);
    return false;
  }
  if (flush === 'failed') log.note('installing the update anyway: the user asked for it');
  const isHandedOver = await tryHandOver(attempt);
  if (!isHandedOver) endUpdateRestart(attempt);
  return isHandedOver;
}

async function flushWithinLimit(): Promise<'saved' | 'failed' | 'timed-out'> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<'timed-out'>((settle) => {
    timer = setTimeout(() => settle('timed-out'), FLUSH_TIMEOUT_MS);
  });
  const flush = flushBeforeUpdateInstall().then((isSaved) => (isSaved ? 'saved' : 'failed'));
  try {
    return await Promise.race([flush, limit]);
  } finally {
    clearTimeout(timer);
  }
}

async function tryHandOver(attempt: number): Promise<boolean> {
  try {
    if (await handInstallToUpdater(attempt)) return true;
    log.note('no updater to hand the install to');
  } catch (error) {
    log.warn('the updater could not start the install', error);
  }
  return false;
}
