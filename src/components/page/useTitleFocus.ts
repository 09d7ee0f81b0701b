import { useEffect, useRef } from 'react';
import type { Text } from 'react-native';
import { takeLostFocus } from './lostFocus';

/** Out of the order of the Tab key. */
const FOCUSED_BY_SCRIPT = { tabIndex: -1 } as const;

export const SCREEN_TITLE = '[role="heading"][tabindex="-1"]';

/** For the title of a screen: whoever opens it by keyboard goes on from there, and hears what has opened. */
export function useTitleFocus() {
  const ref = useRef<Text>(null);
  useEffect(() => takeLostFocus(ref.current), []);
  return { ref, ...FOCUSED_BY_SCRIPT };
}
