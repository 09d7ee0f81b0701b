/*
 * Draws one part as a chip: a dot, the label, the hours and the number of sessions. The look
 * decides the colours and weight of the face, which is built once and then wrapped either in a
 * button or, without onPress, in a view with the role of an image. Both wrappers have the same
 * testID and spoken label.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { partColor } from './BillableBar';
import { BILLABLE_PART_LABELS, type BillablePart, type BillableShare } from './billableSummary';
import { partLabel } from './billableTexts';

export interface BillablePartChipProps {
  readonly part: BillablePart;
  readonly share: BillableShare;
  readonly theme: ThemePalette;
  /** Dimmed: another part is selected. */
  readonly look: 'plain' | 'selected' | 'dimmed';
  /** Without it the chip only tells. */
  readonly onPress?: () => void;
}

export function BillablePartChip({ part, share, theme, look, onPress }: BillablePartChipProps) {
  const testID = `sessions-billable-part-${part}`;
  const isDimmed = look === 'dimmed';
  // A selected chip swaps the colours: the text takes the surface colour and the fill below takes
  // the text colour.
  const color = { plain: theme.text, selected: theme.surface, dimmed: withAlpha(theme.textSecondary, 0.75) }[
    look
  ];
  const fill = look === 'selected' ? theme.text : withAlpha(theme.textTertiary, 0.12);
  // The dot has the colour of the part's segment in the bar, so the chips serve as its legend.
  // Dimming fades the dot and drops the bold hours.
  const face = (
    <View testID={`${testID}-face`} style={[styles.face, { backgroundColor: fill }]}>
      <View
        testID={`${testID}-dot`}
        style={[styles.dot, { backgroundColor: partColor(part, theme), opacity: isDimmed ? 0.35 : 1 }]}
      />
      <Text
        testID={`${testID}-text`}
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.caption1, { color }]}
      >
        {`${BILLABLE_PART_LABELS[part]} `}
        <Text testID={`${testID}-hours`} style={!isDimmed && styles.bold}>{`${share.hours}h`}</Text>
        {` · ${share.sessions}`}
      </Text>
    </View>
  );
  // Spoken in place of the short text on the face, such as "3h · 2".
  const label = partLabel(part, share);
  return onPress ? (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected: look === 'selected' }}
      hitSlop={4}
      onPress={onPress}
    >
      {face}
    </Touchable>
  ) : (
    <View testID={testID} role="img" accessibilityLabel={label}>
      {face}
    </View>
  );
}

const styles = StyleSheet.create({
  face: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingHorizontal: 10,
    borderRadius: 16,
  },
  dot: { width: 8, height: 8, borderRadius: 4 },
  bold: { fontWeight: '700' },
});
