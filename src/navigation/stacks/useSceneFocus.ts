import { useEffect, useRef } from 'react';
import type { ViewProps } from 'react-native';
import { takeLostFocus } from '../../components/page/lostFocus';

/** A screen that comes back has the focus where it was, for those who work by keyboard. For the view around the screen. */
export function useSceneFocus(isFocused: boolean): Required<Pick<ViewProps, 'onFocus'>> {
  const last = useRef<unknown>(null);
  useEffect(() => {
    if (isFocused) takeLostFocus(last.current);
  }, [isFocused]);
  return {
    onFocus: ({ target }) => {
      last.current = target;
    },
  };
}
