// A row of buttons that share one outline, for answers that exclude each other.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface AnswerSegment {
  readonly key: string;
  readonly label: string;
  readonly accessibilityLabel: string;
  readonly onPress: () => void;
  readonly backgroundColor: string;
  readonly color: string;
}

export function AnswerBar({ segments }: { readonly segments: readonly AnswerSegment[] }) {
  const { surface } = usePalette();
  return (
    <View style={styles.bar}>
      {segments.map(({ key, label, accessibilityLabel, onPress, backgroundColor, color }, index) => (
        <Touchable
          key={key}
          accessibilityRole="button"
          accessibilityLabel={accessibilityLabel}
          onPress={onPress}
          style={[
            styles.segment,
            { backgroundColor },
            index > 0 && { borderLeftWidth: 1, borderColor: surface },
          ]}
        >
          <Text
            adjustsFontSizeToFit
            minimumFontScale={0.7}
            numberOfLines={label.includes(' ') ? 2 : 1}
            style={[styles.label, { color }]}
          >
            {label}
          </Text>
        </Touchable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flex: 1, flexDirection: 'row', borderRadius: 12, overflow: 'hidden' },
  segment: {
    flex: 1,
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.xs,
  },
  label: { ...typography.title3, fontSize: 19, fontWeight: '700', textAlign: 'center' },
});
