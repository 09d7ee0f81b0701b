// Stands in place of a list: that it is empty, or why it can't be shown.
import { StyleSheet, Text, View } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';

export interface ListNoticeProps {
  /**
   * A name that `Icon` knows, drawn at 48.
   */
  readonly icon: string;
  readonly text: string;
  /** Below the text, smaller. */
  readonly detail?: string;
  /**
   * Changes colours only: the icon and the text take the two error colours, while `detail` stays
   * in the secondary text colour either way.
   */
  readonly isError?: boolean;
}

/**
 * The colours come from the app's palette, not from a surrounding list. An empty `detail` counts
 * as none, so no blank line adds a gap under the text.
 */
export function ListNotice({ icon, text, detail, isError = false }: ListNoticeProps) {
  const palette = usePalette();
  return (
    <View style={styles.notice}>
      <Icon name={icon} size={48} color={isError ? palette.error : palette.textTertiary} />
      <Text style={[styles.text, { color: isError ? palette.errorTextStrong : palette.textSecondary }]}>
        {text}
      </Text>
      {detail ? <Text style={[styles.detail, { color: palette.textSecondary }]}>{detail}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { alignItems: 'center', gap: spacing.sm, padding: spacing.xl },
  text: { ...typography.body, textAlign: 'center' },
  detail: { ...typography.caption1, textAlign: 'center' },
});
