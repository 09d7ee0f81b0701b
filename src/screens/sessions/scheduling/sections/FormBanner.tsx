/*
 * Draws a tinted box with an icon and a text for each message, or nothing when the list is empty.
 * The tone picks text colour, background and accessibility role together, so a warning is
 * announced as an alert and an info as a status. The component keeps no state: what it shows
 * follows from its props and the palette.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';

export interface FormBannerProps {
  readonly icon: string;
  /**
   * Each text is also the React key of its line, so the texts in one list have to differ.
   */
  readonly messages: readonly string[];
  readonly tone: 'warning' | 'info';
  readonly testID?: string;
}

/** Tells something about the form, a line for each message; nothing without one. */
export function FormBanner({ icon, messages, tone, testID }: FormBannerProps) {
  const palette = usePalette();
  // Stays below the palette hook, as hooks must run in the same order on each render, with or
  // without messages.
  if (messages.length === 0) return null;
  const isWarning = tone === 'warning';
  const color = isWarning ? palette.warningTextOnTint : palette.infoTintText;
  const backgroundColor = isWarning ? palette.warningBackgroundSoft : palette.infoTint;
  return (
    <View testID={testID} role={isWarning ? 'alert' : 'status'} style={[styles.banner, { backgroundColor }]}>
      {messages.map((message) => (
        <View key={message} style={styles.line}>
          <Icon name={icon} size={18} color={color} />
          <Text style={[styles.text, { color }]}>{message}</Text>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.smd,
    borderRadius: borderRadius.smd,
  },
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: spacing.sm },
  text: { ...typography.footnote, flex: 1 },
});
