/*
 * Draws a row of thin gradient bars, evenly spread and standing on a common base line. It takes no
 * touches and is hidden from assistive technology.
 */
import { StyleSheet, View } from 'react-native';
import { LinearGradient } from '../../../components/display/LinearGradient';
import { lightTheme } from '../../../ground/theme/themeTokens';

/**
 * The band is 80 high and the tallest bar 76, so a larger value than 80 would stick out at the
 * top. Heights repeat, which is why the bars are keyed by index; the list never changes order.
 */
const BAR_HEIGHTS = [
  37, 45, 60.4, 76, 45, 36.8, 75.7, 45, 75.7, 44.6, 36.8, 45, 60.1, 75.7, 45, 36.8, 75.7, 45, 75.7, 44.6,
];
const BRAND = [lightTheme.brandGradientStart, lightTheme.brandGradientEnd];

/** Decoration at the foot of the sign-in screen. */
export function LoginWaveform() {
  return (
    <View testID="login-waveform" aria-hidden style={styles.band}>
      {BAR_HEIGHTS.map((height, index) => (
        <LinearGradient key={index} colors={BRAND} style={[styles.bar, { height }]} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  band: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    justifyContent: 'space-evenly',
    height: 80,
    marginTop: 24,
    pointerEvents: 'none',
  },
  bar: { width: 3, borderTopLeftRadius: 1.5, borderTopRightRadius: 1.5 },
});
