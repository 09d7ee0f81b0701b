// What the app does as it leaves the foreground and comes back: it finishes writes, and decides about the lock before
// anything is drawn. The host has it decide earlier: it tells a hidden page once more that it is hidden when that is due to
// lock, so that whoever opens the window finds it locked.
import { useLayoutEffect } from 'react';
import { AppState, type AppStateStatus, Keyboard } from 'react-native';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import { rememberCoveredFocus } from '../../components/page/focusHandoff';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { logger } from '../../ground/logger/logger';
import { appSuspensionTracker } from '../../ground/platform/appSuspensionTracker';
import { deviceLockService, shouldLockAfterBackground } from '../../ground/platform/deviceLockService';
import { shellCollaborator } from '../../ground/platform/shellCollaborators';
import { refreshDiscovery } from '../../services/accounts/signIn/refreshDiscovery';
import { steadyNow } from '../../shared/time/steadyClock';
import { useAuthStore } from '../../stores/auth/useAuthStore';

const log = logger.child('RootNavigator');

/**
 * Settles the lock on each change of the app state. Going away also flushes pending writes, while
 * coming back also refreshes discovery.
 */
export function useAppStateHandler(isVersionBlocked: boolean): void {
  const onActive = useEventCallback(() => {
    settleBackground('active', isVersionBlocked);
    void refreshDiscovery('foreground');
  });
  const onAway = useEventCallback((state: AppStateStatus) => {
    settleBackground(state, isVersionBlocked);
    void leaveForeground(state);
  });
  // A layout effect runs before the browser paints. With a plain effect, content could show for a
  // frame before the lock covers it.
  useLayoutEffect(() => {
    deviceLockService.initialize();
    // The listener reports changes only, so an app that is already active at mount has to be
    // handled here.
    if (AppState.currentState === 'active') onActive();
    const subscription = AppState.addEventListener('change', (state) => {
      if (state === 'active') onActive();
      else onAway(state);
    });
    return () => subscription.remove();
  }, [onActive, onAway]);
}

/**
 * Its caller does not wait for the promise, so a failing flush is caught and logged here.
 * Otherwise it would surface as an unhandled rejection.
 */
async function leaveForeground(state: AppStateStatus): Promise<void> {
  if (state === 'background') log.info('AppState → background; appStateService holds the time');
  try {
    await shellCollaborator('dataCollection')?.awaitPendingWrites();
  } catch (error) {
    log.warn(`Failed to flush pending data collection writes on app ${state}`, error);
  }
}

/**
 * Decides about one stay in the background. The tracker holds its start until it is taken, so this
 * may run several times for the same stay but settles it once.
 */
function settleBackground(state: AppStateStatus, isVersionBlocked: boolean): void {
  const leftAt = appSuspensionTracker.unsettledBackgroundAt();
  if (leftAt === null) {
    log.info('AppState → active with no undecided background; no lock');
    return;
  }
  // For example, a start at 1,000 and a steady time of 121,000 give 120,000 ms.
  const backgroundMs = steadyNow() - leftAt;
  const decision = deviceLockService.decideAfterBackground(backgroundMs);
  const willLock = shouldLockAfterBackground(decision);
  const isExplained = decision === 'device-locked' || decision === 'background-timeout';
  // While the app is away, only these two reasons are final. With any other decision the start
  // stays in the tracker, and a later call measures from the same moment. On 'active' every
  // decision is final.
  if (state !== 'active' && !isExplained) return;
  appSuspensionTracker.takeUnsettledBackground();
  log.info(`AppState → ${state} (backgroundMs=${backgroundMs}, reason=${decision}, willLock=${willLock})`);
  if (!willLock) {
    analyticsService.track('app_lock_skipped', { background_ms: backgroundMs });
    return;
  }
  // Read before lock(), as only a change from unlocked to locked counts below. If the app was
  // locked already, neither focus nor keyboard is touched.
  const wasLocked = useAuthStore.getState().isLocked;
  useAuthStore.getState().lock(isExplained ? decision : undefined);
  const hasLocked = !wasLocked && useAuthStore.getState().isLocked;
  // The focus is remembered before the keyboard is dismissed, since dismissing takes the focus
  // from the field. A blocked version skips both.
  const hasDroppedFocus = hasLocked && !isVersionBlocked && rememberCoveredFocus();
  if (hasLocked && !isVersionBlocked) Keyboard.dismiss();
  analyticsService.track('app_locked', {
    background_ms: backgroundMs,
    reason: decision,
    dropped_focus: hasDroppedFocus,
  });
}
