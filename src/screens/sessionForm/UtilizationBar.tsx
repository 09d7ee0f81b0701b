// How much of a service's authorized time is used. A service without authorized time shows a full bar.
import { StyleSheet, View } from 'react-native';
import { LinearGradient } from '../../components/controls/LinearGradient';
import { usePalette } from '../../components/hooks/usePalette';
import { type ServiceUtilization, serviceUtilizationText } from '../../services/session/serviceUtilization';

export interface UtilizationBarProps {
  readonly utilization: ServiceUtilization;
  /** The fill of a little time, so that it can be seen. */
  readonly minimumPercent: number;
}

export function UtilizationBar({ utilization, minimumPercent }: UtilizationBarProps) {
  const { current, maximum } = utilization;
  const palette = usePalette();
  const fraction = maximum > 0 ? Math.min(1, current / maximum) : 1;
  return (
    <View
      accessibilityRole="progressbar"
      accessibilityLabel={serviceUtilizationText(current, maximum)}
      style={[styles.track, { backgroundColor: palette.controlFill }]}
    >
      {fraction > 0 ? (
        <LinearGradient
          colors={[palette.brandGradientStart, palette.brandGradientEnd]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={[styles.fill, { width: `${Math.max(minimumPercent, 100 * fraction)}%` }]}
        />
      ) : null}
    </View>
  );
}

const HEIGHT = 5;

const styles = StyleSheet.create({
  track: { height: HEIGHT, borderRadius: HEIGHT / 2, overflow: 'hidden' },
  fill: { height: HEIGHT, borderRadius: HEIGHT / 2 },
});
