// Gives the unattended installer its collaborators and the machine's power events. Only the desktop window has both.

import { isAppBusy } from '../../database/base/busyHolds';
import { databaseService } from '../../database/databaseService';
import { toLoggableError } from '../../ground/logger/errorMessage';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { hostBridge } from '../../ground/platform/hostBridge';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { supportSessionId } from '../accounts/records/supportSession';
import { isClientInitialSyncRunning } from '../sync/initial/runClientInitialSync';
import { syncService } from '../sync/syncService';
import {
  beginUpdateRestart,
  endUpdateRestart,
  ensureDesktopUpdateSubscription,
  flushBeforeUpdateInstall,
  getDesktopUpdateBridge,
  getDownloadedVersion,
  handInstallToUpdater,
  isUpdateRestarting,
  log,
} from './DesktopUpdateStore';
import { type InstallTrigger, type SkipReason, UnattendedUpdateInstaller } from './UnattendedUpdateInstaller';
import { hasRegisteredWork } from './workChecks';

/** Real warnings once per lock or wake; a machine locked all night must not file one a minute. */
export const UNATTENDED_INSTALL_WARN_ONCE_REASONS: ReadonlySet<SkipReason> = new Set([
  'check-failed',
  'install-failed',
  'install-did-not-quit',
]);

/**
 * Looked at together with syncInFlight; either one alone is enough to hold the install back.
 */
const SYNC_WORK: ReadonlySet<string> = new Set(['syncing', 'pushingChanges', 'pullingChanges']);

/**
 * Set only once both bridges are found, so a call that comes too early does not block a later one.
 */
let isWired = false;
/**
 * Reasons already logged since the last lock or resume.
 */
const loggedReasons = new Set<SkipReason>();

/** Runs once for the page. */
export function startUnattendedUpdateInstaller(): void {
  const deviceLock = hostBridge('__deviceLock');
  if (isWired || !getDesktopUpdateBridge() || typeof deviceLock?.subscribe !== 'function') return;
  isWired = true;
  // Without a subscription no download event arrives, the version stays null and no lock would
  // ever lead to an install. This makes sure of one even when no component follows the store.
  ensureDesktopUpdateSubscription();
  const installer = new UnattendedUpdateInstaller({
    isUpdateReady: () => getDownloadedVersion() !== null,
    hasWorkInProgress,
    flush: flushBeforeUpdateInstall,
    isRestartUnderWay: isUpdateRestarting,
    install,
    skip: logSkip,
  });
  deviceLock.subscribe((event) => {
    // An unlock or a suspend keeps the set, so a reason warns again only after the next lock or
    // resume.
    if (event === 'lock-screen' || event === 'resume') loggedReasons.clear();
    installer.onPowerEvent(event);
  });
}

/** Whether a restart would interrupt something. */
async function hasWorkInProgress(): Promise<boolean> {
  // The checks that answer at once come first, and the session is looked up only when none of them
  // holds. A database that is not ready counts as work, which also keeps the lookup from running
  // on it. An error in any check rejects the promise; the installer reports that as 'check-failed'
  // and tries again later.
  return (
    hasRegisteredWork() ||
    useDesktopEditLockStore.getState().lockedBy.size > 0 ||
    isAppBusy() ||
    syncService.syncInFlight ||
    SYNC_WORK.has(syncService.getStatus()) ||
    isClientInitialSyncRunning() ||
    supportSessionId() !== null ||
    !databaseService.isReady() ||
    (await databaseService.getInProgressSessionId()) !== ''
  );
}

async function install(): Promise<void> {
  log.note('installing the downloaded update unattended, on a lock or a wake', {
    version: getDownloadedVersion(),
  });
  // The installer has already flushed, so nothing is saved here. Marking the restart makes a press
  // of "Restart to update" return false meanwhile. After a hand-over the mark stays until the app
  // quits or the store's watchdog removes it.
  const attempt = beginUpdateRestart();
  try {
    // A missing updater gives false, not an error. Throwing turns it into the rejection by which
    // the installer learns that the install failed.
    if (!(await handInstallToUpdater(attempt))) throw new Error('no updater bridge to hand the install to');
  } catch (error) {
    endUpdateRestart(attempt);
    throw error;
  }
}

function logSkip(trigger: InstallTrigger, reason: SkipReason, error?: unknown): void {
  // Must be worked out before the reason is added below, or nothing would be news. If the check
  // fails on all 31 attempts of one lock, the first is a full warning and the other 30 carry
  // BREADCRUMB_ONLY.
  const isNews = UNATTENDED_INSTALL_WARN_ONCE_REASONS.has(reason) && !loggedReasons.has(reason);
  loggedReasons.add(reason);
  const message = `not installing the downloaded update on ${trigger}: ${reason}`;
  log.warn(message, ...(isNews ? [] : [BREADCRUMB_ONLY]), ...(error ? [toLoggableError(error)] : []));
}
