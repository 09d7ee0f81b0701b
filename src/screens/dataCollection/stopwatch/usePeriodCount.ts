// The events counted in the running observation period. They stand on the device beside the stopwatch that times them.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { afterStopwatchWrites, saveStopwatchState } from '../../../services/session/stopwatchStorage';
import { deviceStorage } from '../../../services/storage/deviceStorage';

export interface PeriodCount {
  readonly count: number;
  /** Until then the device may hold more of them. */
  readonly isComplete: boolean;
  readonly add: () => void;
  readonly clear: () => void;
}

export function usePeriodCount(key: string): PeriodCount {
  const [count, setCount] = useState(0);
  const [isComplete, setIsComplete] = useState(false);
  const current = useRef(0);
  /** Events counted before that are added to what the device holds. */
  const isRead = useRef(false);
  /** The device refused the last number: only this screen knows it. */
  const isUnsaved = useRef(false);

  const change = useEventCallback((next: number) => {
    current.current = next;
    setCount(next);
    if (!isRead.current) return;
    saveStopwatchState(key, String(next)).then(
      (isSaved) => {
        isUnsaved.current = !isSaved;
      },
      () => {
        isUnsaved.current = true;
      },
    );
  });

  // Another screen may go on counting while this one is out of focus.
  useFocusEffect(
    useCallback(() => {
      setIsComplete(isUnsaved.current);
      if (isUnsaved.current) return undefined;
      let isWanted = true;
      isRead.current = false;
      change(0);
      afterStopwatchWrites(() => deviceStorage.getItem(key))
        .catch(() => null)
        .then((text) => {
          if (!isWanted) return;
          setIsComplete(true);
          if (isRead.current) return;
          isRead.current = true;
          const stored = Number.parseInt(text ?? '', 10) || 0;
          if (stored + current.current > 0) change(stored + current.current);
        });
      return () => {
        isWanted = false;
      };
    }, [key, change]),
  );

  return {
    count,
    isComplete,
    add: useEventCallback(() => change(current.current + 1)),
    clear: useEventCallback(() => {
      isRead.current = true;
      change(0);
    }),
  };
}
