/*
 * Draws a title as a level 3 heading for assistive technology, in the text colour of the palette.
 * On desktop a fixed size and line height replace those of the theme's headline, because that
 * style comes later in the list.
 */
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/** Heads one part of a session note, like the sections of its form. */
export function BoxHeading({ title }: { readonly title: string }) {
  const color = usePalette().text;
  return (
    <Text
      accessibilityRole="header"
      aria-level={3}
      style={[styles.heading, useIsDesktop() && styles.desktopHeading, { color }]}
    >
      {title}
    </Text>
  );
}

const styles = StyleSheet.create({
  heading: { ...typography.headline, marginBottom: spacing.sm },
  desktopHeading: { fontSize: 13.5, lineHeight: 20 },
});
