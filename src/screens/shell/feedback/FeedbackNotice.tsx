/*
 * Draws one row with an icon beside a label and a hint; the texts take their colours from the
 * palette, while the caller picks the icon's colour to suit the occasion.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface FeedbackNoticeProps {
  readonly testID: string;
  readonly icon: string;
  readonly iconColor: string;
  readonly label: string;
  readonly hint: string;
}

export function FeedbackNotice({ testID, icon, iconColor, label, hint }: FeedbackNoticeProps) {
  const palette = usePalette();
  return (
    <View testID={testID} style={styles.row}>
      <Icon name={icon} size={20} color={iconColor} />
      <View style={styles.texts}>
        <Text style={[typography.callout, { color: palette.text }]}>{label}</Text>
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>{hint}</Text>
      </View>
    </View>
  );
}

/**
 * The texts take the width the icon leaves, so a long hint wraps inside the row instead of running
 * past its edge.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: spacing.sm },
  texts: { flex: 1 },
});
