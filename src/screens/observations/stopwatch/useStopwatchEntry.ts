// What the device keeps of a stopwatch: its state, or the events that are counted while it runs. The session's own screen,
// on another tab, goes on with the same entries: each is read anew whenever the target's screen gets its focus.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import { deviceStorage } from '../../../ground/storage/deviceStorage';
import {
  afterStopwatchWrites,
  removeStopwatchState,
  saveStopwatchState,
  warnStopwatchSaveFailed,
} from '../../../services/sessions/stopwatchStorage';

export interface EntryListener {
  /** The device is asked: what the screen knew from before may have changed. */
  readonly onAsked: () => void;
  /** Null without an entry. Not called when the screen has written the entry since it asked. */
  readonly onRead: (text: string | null) => void;
  /** The device has refused what the screen knows: that still holds. */
  readonly onResumed: () => void;
  readonly onLeft?: () => void;
}

export interface StopwatchEntry {
  /** False until the device has answered, and while the screen is out of focus. */
  readonly isKnown: () => boolean;
  readonly write: (text: string) => void;
  readonly remove: () => void;
}

const log = logger.child('Stopwatch');

/** Without a key nothing is stored. */
export function useStopwatchEntry(key: string | null, listener: EntryListener): StopwatchEntry {
  const isKnown = useRef(false);
  const refusedKey = useRef<string | null>(null);

  const ask = useEventCallback(() => {
    isKnown.current = refusedKey.current === key;
    if (isKnown.current) listener.onResumed();
    else listener.onAsked();
  });
  const takeOver = useEventCallback((text: string | null) => {
    if (isKnown.current) return;
    isKnown.current = true;
    listener.onRead(text);
  });
  const leave = useEventCallback(() => {
    isKnown.current = false;
    listener.onLeft?.();
  });
  useFocusEffect(
    useCallback(() => {
      if (key === null) return undefined;
      let isWanted = true;
      const warn = (error: unknown) => {
        log.warn('Failed to load persisted stopwatch state', { persistKey: key }, error);
        return null;
      };
      ask();
      afterStopwatchWrites(() => deviceStorage.getItem(key))
        .catch(warn)
        .then((text) => isWanted && takeOver(text))
        .catch(warn);
      return () => {
        isWanted = false;
        leave();
      };
    }, [key, ask, takeOver, leave]),
  );

  return {
    isKnown: () => isKnown.current,
    write(text) {
      if (key === null) return;
      isKnown.current = true;
      saveStopwatchState(key, text).then(
        (isSaved) => {
          refusedKey.current = isSaved ? null : key;
        },
        (error) => {
          refusedKey.current = key;
          warnStopwatchSaveFailed(log, error, { persistKey: key });
        },
      );
    },
    remove() {
      if (key === null) return;
      isKnown.current = true;
      removeStopwatchState(key).then(
        () => {
          refusedKey.current = null;
        },
        (error) => {
          refusedKey.current = key;
          log.warn('Failed to clear persisted stopwatch state', { persistKey: key }, error);
        },
      );
    },
  };
}
