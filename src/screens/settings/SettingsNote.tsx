/*
 * Draws one muted line of text, taking its colour from the current palette at render and its size
 * and spacing from the fixed theme tokens, with a test id if one is given.
 */
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { spacing, typography } from '../../ground/theme/themeTokens';

/** A line of explanation between the cards of a settings screen. */
export function SettingsNote({ text, testID }: { readonly text: string; readonly testID?: string }) {
  const palette = usePalette();
  return (
    <Text testID={testID} style={[styles.note, { color: palette.textSecondary }]}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  note: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
