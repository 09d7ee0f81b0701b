// The buttons of a step go away with its answer. The focus then moves on to the next step, and the page too when that is out
// of sight, so that a whole trial can be answered from the keyboard, and without scrolling.
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import type { View } from 'react-native';

export const OPEN_STEP_TEST_ID = 'ta-open-step';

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
    if (!isOwed.current) return;
    // Until the next frame its prompt levels may stand in a column, though there is room for a row.
    const frame = requestAnimationFrame(() => {
      const trials = ref.current as unknown as HTMLElement | null;
      const [next, another] =
        trials?.querySelectorAll<HTMLElement>(`[data-testid="${OPEN_STEP_TEST_ID}"]`) ?? [];
      if (!next) return;
      isOwed.current = false;
      const button = next.querySelector('button');
      if (document.activeElement === document.body) button?.focus({ preventScroll: true });
      // In any order, the buttons of another step would come to lie under a hand that rests.
      if (!another || button?.matches(':focus-visible')) bringIntoSight(next);
    });
    return () => cancelAnimationFrame(frame);
  });
  const answered = useCallback(() => {
    isOwed.current = true;
  }, []);
  return { ref, answered };
}

function bringIntoSight(step: HTMLElement): void {
  // What scrolls (see restingHand.ts).
  const page = step.closest('[data-records]')?.getBoundingClientRect();
  const { top, bottom, height } = step.getBoundingClientRect();
  if (!page || (top >= page.top && bottom <= page.bottom)) return;
  // Of a step that is higher than the page, its text is seen rather than its last button.
  step.scrollIntoView({ block: height > page.height ? 'start' : 'center' });
}
