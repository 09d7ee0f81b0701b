import { useCallback, useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import { ACTION_BUTTON_MIN_HEIGHT } from '../buttons/PrimaryActionButton';

export interface FooterGrowth {
  /** How much taller than usual larger text has made the footer's button. */
  readonly growth: number;
  readonly onLayout: (event: LayoutChangeEvent) => void;
}

export function useFooterGrowth(): FooterGrowth {
  const [growth, setGrowth] = useState(0);
  const onLayout = useCallback((event: LayoutChangeEvent) => {
    setGrowth(Math.max(0, event.nativeEvent.layout.height - ACTION_BUTTON_MIN_HEIGHT));
  }, []);
  return { growth, onLayout };
}
