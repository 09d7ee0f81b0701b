/*
 * Draws a letter in white at the centre of a filled circle. The palette comes in as a prop instead
 * of from a hook, and its primary colour fills the circle unless the caller names another. The
 * size sets the circle's radius and also picks the text style.
 */
import { StyleSheet, Text, View } from 'react-native';
import { type ThemePalette, typography } from '../../ground/theme/themeTokens';

export interface LetterBadgeProps {
  readonly letter: string;
  readonly theme: ThemePalette;
  readonly color?: string;
  readonly size?: number;
}

const DEFAULT_SIZE = 22;

/** A letter on a round badge, the mark of an ABC section. */
export function LetterBadge({ letter, theme, color = theme.primary, size = DEFAULT_SIZE }: LetterBadgeProps) {
  // The larger style starts just above the default: 22 keeps caption1, 23 gets subhead.
  const text = size > DEFAULT_SIZE ? typography.subhead : typography.caption1;
  return (
    <View
      style={[styles.badge, { width: size, height: size, borderRadius: size / 2, backgroundColor: color }]}
    >
      <Text style={[text, styles.letter]}>{letter}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  badge: { alignItems: 'center', justifyContent: 'center' },
  letter: { fontWeight: '700', color: '#FFFFFF' },
});
