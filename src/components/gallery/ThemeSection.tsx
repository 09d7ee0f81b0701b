/*
 * Shows each text style in its own type and each colour of the current palette as a swatch. Both
 * lists are read from the theme objects, so a new token appears without a change here.
 */
import { StyleSheet, Text, View } from 'react-native';
import { type ThemeColorKey, typography } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import { GallerySection, Sample } from './GallerySection';

/**
 * Object.keys returns plain strings, so the cast is needed to index the palette by key. The
 * separator border keeps a swatch visible when its colour equals the page's.
 */
export function ThemeSection() {
  const palette = usePalette();
  return (
    <GallerySection title="Colours and type">
      <Sample name="typography" width="100%">
        {Object.entries(typography).map(([name, style]) => (
          <Text key={name} style={[style, { color: palette.text }]}>
            {name}
          </Text>
        ))}
      </Sample>
      {(Object.keys(palette) as ThemeColorKey[]).map((key) => (
        <View key={key} style={styles.swatch}>
          <View style={[styles.color, { backgroundColor: palette[key], borderColor: palette.separator }]} />
          <Text numberOfLines={2} style={[typography.caption2, { color: palette.textSecondary }]}>
            {key}
          </Text>
        </View>
      ))}
    </GallerySection>
  );
}

const styles = StyleSheet.create({
  swatch: { width: 96, gap: 4 },
  color: { height: 36, borderRadius: 8, borderWidth: 1 },
});
