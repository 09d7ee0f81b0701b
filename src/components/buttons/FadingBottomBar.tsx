// Pins a screen's main action to the bottom edge above the scrolling content, which fades out under it.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { withAlpha } from '../../ground/theme/themeTokens';
import { LinearGradient } from '../display/LinearGradient';
import { usePalette } from '../hooks/usePalette';

export interface FadingBottomBarProps {
  readonly bottom?: number;
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  readonly backgroundColor?: string;
}

const FADE_HEIGHT = 24;

export function FadingBottomBar({ bottom = 0, children, style, backgroundColor }: FadingBottomBarProps) {
  const palette = usePalette();
  const color = backgroundColor ?? palette.background;
  return (
    <View style={[styles.bar, { bottom, backgroundColor: color }, style]}>
      <LinearGradient colors={[transparentColor(color), color]} style={styles.fade} />
      {children}
    </View>
  );
}

/** The colour at no opacity, so that a fade keeps its hue; a colour that cannot be read comes back unchanged. */
export function transparentColor(color: string): string {
  return withAlpha(color, 0);
}

const styles = StyleSheet.create({
  bar: { position: 'absolute', left: 0, right: 0, paddingHorizontal: 16, paddingTop: 8, paddingBottom: 16 },
  fade: {
    position: 'absolute',
    left: 0,
    right: 0,
    top: -FADE_HEIGHT,
    height: FADE_HEIGHT,
    pointerEvents: 'none',
  },
});
