// Space that the title-bar controls of a windowed iPad app take above the content; 0 everywhere else.
import { useSyncExternalStore } from 'react';
import { Dimensions, Platform } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { subscribeWindowSize } from './windowSize';

const WINDOW_CONTROLS_HEIGHT = 44;
const FIRST_WINDOWED_IPADOS = 26;

function currentInset(): number {
  if (Platform.OS !== 'ios' || !Platform.isPad) return 0;
  // `parseInt` keeps only the major version, so "26.1" counts as 26.
  if (Number.parseInt(String(Platform.Version), 10) < FIRST_WINDOWED_IPADOS) return 0;
  const window = Dimensions.get('window');
  const screen = Dimensions.get('screen');
  // Longer side is compared with longer and shorter with shorter, so orientation plays no part: a
  // 1366×1024 window on a 1024×1366 screen fills it, while 683×1024 does not and gets 44.
  const fillsScreen =
    Math.max(window.width, window.height) >= Math.max(screen.width, screen.height) &&
    Math.min(window.width, window.height) >= Math.min(screen.width, screen.height);
  return fillsScreen ? 0 : WINDOW_CONTROLS_HEIGHT;
}

export function useWindowControlsInset(): number {
  return useSyncExternalStore(subscribeWindowSize, currentInset, currentInset);
}

export function useTopInset(): number {
  // The larger one and not the sum, as both are measured from the top edge: 24 and 44 give 44.
  return Math.max(useSafeAreaInsets().top, useWindowControlsInset());
}
