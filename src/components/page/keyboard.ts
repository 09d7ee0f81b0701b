// Keeps lists of data entry fields clear of a phone's on-screen keyboard. The desktop window and the
// browser have none, so nothing here acts there.

import { type RefObject, useEffect, useState } from 'react';
import { Keyboard, type KeyboardEvent, Platform, type ScrollViewProps, type View } from 'react-native';

/** Spread into the scroll view of a data entry list. */
export const KEYBOARD_SCROLL_PROPS: Pick<
  ScrollViewProps,
  'automaticallyAdjustKeyboardInsets' | 'keyboardShouldPersistTaps' | 'keyboardDismissMode'
> = {
  automaticallyAdjustKeyboardInsets: true,
  keyboardShouldPersistTaps: 'handled',
  keyboardDismissMode: Platform.OS === 'web' ? 'none' : 'on-drag',
};

/** How far the keyboard overlaps the view. Another `trigger` measures again. */
export function useKeyboardInset(
  view: RefObject<View | null>,
  isEnabled = true,
  trigger?: unknown,
  isIosIncluded = false,
): number {
  const [keyboardTop, setKeyboardTop] = useState<number | null>(null);
  const [inset, setInset] = useState(0);
  const isActive = isEnabled && (Platform.OS === 'android' || (Platform.OS === 'ios' && isIosIncluded));

  useEffect(() => {
    if (!isActive) return;
    const shown = Keyboard.addListener('keyboardDidShow', (event: KeyboardEvent) => {
      setKeyboardTop(event.endCoordinates.screenY);
    });
    const hidden = Keyboard.addListener('keyboardDidHide', () => setKeyboardTop(null));
    return () => {
      shown.remove();
      hidden.remove();
      setKeyboardTop(null);
    };
  }, [isActive]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the trigger says that the view has moved.
  useEffect(() => {
    if (keyboardTop === null) {
      setInset(0);
      return;
    }
    view.current?.measureInWindow((_x, y, _width, height) => setInset(Math.max(0, y + height - keyboardTop)));
  }, [view, keyboardTop, trigger]);

  return inset;
}
