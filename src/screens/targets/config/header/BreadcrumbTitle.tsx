/*
 * Draws a title with the path to it in smaller text above. BreadcrumbTitle is the plain block;
 * BreadcrumbAboveCards wraps it in the area above the cards and gives it the width of the readable
 * column. The path is cut to one line, while a long title may wrap.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { SelectableText } from '../../../../components/display/SelectableText';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../../ground/theme/layoutConstants';
import { spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';

export interface BreadcrumbTitleProps {
  readonly path?: string | null;
  readonly title?: string | null;
  readonly theme: ThemePalette;
  readonly style?: StyleProp<ViewStyle>;
}

/** What a screen is about, below the path that leads there. */
export function BreadcrumbTitle({ path, title, theme, style }: BreadcrumbTitleProps) {
  // An empty string counts as missing, here and for each of the two lines below.
  if (!path && !title) return null;
  return (
    <View style={[styles.block, style]}>
      {path ? (
        <SelectableText numberOfLines={1} style={[typography.caption1, { color: theme.textSecondary }]}>
          {path}
        </SelectableText>
      ) : null}
      {title ? (
        <SelectableText style={[typography.headline, { color: theme.text }]}>{title}</SelectableText>
      ) : null}
    </View>
  );
}

/** Fixed above the cards that scroll, and in line with them. */
export function BreadcrumbAboveCards({ style, ...props }: BreadcrumbTitleProps) {
  // The caller's style goes to the outer area. The block inside gets the column style and the side
  // padding instead, so a style passed in can't replace them.
  const readableColumn = useReadableColumnStyle();
  return (
    <View style={[ABOVE_CARD_AREA_STYLE, style]}>
      <BreadcrumbTitle {...props} style={[styles.aboveCards, readableColumn]} />
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 2, paddingVertical: spacing.xs },
  aboveCards: { paddingHorizontal: spacing.md },
});
