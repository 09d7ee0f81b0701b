/*
 * Draws a thin rounded bar with a coloured segment for each part whose amount is above zero. The
 * segments start from no width and grow by their amounts, so 3 and 1 share the space about three
 * to one. The colours come from partColor, which is exported so that other views of the parts can
 * match the bar.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { type ThemePalette, withAlpha } from '../../../ground/theme/themeTokens';
import { BILLABLE_PARTS, type BillablePart } from './billableSummary';

export const partColor = (part: BillablePart, theme: ThemePalette): string =>
  ({ submitted: theme.success, toSubmit: theme.primary, upcoming: theme.textTertiary })[part];

export interface BillableBarProps {
  readonly amounts: Readonly<Record<BillablePart, number>>;
  readonly theme: ThemePalette;
  /** Of the bar; its segments add the part. */
  readonly testID: string;
  readonly style?: StyleProp<ViewStyle>;
}

/** The parts by their share; a picture of what the texts say. */
export function BillableBar({ amounts, theme, testID, style }: BillableBarProps) {
  // When no amount is above zero, just the faint track remains.
  return (
    <View
      aria-hidden
      testID={testID}
      style={[styles.track, { backgroundColor: withAlpha(theme.textTertiary, 0.18) }, style]}
    >
      {BILLABLE_PARTS.filter((part) => amounts[part] > 0).map((part) => (
        <View
          key={part}
          testID={`${testID}-${part}`}
          style={{ flexGrow: amounts[part], flexBasis: 0, backgroundColor: partColor(part, theme) }}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  track: { flexDirection: 'row', gap: 1, height: 8, borderRadius: 4, overflow: 'hidden' },
});
