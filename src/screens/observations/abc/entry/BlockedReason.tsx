import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { typography } from '../../../../ground/theme/themeTokens';
import { ABC_SAVE_BLOCKED_REASON_ID } from '../../../../shared/observations/abcObservationEntry';

/** Tells, and announces, why the observation can't be saved yet. Keeps its line: else the choices moved with the first one. */
export function BlockedReason({ reason }: { readonly reason: string | null }) {
  const palette = usePalette();
  return (
    <View aria-live="polite" style={styles.line}>
      {reason ? (
        <Text
          id={ABC_SAVE_BLOCKED_REASON_ID}
          testID={ABC_SAVE_BLOCKED_REASON_ID}
          style={[styles.reason, { color: palette.textSecondary }]}
        >
          {reason}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { minHeight: typography.subhead.lineHeight },
  reason: { ...typography.subhead, textAlign: 'center' },
});
