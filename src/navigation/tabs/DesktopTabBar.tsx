// The tab bar of the desktop: the side rail, and a keyboard shortcut for each tab shown.
import type { BottomTabBarProps } from '@react-navigation/bottom-tabs';
import { CommonActions, StackActions } from '@react-navigation/native';
import { useEffect } from 'react';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import { isPageCovered } from '../root/covers';
import { DesktopSideRail } from './DesktopSideRail';

/**
 * The typeof check keeps this module loadable where there is no navigator. The result only picks
 * the label; the keys themselves work with either modifier.
 */
const isApple = typeof navigator !== 'undefined' && /Mac|iPhone|iPad/.test(navigator.platform);
export const TAB_SHORTCUT_PREFIX = isApple ? '⌘' : 'Ctrl+';

export function DesktopTabBar({ state, descriptors, navigation, insets }: BottomTabBarProps) {
  const onKeyDown = useEventCallback((event: KeyboardEvent) => {
    const position = shortcutPosition(event, state.routes.length);
    const route = position === null ? undefined : state.routes[position];
    // Leaves before preventDefault, so a key that isn't used here keeps its usual effect. The lock
    // is read at the moment of the key press.
    if (!route || isOutOfReach() || useDesktopEditLockStore.getState().lockedBy.size > 0) return;
    event.preventDefault();
    if (position !== state.index) {
      navigation.dispatch({ ...CommonActions.navigate(route.name, route.params), target: state.key });
    } else if (route.state?.key) {
      // The tab is already open, so its own stack goes back to its first screen. A route without
      // nested state has nothing to pop.
      navigation.dispatch({ ...StackActions.popToTop(), target: route.state.key });
    }
  });
  useEffect(() => {
    // Text fields keep their keys from the window.
    window.addEventListener('keydown', onKeyDown, true);
    // The capture flag must match the one used for adding, or the listener would stay.
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [onKeyDown]);
  return (
    <DesktopSideRail
      state={state}
      descriptors={descriptors}
      navigation={navigation}
      shortcutLabel={TAB_SHORTCUT_PREFIX}
      safeArea={insets}
    />
  );
}

/** The tabs lie under a dialog or a cover. */
const isOutOfReach = (): boolean => isPageCovered() || document.querySelector('[aria-modal="true"]') !== null;

/** Counted from 0; null for any other key. */
function shortcutPosition(event: KeyboardEvent, tabCount: number): number | null {
  // Exactly Cmd or Ctrl, without Shift or Alt.
  if (!(event.metaKey || event.ctrlKey) || event.shiftKey || event.altKey) return null;
  const number = Number.parseInt(event.key, 10);
  // With five tabs, "1" gives 0 and "5" gives 4, while "0" and "6" give null. A letter parses to
  // NaN, which fails both comparisons.
  return number >= 1 && number <= tabCount ? number - 1 : null;
}
