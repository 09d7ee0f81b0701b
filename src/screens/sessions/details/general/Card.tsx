/*
 * Draws the rounded, shadowed block that the other cards of the general tab build on, with its
 * background taken from the current palette. The caller's style comes last in the list, so it can
 * override the margins, padding and background.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, cardShadow, spacing } from '../../../../ground/theme/themeTokens';

export interface CardProps extends ViewProps {
  readonly children?: ReactNode;
}

/** A block of the general tab. */
export function Card({ style, ...props }: CardProps) {
  const palette = usePalette();
  // The style is taken out of the props above, so the spread can't replace the merged list.
  return <View {...props} style={[styles.card, { backgroundColor: palette.card }, style]} />;
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: spacing.md,
    marginBottom: spacing.smd,
    padding: spacing.md,
    borderRadius: borderRadius.smd,
    ...cardShadow,
  },
});
