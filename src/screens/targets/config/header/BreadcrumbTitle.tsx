import type { StyleProp, ViewStyle } from 'react-native';
import { StyleSheet, View } from 'react-native';
import { SelectableText } from '../../../../components/display/SelectableText';
import { spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';

export interface BreadcrumbTitleProps {
  readonly path?: string | null;
  readonly title?: string | null;
  readonly theme: ThemePalette;
  readonly style?: StyleProp<ViewStyle>;
}

/** What a screen is about, below the path that leads there. */
export function BreadcrumbTitle({ path, title, theme, style }: BreadcrumbTitleProps) {
  if (!path && !title) return null;
  return (
    <View style={[styles.block, style]}>
      {path ? (
        <SelectableText numberOfLines={1} style={[typography.caption1, { color: theme.textSecondary }]}>
          {path}
        </SelectableText>
      ) : null}
      {title ? (
        <SelectableText numberOfLines={1} style={[typography.headline, { color: theme.text }]}>
          {title}
        </SelectableText>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 2, paddingVertical: spacing.xs },
});
