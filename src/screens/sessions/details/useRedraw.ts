import { useEffect, useReducer } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';

/** Draws the component anew after each delay, for texts that change with the time. */
export function useRedraw(isActive: boolean, delayMs: () => number): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const nextDelay = useEventCallback(delayMs);
  useEffect(() => {
    if (!isActive) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    const arm = () => {
      timer = setTimeout(() => {
        redraw();
        arm();
      }, nextDelay());
    };
    arm();
    return () => clearTimeout(timer);
  }, [isActive, nextDelay]);
}
