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
    if (!isFocused) return;
    takeLostFocus(last.current);
    const { current } = scene;
    if (!(current instanceof HTMLElement) || current.contains(document.activeElement)) return;
    takeLostFocus(current.querySelector(SCREEN_TITLE));
  }, [isFocused]);
  return {
    onFocus: ({ target, currentTarget }) => {
      last.current = target;
      scene.current = currentTarget;
    },
  };
}
