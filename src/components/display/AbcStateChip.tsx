// Says whether an ABC observation of a behaviour is being collected or waits for review.
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, typography, withAlpha } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';

export type AbcBehaviorState = 'none' | 'collecting' | 'pending-review';

/** The spoken form is what the row with the chip adds to its own label, after a comma. */
export const ABC_STATE_LABELS: Readonly<
  Record<Exclude<AbcBehaviorState, 'none'>, { readonly label: string; readonly spoken: string }>
> = {
  collecting: { label: 'ABC', spoken: 'collecting ABC' },
  'pending-review': { label: 'Pending review', spoken: 'pending review' },
};

const FILL_ALPHA = 0x24 / 0xff;

export function AbcStateChip({ state }: { readonly state: AbcBehaviorState }) {
  const palette = usePalette();
  if (state === 'none') return null;
  const { label } = ABC_STATE_LABELS[state];
  const [tint, color] =
    state === 'collecting'
      ? [palette.primary, palette.primaryTextStrong]
      : [palette.warning, palette.warningTextOnTint];
  return (
    <View
      role="img"
      accessibilityLabel={label}
      style={[styles.pill, { backgroundColor: withAlpha(tint, FILL_ALPHA) }]}
    >
      <Text style={[styles.label, { color }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    alignSelf: 'center',
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: borderRadius.round,
  },
  label: { ...typography.caption2, fontWeight: '600' },
});
