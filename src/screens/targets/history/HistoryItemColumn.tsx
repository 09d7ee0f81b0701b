/*
 * Lays out a scrolling page for one history item: a title on top, then whatever fields the caller
 * passes as children. It keeps no state; the palette and the column style come from hooks, so the
 * caller supplies only the name and the content.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { RECORDING_PAGE } from '../../../components/page/restingHand';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing } from '../../../ground/theme/themeTokens';
import { BreadcrumbTitle } from '../config/header/BreadcrumbTitle';

export interface HistoryItemColumnProps {
  readonly targetName?: string | null;
  readonly children: ReactNode;
}

/** What an edit screen tells of one item of a target's history, below the target's name. */
export function HistoryItemColumn({ targetName, children }: HistoryItemColumnProps) {
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // `readableColumn` comes last in the style list, so where both set the same property it wins
  // over the padding in `styles.content`.
  return (
    <CaretFollowingScrollView
      dataSet={{ ...EDGE_TO_EDGE, ...RECORDING_PAGE }}
      contentContainerStyle={[styles.content, readableColumn]}
    >
      <BreadcrumbTitle title={targetName} theme={palette} style={styles.title} />
      {children}
    </CaretFollowingScrollView>
  );
}

/**
 * Only the title gets side padding here; children bring their own.
 */
const styles = StyleSheet.create({
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  title: { paddingHorizontal: spacing.md },
});
