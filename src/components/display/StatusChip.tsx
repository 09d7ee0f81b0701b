/*
 * Shows a label on a tinted pill, led by a dot or, while busy, by a spinner. The accent colours
 * the fill, the dot and the spinner directly, while the text gets a colour worked out from the
 * accent and the palette of the toolbar's scheme. Assistive technology meets the pill as one image
 * with a single name.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { colors } from '../../ground/theme/themeTokens';
import { useToolbarScheme } from '../headers/toolbarContext';
import { readableStatusColor } from '../icons/sessionStatusDisplay';
import { Spinner } from './Spinner';

export interface StatusChipProps {
  readonly label: string;
  /** Six hexadecimal digits. */
  readonly accent: string;
  readonly small?: boolean;
  /**
   * Replaces the label after "Status: " in the accessible name; the visible text stays the label.
   */
  readonly spokenLabel?: string;
  readonly busy?: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

/** About a tenth of the accent's strength. */
const FILL_ALPHA = '1A';

/** A coloured status pill, as it stands in the desktop page toolbar. */
export function StatusChip({
  label,
  accent,
  small = false,
  spokenLabel,
  busy = false,
  style,
}: StatusChipProps) {
  const color = readableStatusColor(accent, colors[useToolbarScheme()]);
  // The fill appends two alpha digits to the accent, so "#336699" becomes "#3366991A". A colour
  // name or a three-digit form would give no valid colour.
  return (
    <View
      role="img"
      accessibilityLabel={`Status: ${spokenLabel ?? label}`}
      style={[styles.pill, small && styles.smallPill, { backgroundColor: `${accent}${FILL_ALPHA}` }, style]}
    >
      {busy ? (
        <Spinner size="small" color={accent} style={styles.spinner} />
      ) : (
        <View style={[styles.dot, { backgroundColor: accent }]} />
      )}
      <Text numberOfLines={1} style={[styles.label, small && styles.smallLabel, { color }]}>
        {label}
      </Text>
    </View>
  );
}

/**
 * A transform doesn't change the room an element takes. The small spinner of 20 is drawn at 11,
 * and its margin of -4 on each side cuts its room to 12, closer to the dot's 7.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    height: 24,
    paddingHorizontal: 10,
    borderRadius: 100,
  },
  smallPill: { gap: 5, height: 20, paddingHorizontal: 8 },
  dot: { width: 7, height: 7, borderRadius: 3.5 },
  spinner: { transform: [{ scale: 0.55 }], margin: -4 },
  label: { fontSize: 12, lineHeight: 16, fontWeight: '600', flexShrink: 1 },
  smallLabel: { fontSize: 11, lineHeight: 14 },
});
