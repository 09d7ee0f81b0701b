/*
 * Shows one label and value as a settings row, and makes the row pressable when the fact may be
 * handed on. A press ends either in the share sheet or in the clipboard followed by a toast. The
 * value leaves the app just as it was passed in, so any masking has to be done before the fact
 * gets here.
 */
import { Alert, Share, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { SelectableText } from '../../../components/display/SelectableText';
import { fieldRowStyles } from '../../../components/fields/fieldRowStyles';
import { usePalette } from '../../../components/hooks/usePalette';
import { useToast } from '../../../components/toasts/toastContext';
import { getClipboard } from '../../../ground/platform/openExternalUrl';
import { typography } from '../../../ground/theme/themeTokens';
import type { DiagnosticFact } from './readDiagnostics';

/** One fact. A shareable one goes to the system's share sheet as it is shown, or to the clipboard where there is none. */
export function DiagnosticsRow({ label, value, isShareable = false }: DiagnosticFact) {
  const palette = usePalette();
  const { showToast } = useToast();
  const content = (
    <>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        {isShareable ? `${label} (tap to copy)` : label}
      </Text>
      <SelectableText numberOfLines={1} style={[styles.value, { color: palette.text }]}>
        {value}
      </SelectableText>
    </>
  );
  const handOver = async () => {
    // The clipboard is only asked for where navigator has no share property. If there is no
    // clipboard either, the share call is still made.
    const clipboard = 'share' in navigator ? null : getClipboard();
    if (!clipboard) return share(label, value);
    clipboard.setString(value);
    showToast({ message: 'Copied to clipboard', variant: 'success' });
  };
  if (!isShareable) return <View style={fieldRowStyles.row}>{content}</View>;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${label}, tap to copy`}
      onPress={() => void handOver()}
      style={fieldRowStyles.row}
    >
      {content}
    </Touchable>
  );
}

/**
 * Turns a rejected share into an alert. The press handler drops its promise, so without the catch
 * the failure would go by unseen.
 */
async function share(label: string, message: string): Promise<void> {
  try {
    await Share.share({ message });
  } catch {
    Alert.alert('Share failed', `Could not share ${label}.`);
  }
}

const styles = StyleSheet.create({
  value: { ...typography.subhead, flexShrink: 1, textAlign: 'right' },
});
