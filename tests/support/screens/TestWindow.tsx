/*
 * Gives screens a fixed area of 480 by 900 without insets, so that they are drawn at once instead
 * of waiting for a measurement.
 */
import type { ReactNode } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';

const METRICS = {
  frame: { x: 0, y: 0, width: 480, height: 900 },
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
};

/** What screens expect around them: `render(<Screen />, { wrapper: TestWindow })`. */
export function TestWindow({ children }: { readonly children?: ReactNode }) {
  return <SafeAreaProvider initialMetrics={METRICS}>{children}</SafeAreaProvider>;
}
