// Two arrows that blink for a moment when the agenda opens, until the user swipes.
import { useEffect, useState } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { lightTheme } from '../../../ground/theme/themeTokens';

const BRIGHT = 0.35;
const FAINT = 0.15;
const FIRST_DELAY_MS = 800;
const SHOWN_MS = 2000;
const DISMISS_MS = 200;

export function SwipeHint({ isDismissed }: { readonly isDismissed: boolean }) {
  // Created once and kept, so that a new render doesn't restart the fading.
  const [opacity] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const fade = (toValue: number, duration: number) =>
      Animated.timing(opacity, { toValue, duration, useNativeDriver: false });
    // The cleanup of the earlier run has stopped the blinking by now, so this fade starts from
    // whatever opacity was reached and nothing else drives the value.
    if (isDismissed) {
      fade(0, DISMISS_MS).start();
      return undefined;
    }
    // Takes 800 + 500 + 4 * 600 + 2000 + 600 = 6300 ms in all. It ends at 0 and isn't repeated, so
    // the arrows stay mounted but can't be seen.
    const blinking = Animated.sequence([
      Animated.delay(FIRST_DELAY_MS),
      fade(BRIGHT, 500),
      fade(FAINT, 600),
      fade(BRIGHT, 600),
      fade(FAINT, 600),
      fade(BRIGHT, 600),
      Animated.delay(SHOWN_MS),
      fade(0, 600),
    ]);
    blinking.start();
    return () => blinking.stop();
  }, [isDismissed, opacity]);
  return (
    <>
      <Animated.View style={[styles.arrow, styles.left, { opacity }]}>
        <Icon name="chevron-back" size={22} color={lightTheme.textTertiary} />
      </Animated.View>
      <Animated.View style={[styles.arrow, styles.right, { opacity }]}>
        <Icon name="chevron-forward" size={22} color={lightTheme.textTertiary} />
      </Animated.View>
    </>
  );
}

/**
 * The arrows lie over the time grid and let touches through, even when visible.
 */
const styles = StyleSheet.create({
  arrow: { position: 'absolute', top: '40%', pointerEvents: 'none' },
  left: { left: 6 },
  right: { right: 6 },
});
