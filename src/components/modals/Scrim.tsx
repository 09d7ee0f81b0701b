// The dimmed area around a sheet or panel, which closes it when pressed. It shows no pressed look and never takes the
// keyboard's focus: with the keyboard, Escape closes.
import type { CSSProperties } from 'react';
import { Platform, Pressable, StyleSheet } from 'react-native';

export interface ScrimProps {
  readonly onPress: () => void;
  /** Makes the scrim a button for assistive technology. */
  readonly label?: string;
  /** Lies over the whole window, or takes the free space beside a sheet. */
  readonly layout: 'window' | 'fill';
  readonly color?: string;
}

export function Scrim({ onPress, label, layout, color }: ScrimProps) {
  if (Platform.OS !== 'web') {
    const style = [layout === 'window' ? StyleSheet.absoluteFill : { flex: 1 }, { backgroundColor: color }];
    return (
      <Pressable accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={style} />
    );
  }
  // A page element of its own: the kit's pressables can always be focused, at least by the modal's focus trap.
  const style = { ...(layout === 'window' ? OVER_WINDOW : FREE_SPACE), backgroundColor: color };
  return label ? (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents lint/a11y/useSemanticElements: see above
    <div role="button" aria-label={label} style={style} onClick={onPress} />
  ) : (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape closes, too
    <div style={style} onClick={onPress} />
  );
}

const OVER_WINDOW: CSSProperties = { position: 'absolute', inset: 0 };
const FREE_SPACE: CSSProperties = { flex: '1 1 0', alignSelf: 'stretch', minHeight: 0 };
