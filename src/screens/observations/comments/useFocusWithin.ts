// Tells whether the focus is anywhere in a view. Moving it from one part of the view to another doesn't leave the view.
import { type FocusEvent, useState } from 'react';
import type { ViewProps } from 'react-native';
import type { FieldFocusEvent } from '../../../components/page/focusHandoff';

export interface FocusWithin {
  readonly isWithin: boolean;
  /** For the view. */
  readonly focusProps: Required<Pick<ViewProps, 'onFocus' | 'onBlur'>>;
}

export function useFocusWithin(onLeave?: (event: FieldFocusEvent) => void): FocusWithin {
  const [isWithin, setIsWithin] = useState(false);
  return {
    isWithin,
    focusProps: {
      onFocus: () => setIsWithin(true),
      onBlur(event) {
        const { currentTarget, relatedTarget } = event as unknown as FocusEvent<HTMLElement>;
        if (currentTarget.contains(relatedTarget)) return;
        setIsWithin(false);
        onLeave?.(event);
      },
    },
  };
}
