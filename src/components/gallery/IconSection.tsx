/*
 * Lays out the icons exported by the status icon module, each above its export name. The list is
 * read from the module's namespace object, so a new export appears here by itself.
 */
import { StyleSheet, Text, View } from 'react-native';
import { typography } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';
import * as statusIcons from '../icons/statusIcons';
import { GallerySection } from './GallerySection';

/**
 * Whatever is left in icons gets rendered with size and color alone. An export that needs other
 * props, or is no component, has to be taken out here too.
 */
const { OutlineIcon: _outline, SessionStatusIcon: _chooser, ...icons } = statusIcons;

export function IconSection() {
  const palette = usePalette();
  return (
    <GallerySection title="Status icons">
      {Object.entries(icons).map(([name, StatusIcon]) => (
        <View key={name} style={styles.icon}>
          <StatusIcon size={28} color={palette.primary} />
          <Text
            numberOfLines={2}
            style={[typography.caption2, styles.name, { color: palette.textSecondary }]}
          >
            {name}
          </Text>
        </View>
      ))}
    </GallerySection>
  );
}

const styles = StyleSheet.create({
  icon: { width: 88, alignItems: 'center', gap: 6 },
  name: { textAlign: 'center' },
});
