// Rows of a virtualised list that together make a card.
import { StyleSheet, type ViewStyle } from 'react-native';
import { spacing, type ThemePalette } from '../../ground/theme/themeTokens';

const RADIUS = 12;

export const cardCorners = StyleSheet.create({
  top: { borderTopLeftRadius: RADIUS, borderTopRightRadius: RADIUS },
  bottom: { borderBottomLeftRadius: RADIUS, borderBottomRightRadius: RADIUS },
});

export interface CardPlace {
  readonly isFirst: boolean;
  readonly isLast: boolean;
}

/**
 * The last row is rounded below and the others get a separator instead. Of three rows, the first
 * has top corners and a line, the second only a line, the third only bottom corners. A single row
 * is first and last at once, so it is rounded all round and has no line.
 */
export function cardRowStyle(palette: ThemePalette, { isFirst, isLast }: CardPlace): ViewStyle[] {
  return [
    styles.row,
    { backgroundColor: palette.surface },
    ...(isFirst ? [cardCorners.top] : []),
    isLast ? cardCorners.bottom : { ...styles.separated, borderBottomColor: palette.separator },
  ];
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 50,
    marginHorizontal: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  separated: { borderBottomWidth: StyleSheet.hairlineWidth },
});
