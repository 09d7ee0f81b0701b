// A thin bar that the brand gradient fills from the left.
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../hooks/usePalette';
import { LinearGradient } from './LinearGradient';

export interface GradientTrackProps {
  /** Nothing is filled at 0. */
  readonly percent: number;
  readonly accessibilityLabel: string;
}

/**
 * Half of it, 2.5, is the radius of both the track and the fill, which makes their ends round.
 */
const HEIGHT = 5;

/**
 * The fill's width is a share of the track's width, and the track's hidden overflow cuts off what
 * goes beyond 100. The gradient spans the fill and not the track, so the end colour shows at the
 * tip of the fill at 30 just as at 100.
 */
export function GradientTrack({ percent, accessibilityLabel }: GradientTrackProps) {
  const palette = usePalette();
  return (
    <View
      accessibilityRole="progressbar"
      accessibilityLabel={accessibilityLabel}
      style={[styles.track, { backgroundColor: palette.controlFill }]}
    >
      {percent > 0 ? (
        <LinearGradient
          colors={[palette.brandGradientStart, palette.brandGradientEnd]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={[styles.fill, { width: `${percent}%` }]}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  track: { height: HEIGHT, borderRadius: HEIGHT / 2, overflow: 'hidden' },
  fill: { height: HEIGHT, borderRadius: HEIGHT / 2 },
});
