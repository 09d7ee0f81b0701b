// The hooks by which screens choose between their phone and desktop forms and size their columns.
import { useMemo, useSyncExternalStore } from 'react';
import { useWindowDimensions, type ViewStyle } from 'react-native';
import {
  contentWidthFor,
  DESKTOP_BREAKPOINT,
  IS_TABLET_LAYOUT,
  type ModalPanelLayout,
  modalPanelLayout,
  NARROW_MAX_WIDTH,
  READABLE_MAX_WIDTH,
  WIDE_DESKTOP_BREAKPOINT,
} from '../../ground/theme/layoutConstants';
import {
  isLargeFontScale,
  isLowWindow,
  subscribeWindowSize,
  windowFontScale,
  windowWidth,
} from './windowSize';

/**
 * One shared object, so the hook below hands out the same reference at each render and a memoised
 * child sees no new style.
 */
export const NARROW_COLUMN_STYLE: ViewStyle = {
  width: '100%',
  maxWidth: NARROW_MAX_WIDTH,
  alignSelf: 'center',
};
export const READABLE_COLUMN_STYLE: ViewStyle = {
  width: '100%',
  maxWidth: READABLE_MAX_WIDTH,
  alignSelf: 'center',
};

/**
 * The snapshot is a boolean, and React compares snapshots by identity: a window dragged wider
 * without crossing the breakpoint re-renders nothing. A snapshot that built a new object at each
 * call would re-render without end.
 */
const isDesktopNow = () => IS_TABLET_LAYOUT && windowWidth() >= DESKTOP_BREAKPOINT;
const isWideDesktopNow = () => IS_TABLET_LAYOUT && windowWidth() >= WIDE_DESKTOP_BREAKPOINT;

export function useIsDesktop(): boolean {
  return useSyncExternalStore(subscribeWindowSize, isDesktopNow, isDesktopNow);
}

export function useIsWideDesktop(): boolean {
  return useSyncExternalStore(subscribeWindowSize, isWideDesktopNow, isWideDesktopNow);
}

export function useFontScale(): number {
  return useSyncExternalStore(subscribeWindowSize, windowFontScale, windowFontScale);
}

/** Rows stack their value under their label then. */
export function useIsLargeFontScale(): boolean {
  return useSyncExternalStore(subscribeWindowSize, isLargeFontScale, isLargeFontScale);
}

/** What otherwise stays in sight then scrolls with the page, or gives way. */
export function useIsLowWindow(): boolean {
  return useSyncExternalStore(subscribeWindowSize, isLowWindow, isLowWindow);
}

/**
 * Unlike the hooks above it re-renders at each change of the window's width, since the result
 * depends on the width itself and not only on the side of the breakpoint.
 */
export function useContentWidth(): number {
  const { width } = useWindowDimensions();
  return contentWidthFor(width, useIsDesktop());
}

export function useModalPanelLayout(maxWidth?: number): ModalPanelLayout {
  const isDesktop = useIsDesktop();
  // Keeps the same layout object until the form or `maxWidth` changes, so it can stand in
  // dependency lists and memoised props.
  return useMemo(() => modalPanelLayout(isDesktop, maxWidth), [isDesktop, maxWidth]);
}

/**
 * Null adds no style, so in the phone form the column keeps the width that its parent gives it.
 */
export function useNarrowColumnStyle(): ViewStyle | null {
  return useIsDesktop() ? NARROW_COLUMN_STYLE : null;
}

export function useReadableColumnStyle(): ViewStyle | null {
  return useIsDesktop() ? READABLE_COLUMN_STYLE : null;
}
