// The buttons of a step go away with its answer. The focus then moves on to the next step, so that a whole trial can be
// answered from the keyboard.
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import type { View } from 'react-native';

export const ANSWERS_TEST_ID = 'ta-answers';

export interface AnswerFocus {
  /** Goes around all trials. */
  readonly ref: RefObject<View | null>;
  /** To be called with every answer. */
  readonly answered: () => void;
}

export function useAnswerFocus(): AnswerFocus {
  const ref = useRef<View>(null);
  const isOwed = useRef(false);
  // After every drawing: the next trial opens a moment after the last answer.
  useEffect(() => {
    if (!isOwed.current || document.activeElement !== document.body) return;
    const next = (ref.current as unknown as HTMLElement | null)?.querySelector<HTMLElement>(
      `[data-testid="${ANSWERS_TEST_ID}"] button`,
    );
    if (!next) return;
    isOwed.current = false;
    next.focus({ preventScroll: true });
  });
  const answered = useCallback(() => {
    isOwed.current = true;
  }, []);
  return { ref, answered };
}
