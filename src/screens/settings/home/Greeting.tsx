// Greets the user. Seven quick presses open the diagnostics, which support asks for.
import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useEffect, useRef } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SettingsParams } from '../../../routes/routes';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

const PRESSES = 7;
/**
 * The longest pause allowed between two presses, not the time for all of them.
 */
const PAUSE_MS = 2000;

/**
 * The full opacity on press gives no visible hint that the greeting can be pressed. Without a
 * first name the greeting is a bare "Hello" for screen readers.
 */
export function Greeting() {
  const navigation = useNavigation<NavigationProp<SettingsParams>>();
  const firstName = useAuthStore((state) => state.userFirstName) ?? '';
  const palette = usePalette();
  const countPress = useQuickPresses(() => navigation.navigate('Diagnostics'));
  return (
    <Touchable
      activeOpacity={1}
      accessibilityRole="button"
      accessibilityLabel={firstName ? `Hello ${firstName}` : 'Hello'}
      onPress={countPress}
      style={styles.greeting}
    >
      <Text style={[styles.text, { color: palette.text }]}>
        {'Hello '}
        <Text style={styles.name}>{firstName}</Text>!
      </Text>
    </Touchable>
  );
}

/**
 * Counts in a ref, so presses cause no render. Each one restarts the pause, so seven presses with
 * gaps of 1.5 seconds count although they take 9 seconds in all.
 */
function useQuickPresses(onEnough: () => void): () => void {
  const count = useRef(0);
  const reset = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Stops a waiting reset when the greeting is unmounted.
  useEffect(() => () => clearTimeout(reset.current), []);
  return () => {
    clearTimeout(reset.current);
    count.current += 1;
    // The count returns to 0 before the callback, so opening it again takes seven new presses. No
    // timer is left, as the old one was cleared above.
    if (count.current === PRESSES) {
      count.current = 0;
      onEnough();
      return;
    }
    reset.current = setTimeout(() => {
      count.current = 0;
    }, PAUSE_MS);
  };
}

const styles = StyleSheet.create({
  greeting: { paddingHorizontal: spacing.lg, paddingVertical: spacing.md },
  text: { ...typography.title2, fontWeight: '400' },
  name: { fontWeight: '700' },
});
