/*
 * Draws one figure of a report as a box with a label, a value and an optional caption, and joins
 * them into one spoken label such as "OBSERVATIONS: 7, Last 30 days". The variant picks the type
 * size. The row style is exported from here too, so that a parent can lay the tiles out side by
 * side.
 */
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';

export interface AbcStatTileProps {
  readonly label: string;
  readonly value: string;
  /**
   * An empty caption counts as none: neither its line nor its comma in the spoken label appears.
   */
  readonly caption?: string;
  /** A large number, or the name of an option. */
  readonly variant: 'count' | 'option';
  /**
   * Applies to the option variant; a count is drawn in the theme's text colour whatever is passed
   * here.
   */
  readonly valueColor?: string;
  readonly testID?: string;
  readonly theme: ThemePalette;
}

/** One figure of a report. Tiles stand side by side and wrap. */
export function AbcStatTile(props: AbcStatTileProps) {
  // The default also covers a valueColor passed as undefined, which the report does for tiles
  // without a kind.
  const { label, value, caption, variant, theme, valueColor = theme.text } = props;
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`${label}: ${value}${caption ? `, ${caption}` : ''}`}
      testID={props.testID}
      style={[styles.tile, { backgroundColor: theme.surface }]}
    >
      <Text style={[styles.label, { color: theme.textTertiaryStronger }]}>{label}</Text>
      {variant === 'count' ? (
        <Text numberOfLines={1} style={[typography.largeTitle, { color: theme.text }]}>
          {value}
        </Text>
      ) : (
        <Text style={[typography.headline, { color: valueColor }]}>{value}</Text>
      )}
      {caption ? (
        <Text style={[typography.caption1, { color: theme.textTertiaryStronger }]}>{caption}</Text>
      ) : null}
    </View>
  );
}

export const tileRowStyle = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm, marginHorizontal: spacing.md },
}).row;

const styles = StyleSheet.create({
  // Two fit beside each other on the narrowest window.
  tile: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 130,
    minWidth: 0,
    gap: 2,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderRadius: borderRadius.smd,
  },
  label: { ...typography.caption2, fontWeight: '600', letterSpacing: 0.5 },
});
