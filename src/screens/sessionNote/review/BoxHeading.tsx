/*
 * Renders a title as a level-three header for assistive technology. Colour follows the current
 * palette, while the type and the space below come from the shared theme.
 */
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../components/theme/themeTokens';

/** Heads one part of a session note. */
export function BoxHeading({ title }: { readonly title: string }) {
  return (
    <Text accessibilityRole="header" aria-level={3} style={[styles.heading, { color: usePalette().text }]}>
      {title}
    </Text>
  );
}

const styles = StyleSheet.create({ heading: { ...typography.headline, marginBottom: spacing.sm } });
