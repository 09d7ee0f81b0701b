// The frame of a part of the gallery: a title, and samples with their names.
import type { ReactNode } from 'react';
import { type DimensionValue, StyleSheet, Text, View } from 'react-native';
import { commonStyles, lightTheme, typography } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';

/**
 * The title is also the nativeID, which the web renders as the element's id. It therefore serves
 * as the anchor of a section: two sections with one title would share it, and a new title changes
 * the fragment that leads there.
 */
export function GallerySection({
  title,
  children,
}: {
  readonly title: string;
  readonly children: ReactNode;
}) {
  const palette = usePalette();
  return (
    <View nativeID={title} style={styles.section}>
      <Text
        accessibilityRole="header"
        aria-level={2}
        style={[commonStyles.sectionTitle, { color: palette.text }]}
      >
        {title}
      </Text>
      <View style={styles.samples}>{children}</View>
    </View>
  );
}

export interface SampleProps {
  readonly name: string;
  /**
   * Left undefined, the content sets the width. A fixed width such as 420 is still capped by the
   * maxWidth of 100% in the sample style.
   */
  readonly width?: DimensionValue;
  /** For components that are drawn in light colours whatever the app's scheme is. */
  readonly onLight?: boolean;
  readonly children: ReactNode;
}

/**
 * Only the children get the light surface. The name stays outside it, because its colour comes
 * from the current palette.
 */
export function Sample({ name, width, onLight = false, children }: SampleProps) {
  const palette = usePalette();
  return (
    <View style={[styles.sample, width === undefined ? null : { width }]}>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>{name}</Text>
      {onLight ? <View style={styles.lightSurface}>{children}</View> : children}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 16 },
  samples: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 24 },
  lightSurface: { backgroundColor: lightTheme.background },
  sample: { gap: 8, maxWidth: '100%' },
});
