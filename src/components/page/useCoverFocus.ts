// A cover over a form keeps the mouse away from it; this keeps the keyboard and screen readers away as well.
import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { View } from 'react-native';

/** For the covering element: what stands beside it can't be reached while `isShown`, and gets its focus back after it. */
export function useCoverFocus(isShown: boolean): RefObject<View | null> {
  const cover = useRef<View>(null);
  useLayoutEffect(() => {
    const element = cover.current as unknown;
    if (!isShown || typeof HTMLElement === 'undefined' || !(element instanceof HTMLElement)) return undefined;
    const focused = document.activeElement;
    const covered = [...(element.parentElement?.children ?? [])].filter(
      (sibling): sibling is HTMLElement =>
        sibling instanceof HTMLElement && sibling !== element && !sibling.inert,
    );
    for (const sibling of covered) sibling.inert = true;
    return () => {
      for (const sibling of covered) sibling.inert = false;
      if (focused instanceof HTMLElement && document.activeElement === document.body) focused.focus();
    };
  }, [isShown]);
  return cover;
}
