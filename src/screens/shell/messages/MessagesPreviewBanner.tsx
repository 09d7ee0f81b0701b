/*
 * Draws a strip tinted in the theme's warning colour, with a flag marker, an icon and a fixed
 * text. It takes no props and holds no state, so its look follows the palette from
 * useMessagesTheme alone.
 */
import { StyleSheet, Text, View } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { useMessagesTheme } from './useMessagesTheme';

/** Says on every screen of the preview that nothing is real. */
export function MessagesPreviewBanner() {
  const { palette } = useMessagesTheme();
  return (
    <View
      testID="messages-preview-banner"
      style={[styles.strip, { backgroundColor: withAlpha(palette.warning, 0.14) }]}
    >
      <LocalFlagMarker flag="enableMessagesPreview" />
      <Icon name="flask-outline" size={14} color={palette.warning} />
      <Text style={[styles.text, { color: palette.text }]}>
        Preview · sample conversations · nothing you type is sent
      </Text>
    </View>
  );
}

/**
 * flexShrink lets the text wrap within the row; with React Native's default of 0 a long line could
 * run past the strip's edge.
 */
const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  text: { ...typography.caption1, flexShrink: 1 },
});
