// A labelled text of the instructions.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface TextBlockProps {
  readonly label?: string;
  readonly value: string | null | undefined;
  /** Stands for a text that is missing or empty. */
  readonly fallback?: string;
  /** Shows the text exactly as it was written. */
  readonly keepWhitespace?: boolean;
}

export function TextBlock({ label, value, fallback = 'None', keepWhitespace = false }: TextBlockProps) {
  const { text } = usePalette();
  const shown = keepWhitespace ? value : value?.trim();
  return (
    <View style={styles.block}>
      {label ? <Text style={[styles.label, { color: text }]}>{label}</Text> : null}
      <Text selectable style={[typography.subhead, { color: text }]}>
        {shown || fallback}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: spacing.xs, padding: spacing.md },
  label: { ...typography.subhead, fontWeight: '700' },
});
