import { type ReactNode, useEffect, useRef } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

export interface SlideInPanelProps {
  readonly width: number;
  /** Background colour and colour of the left border. */
  readonly surfaceStyle?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}

const SLIDE_MS = 220;

/** A panel on the right edge of the window that slides in as it mounts. */
export function SlideInPanel({ width, surfaceStyle, children }: SlideInPanelProps) {
  const shift = useRef(new Animated.Value(width)).current;
  useEffect(() => {
    const slide = Animated.timing(shift, {
      toValue: 0,
      duration: SLIDE_MS,
      easing: Easing.out(Easing.cubic),
      useNativeDriver: false,
    });
    slide.start();
    return () => slide.stop();
  }, [shift]);
  return (
    <Animated.View style={[styles.panel, { width, transform: [{ translateX: shift }] }, surfaceStyle]}>
      {children}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  panel: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    borderLeftWidth: StyleSheet.hairlineWidth,
    boxShadow: '-6px 0px 18px rgba(0, 0, 0, 0.18)',
    overflow: 'hidden',
  },
});
