// Tells when the user scrolls a list, by whatever means: scroll events alone don't say who caused them.
import { type RefObject, useEffect } from 'react';
import type { ScrollView } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';

const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
]);

export function useUserScroll(list: RefObject<ScrollView | null>, onUserScroll: () => void): void {
  const note = useEventCallback(onUserScroll);
  useEffect(() => {
    const node: unknown = list.current?.getScrollableNode();
    // Native platforms have no `HTMLElement`, so there the hook attaches nothing and
    // `onUserScroll` is not called.
    if (typeof HTMLElement === 'undefined' || !(node instanceof HTMLElement)) return undefined;
    const noteKey = ({ key }: KeyboardEvent) => {
      if (SCROLL_KEYS.has(key)) note();
    };
    // Beside the content lies only the scroll bar.
    const noteScrollBar = ({ target }: Event) => {
      // A press on the content bubbles up with a descendant as its target, so it fails this check.
      if (target === node) note();
    };
    // None of these listeners calls `preventDefault`, so the browser need not wait for them before
    // it scrolls.
    const passive = { passive: true };
    node.addEventListener('wheel', note, passive);
    node.addEventListener('touchmove', note, passive);
    node.addEventListener('keydown', noteKey);
    node.addEventListener('pointerdown', noteScrollBar);
    return () => {
      // Removal matches by event type and function, which is why the same `note` must be passed
      // here as above.
      node.removeEventListener('wheel', note);
      node.removeEventListener('touchmove', note);
      node.removeEventListener('keydown', noteKey);
      node.removeEventListener('pointerdown', noteScrollBar);
    };
  }, [list, note]);
}
