/*
 * Frames its children in a padded surface with a shadow, under a title that folds them away and is
 * announced as a heading.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { CollapsibleSection } from '../../../components/lists/CollapsibleSection';
import { cardShadow, spacing } from '../../../ground/theme/themeTokens';

export interface NoteCardProps {
  readonly title: string;
  readonly leading?: ReactNode;
  readonly children: ReactNode;
}

/** Holds one form of a session's note. */
export function NoteCard({ title, leading, children }: NoteCardProps) {
  // The surface colour is read while rendering, because the style sheet below is built once on
  // load and couldn't follow a change of palette.
  return (
    <View style={[styles.card, { backgroundColor: usePalette().surface }]}>
      <CollapsibleSection title={title} titleIsHeading leading={leading}>
        <View style={styles.content}>{children}</View>
      </CollapsibleSection>
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    ...cardShadow,
    marginHorizontal: spacing.md,
    marginVertical: spacing.xs,
    padding: spacing.md,
    borderRadius: 14,
  },
  content: { gap: spacing.smd, paddingTop: spacing.smd },
});
