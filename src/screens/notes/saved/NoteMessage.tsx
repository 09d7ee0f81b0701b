/*
 * Shows an icon above a short centred text, both in subdued palette colours.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/** Says why there is no note to show. */
export function NoteMessage({ icon, text }: { readonly icon: string; readonly text: string }) {
  const palette = usePalette();
  return (
    <View style={styles.message}>
      <Icon name={icon} size={48} color={palette.textTertiary} />
      <Text style={[styles.text, { color: palette.textSecondary }]}>{text}</Text>
    </View>
  );
}

/**
 * flexGrow centres the message in the height its parent leaves free, so the parent has to grow
 * too, as the containers in SavedNote do. The text stops at 420 wide to stay readable.
 */
const styles = StyleSheet.create({
  message: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    padding: spacing.xl,
  },
  text: { ...typography.body, maxWidth: 420, textAlign: 'center' },
});
