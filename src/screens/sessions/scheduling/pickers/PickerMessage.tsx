// Stands in place of a picker's list.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

export interface PickerMessageProps {
  readonly icon: string;
  readonly title: string;
  /**
   * An empty string counts as none: no Text is rendered for it, so the column gets no extra gap.
   */
  readonly body?: string;
  /**
   * Comes last in the same centred column, below the texts; PickerListStatus puts its retry button
   * here.
   */
  readonly children?: ReactNode;
}

export function PickerMessage({ icon, title, body, children }: PickerMessageProps) {
  const palette = usePalette();
  return (
    <View style={styles.message}>
      <Icon name={icon} size={40} color={palette.textTertiary} />
      <Text style={[styles.text, typography.headline, { color: palette.text }]}>{title}</Text>
      {body ? (
        <Text style={[styles.text, typography.subhead, { color: palette.textSecondary }]}>{body}</Text>
      ) : null}
      {children}
    </View>
  );
}

/**
 * The flex of the message makes it fill the height its parent leaves, which is what lets
 * justifyContent centre it vertically.
 */
const styles = StyleSheet.create({
  message: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.smd,
    padding: spacing.lg,
  },
  text: { textAlign: 'center' },
});
