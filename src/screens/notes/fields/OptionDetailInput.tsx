// What a clinician adds to a chosen option that asks for a detail.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { NoteTextBox } from '../controls/NoteTextBox';
import { OPTION_MARK_SIZE } from './OptionRow';

export interface OptionDetailInputProps {
  /** Of the option. */
  readonly label: string;
  readonly value: string;
  /** Gets nothing when the text was cleared. Without it the detail is only shown. */
  readonly onChange?: (text: string | undefined) => void;
}

export function OptionDetailInput({ label, value, onChange }: OptionDetailInputProps) {
  const palette = usePalette();
  const markSize = useIsDesktop() ? OPTION_MARK_SIZE.desktop : OPTION_MARK_SIZE.phone;
  if (!onChange && !value.trim()) return null;
  return (
    <View style={[styles.detail, { paddingLeft: markSize + spacing.smd }]}>
      {onChange ? (
        <NoteTextBox
          isOneLine
          value={value}
          onChangeText={(text) => onChange(text || undefined)}
          placeholder="Add detail (optional)"
          accessibilityLabel={`${label} detail`}
        />
      ) : (
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>{value.trim()}</Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ detail: { paddingBottom: spacing.sm } });
