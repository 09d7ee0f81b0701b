// The rounded card that stacks list rows with inset separators and tells the rows which palette to draw with.
import { Children, createContext, Fragment, type ReactNode, useContext } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { lightTheme, spacing, type ThemePalette } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import { ListRow, type ListRowProps } from './ListRow';

export interface GroupedListProps {
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  /** By default the separators start under the text of a row with an icon tile. */
  readonly separatorInset?: number;
  readonly separatorHeight?: number;
  /** Keeps the light palette in the dark scheme. */
  readonly onLightSurface?: boolean;
}

const GroupedListPaletteContext = createContext<ThemePalette | null>(null);

export function GroupedList({
  children,
  style,
  separatorInset = 56,
  separatorHeight = StyleSheet.hairlineWidth,
  onLightSurface = false,
}: GroupedListProps) {
  const appPalette = usePalette();
  const palette = onLightSurface ? lightTheme : appPalette;
  const separator = {
    height: separatorHeight,
    marginLeft: separatorInset,
    backgroundColor: palette.separator,
  };
  return (
    <GroupedListPaletteContext.Provider value={palette}>
      <View style={[styles.card, { backgroundColor: palette.surface }, style]}>
        {Children.toArray(children).map((row, index) => (
          <Fragment key={typeof row === 'object' && 'key' in row ? row.key : index}>
            {index > 0 ? <View style={separator} /> : null}
            {row}
          </Fragment>
        ))}
      </View>
    </GroupedListPaletteContext.Provider>
  );
}

/** A `ListRow` in the palette of the list around it, or of the app's scheme outside one. */
export function ThemedListRow({
  theme,
  ...props
}: Omit<ListRowProps, 'theme'> & { readonly theme?: ThemePalette }) {
  const appPalette = usePalette();
  const listPalette = useContext(GroupedListPaletteContext);
  return <ListRow {...props} theme={listPalette ?? theme ?? appPalette} />;
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    borderRadius: 14,
    overflow: 'hidden',
  },
});
