// The window's size and font scale as an external store: hooks subscribe here and read a snapshot, so a
// component re-renders only when the value it reads changes.
import { Dimensions } from 'react-native';
import { HEADER_MAX_FONT_SCALE } from '../../ground/theme/layoutConstants';

const DEFAULT_FONT_SCALE_LIMIT = 1.04;
/** No window is as low as this at its natural size. */
const LOW_WINDOW_HEIGHT = 440;

export function subscribeWindowSize(listener: () => void): () => void {
  const subscription = Dimensions.addEventListener('change', listener);
  return () => subscription.remove();
}

export function windowWidth(): number {
  return Dimensions.get('window').width;
}

/** In an enlarged page little fits between fixed edges. */
export function isLowWindow(): boolean {
  // Of the whole page, and not of what an on-screen keyboard leaves of it: the field that is typed into would move away.
  const height = globalThis.document?.documentElement.clientHeight ?? Dimensions.get('window').height;
  return height > 0 && height < LOW_WINDOW_HEIGHT;
}

export function windowFontScale(): number {
  return Dimensions.get('window').fontScale;
}

/** Compact layouts are switched off once the user has enlarged the text. For callers outside this program. */
export function isDefaultFontScale(): boolean {
  return windowFontScale() <= DEFAULT_FONT_SCALE_LIMIT;
}

export function isLargeFontScale(): boolean {
  return windowFontScale() > HEADER_MAX_FONT_SCALE;
}
