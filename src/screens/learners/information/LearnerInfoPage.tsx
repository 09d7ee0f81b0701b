// The frame of the pages with a learner's information: the way back, and cards in one readable column.
import { useNavigation } from '@react-navigation/native';
import type { ReactElement, ReactNode } from 'react';
import { type RefreshControlProps, ScrollView, StyleSheet, Text, View } from 'react-native';
import type { HeaderAction } from '../../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/**
 * The header and the scrolled body take their content from here; a caller hands in cards or other
 * elements, and null children leave no gap.
 */
export interface LearnerInfoPageProps {
  readonly title: string;
  /**
   * Handed to the ScrollView as it is. A page that leaves it out, as the personal information
   * does, can't be pulled to read again.
   */
  readonly refreshControl?: ReactElement<RefreshControlProps>;
  /**
   * The services page puts its refresh action here, so that reading again doesn't depend on the
   * pull gesture alone.
   */
  readonly trailingActions?: readonly HeaderAction[];
  readonly children: ReactNode;
}

/**
 * The header is a sibling of the ScrollView, not its child, so the title and the way back stay in
 * place while the cards scroll. The gap between cards belongs to the wrapping View, so a card
 * needs no margin of its own.
 */
export function LearnerInfoPage(props: LearnerInfoPageProps) {
  const navigation = useNavigation();
  const palette = usePalette();
  // Comes after `styles.cards` in the style array, so it wins where both set the same property.
  const readableColumn = useReadableColumnStyle();
  return (
    <View style={[styles.page, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title={props.title}
        onBack={navigation.goBack}
        trailingActions={props.trailingActions}
      />
      <ScrollView dataSet={EDGE_TO_EDGE} tabIndex={0} refreshControl={props.refreshControl}>
        <View style={[styles.cards, readableColumn]}>{props.children}</View>
      </ScrollView>
    </View>
  );
}

/**
 * Without children the card still shows its title, as "Demographics" does for a learner with no
 * birth date. The title is a heading of level 2, so screen readers can jump from card to card.
 */
export function LearnerInfoCard({
  title,
  children,
}: {
  readonly title: string;
  readonly children?: ReactNode;
}) {
  const palette = usePalette();
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      <Text accessibilityRole="header" aria-level={2} style={[typography.headline, { color: palette.text }]}>
        {title}
      </Text>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  cards: { gap: spacing.smd, padding: spacing.md },
  card: { gap: spacing.smd, padding: spacing.md, borderRadius: 14 },
});
