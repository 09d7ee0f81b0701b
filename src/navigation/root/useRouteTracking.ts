// Reports which screen the user sees. Under the lock nothing counts as seen; the screen is reported as it comes back.
import { createNavigationContainerRef } from '@react-navigation/native';
import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { logger } from '../../ground/logger/logger';
import { navigationIntegration } from '../../ground/reporting/navigationIntegration';
import type { RootParams } from '../../routes/routes';

const UNKNOWN = 'Unknown';

const log = logger.child('RootNavigator');

/**
 * Created once at module level, so the tracking below and any importer read the same container.
 */
export const navigationRef = createNavigationContainerRef<RootParams>();

/** As much of a navigation state as tells which screen it shows. */
interface RouteState {
  readonly index?: number;
  readonly routes: readonly { readonly name: string; readonly state?: RouteState }[];
}

/**
 * Keeps the focused leaf in a ref, as a change of it needs no render, and the root route in state,
 * as the caller draws by it. The caller has to pass both callbacks on to the navigation container.
 */
export function useRouteTracking(isLockShown: boolean, isInUse: boolean) {
  const leaf = useRef(UNKNOWN);
  const [rootRoute, setRootRoute] = useState<string | null>(null);
  const readState = () => navigationRef.current?.getRootState();

  const onReady = useEventCallback(() => {
    const state = readState();
    leaf.current = leafRouteName(state);
    // Null stands for a state that is missing or has no matching route.
    setRootRoute(state?.routes[state.index]?.name ?? null);
    navigationIntegration.registerNavigationContainer(navigationRef);
    analyticsService.trackScreen(leaf.current, { route_path: routePath(state) });
  });

  const onStateChange = useEventCallback(() => {
    const state = readState();
    // Set before the early return below, because two root routes may show leaves of the same name.
    setRootRoute(state?.routes[state.index]?.name ?? null);
    const previous = leaf.current;
    const next = leafRouteName(state);
    // A change that keeps the leaf name, such as one of params alone, is not reported.
    if (next === previous) return;
    log.debug(`navigate ${previous} → ${next}`);
    // Updated under the lock too. The effect below reports this value once the lock is gone.
    leaf.current = next;
    if (isLockShown) return;
    analyticsService.trackScreen(next, { previous_screen: previous, route_path: routePath(state) });
  });

  const wasLockShown = useRef(isLockShown);
  useEffect(() => {
    // True only in the run where the lock goes from shown to hidden while the app is in use. If it
    // goes while isInUse is false, nothing is reported later either, since the ref is already
    // false by then.
    const isBack = wasLockShown.current && !isLockShown && isInUse;
    wasLockShown.current = isLockShown;
    if (!isBack) return;
    // The previous screen comes from analytics and not from the ref, which may have moved on under
    // the lock without a report.
    analyticsService.trackScreen(leaf.current, {
      previous_screen: analyticsService.getCurrentScreen().screen ?? UNKNOWN,
      route_path: routePath(navigationRef.current?.getRootState()),
    });
  }, [isLockShown, isInUse]);

  return { rootRoute, onReady, onStateChange };
}

/** The focused routes from the root to the leaf, joined by "/". */
function routePath(state: RouteState | undefined): string {
  // Joining no names gives an empty string, which ?? would let through; hence ||.
  return focusedNames(state).join('/') || UNKNOWN;
}

function leafRouteName(state: RouteState | undefined): string {
  return focusedNames(state).at(-1) ?? UNKNOWN;
}

/**
 * Goes down one level per call and stops where the index, the route or the nested state is
 * missing. A root on Main whose nested state is on Home gives ['Main', 'Home'], so the path is
 * "Main/Home" and the leaf "Home".
 */
function focusedNames(state: RouteState | undefined): string[] {
  const route = state?.index === undefined ? undefined : state.routes[state.index];
  return route ? [route.name, ...focusedNames(route.state)] : [];
}
