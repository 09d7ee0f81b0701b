// Draws one screen as the window does, for component tests.
import { act, render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';

const METRICS = {
  frame: { x: 0, y: 0, width: 1280, height: 820 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

export async function renderScreen(screen: ReactElement): Promise<void> {
  await act(async () => void render(<SafeAreaProvider initialMetrics={METRICS}>{screen}</SafeAreaProvider>));
}
