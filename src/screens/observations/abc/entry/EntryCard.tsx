/*
 * Draws a rounded, padded box in the palette's surface colour around its children and sets an even
 * gap between them, so callers need no margins of their own; it keeps no state.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { borderRadius, spacing } from '../../../../ground/theme/themeTokens';

export interface EntryCardProps {
  readonly testID?: string;
  readonly children?: ReactNode;
}

/** The surface under each part of the observation form. */
export function EntryCard({ testID, children }: EntryCardProps) {
  const { surface } = usePalette();
  return (
    <View testID={testID} style={[styles.card, { backgroundColor: surface }]}>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: spacing.smd, padding: spacing.md, borderRadius: borderRadius.smd },
});
