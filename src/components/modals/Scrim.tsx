// The dimmed area over the whole window, which closes the sheet or panel above it when pressed. It shows no pressed look
// and never takes the keyboard's focus: with the keyboard, Escape closes.
import type { CSSProperties } from 'react';
import { Platform, Pressable, StyleSheet } from 'react-native';

export interface ScrimProps {
  readonly onPress: () => void;
  readonly color: string;
  /** Makes the scrim a button for assistive technology. */
  readonly label?: string;
}

export function Scrim({ onPress, color, label }: ScrimProps) {
  if (Platform.OS !== 'web') {
    const style = [StyleSheet.absoluteFill, { backgroundColor: color }];
    return (
      <Pressable accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={style} />
    );
  }
  // A page element of its own: the kit's pressables can always be focused, at least by the modal's focus trap.
  const accessibility = label ? { role: 'button', 'aria-label': label } : {};
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: see above
    <div {...accessibility} style={{ ...OVER_WINDOW, backgroundColor: color }} onClick={onPress} />
  );
}

const OVER_WINDOW: CSSProperties = { position: 'absolute', inset: 0 };
