// Draws a ring, and a percentage under it, over the top edge of an entry card once enough trials are recorded.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { typography } from '../../../ground/theme/themeTokens';
import { EDGE_CIRCLE_SIZE, EdgeCircle, StatusRing } from './EdgeCircle';

export interface ScoreCircleFrameProps {
  /**
   * Governs the ring and the percentage together; the children are drawn either way.
   */
  readonly show: boolean;
  readonly accent: string;
  readonly icon: string;
  /**
   * Shown as it is given, so it must already hold its percent sign. Empty or missing leaves the
   * ring alone.
   */
  readonly percent?: string;
  readonly outerStyle?: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/**
 * The ring and the percentage are laid over the children without moving them, so showing them
 * causes no jump in the layout.
 */
export function ScoreCircleFrame({
  show,
  accent,
  icon,
  percent,
  outerStyle,
  children,
}: ScoreCircleFrameProps) {
  return (
    <View style={outerStyle}>
      {children}
      {show ? (
        <EdgeCircle>
          <StatusRing color={accent} icon={icon} />
        </EdgeCircle>
      ) : null}
      {show && percent ? <Text style={[styles.percent, { color: accent }]}>{percent}</Text> : null}
    </View>
  );
}

/**
 * Starts 18 below the top of the frame, just where the lower half of the circle ends.
 */
const styles = StyleSheet.create({
  percent: {
    ...typography.callout,
    position: 'absolute',
    top: EDGE_CIRCLE_SIZE / 2,
    left: 0,
    right: 0,
    zIndex: 1,
    fontWeight: '700',
    textAlign: 'center',
    pointerEvents: 'none',
  },
});
