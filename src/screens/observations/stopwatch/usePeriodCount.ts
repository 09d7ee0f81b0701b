// The events counted in the running observation period. They stand on the device beside the stopwatch that times them.
import { useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import { useStopwatchEntry } from './useStopwatchEntry';

export interface PeriodCount {
  readonly count: number;
  /** Until then the device may hold more of them. */
  readonly isComplete: boolean;
  readonly add: () => void;
  readonly clear: () => void;
}

/** Without a key nothing is stored. */
export function usePeriodCount(key: string | null): PeriodCount {
  const [count, setCount] = useState(0);
  const [isComplete, setIsComplete] = useState(false);
  const current = useRef(0);
  const show = (next: number) => {
    current.current = next;
    setCount(next);
  };
  const entry = useStopwatchEntry(key, {
    onAsked() {
      setIsComplete(false);
      show(0);
    },
    onRead(text) {
      setIsComplete(true);
      const stored = Number.parseInt(text ?? '', 10) || 0;
      // Those counted meanwhile are added to it.
      if (stored + current.current > 0) change(stored + current.current);
    },
    onResumed: () => setIsComplete(true),
  });
  const change = (next: number) => {
    show(next);
    if (entry.isKnown()) entry.write(String(next));
  };
  return {
    count,
    isComplete,
    add: useEventCallback(() => {
      change(current.current + 1);
      announceForAccessibility(`Count ${current.current}`);
    }),
    clear: useEventCallback(() => {
      setIsComplete(true);
      show(0);
      entry.write('0');
    }),
  };
}
