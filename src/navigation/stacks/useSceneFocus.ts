import { useEffect, useRef } from 'react';
import type { ViewProps } from 'react-native';
import { takeLostFocus } from '../../components/page/lostFocus';
import { SCREEN_TITLE } from '../../components/page/useTitleFocus';

/**
 * A screen that comes back has the focus where it was, for those who work by keyboard, or on its title when that is gone. For
 * the view around the screen.
 */
export function useSceneFocus(isFocused: boolean): Required<Pick<ViewProps, 'onFocus'>> {
  const last = useRef<unknown>(null);
  const scene = useRef<unknown>(null);
  useEffect(() => {
    const { current } = scene;
    if (!isFocused || !(current instanceof HTMLElement)) return undefined;
    // Under a screen that slides away it is displayed a moment later, and can have no focus before.
    const display = new ResizeObserver(([size]) => {
      if (!size?.contentRect.width) return;
      display.disconnect();
      takeLostFocus(last.current);
      if (!current.contains(document.activeElement)) takeLostFocus(current.querySelector(SCREEN_TITLE));
    });
    display.observe(current);
    return () => display.disconnect();
  }, [isFocused]);
  return {
    onFocus: ({ target, currentTarget }) => {
      last.current = target;
      scene.current = currentTarget;
    },
  };
}
