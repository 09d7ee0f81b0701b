/*
 * Draws a row of chips, one for each entry of AGENDA_SPANS and in that order, and highlights the
 * one whose span equals the given value. It holds no state: a press reports the span, and the
 * highlight moves when the parent passes the new value back.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';
import { AGENDA_SPANS, type AgendaSpan } from './agendaSpans';

export interface AgendaSpanSelectorProps {
  readonly value: AgendaSpan;
  /**
   * Also called for a press on the chip that is already selected, with the value it has.
   */
  readonly onChange: (span: AgendaSpan) => void;
}

export function AgendaSpanSelector({ value, onChange }: AgendaSpanSelectorProps) {
  return (
    <View style={styles.row}>
      {AGENDA_SPANS.map(({ span, label }) => {
        const selected = span === value;
        return (
          <Touchable
            key={span}
            accessibilityRole="button"
            accessibilityLabel={label}
            accessibilityState={{ selected }}
            hitSlop={6}
            onPress={() => onChange(span)}
            style={[styles.chip, selected && styles.activeChip]}
          >
            <Text
              maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
              style={[styles.label, selected && styles.activeLabel]}
            >
              {label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * The chips are at least 32 high, and the hitSlop of 6 above and below brings the height to touch
 * to 32 + 6 + 6 = 44.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    justifyContent: 'center',
    gap: spacing.sm,
    paddingVertical: spacing.sm,
    backgroundColor: lightTheme.surface,
  },
  chip: {
    justifyContent: 'center',
    minHeight: 32,
    paddingHorizontal: spacing.smd,
    borderRadius: 16,
    backgroundColor: lightTheme.controlFill,
  },
  activeChip: { backgroundColor: lightTheme.primaryFillStrong },
  label: { ...typography.caption1, fontWeight: '600', color: lightTheme.text },
  activeLabel: { color: lightTheme.surface },
});
