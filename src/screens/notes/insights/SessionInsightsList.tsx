// What the session's data say, grouped by category. They are complete only once data collection has ended.
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type {
  CategorizedInsight,
  InsightCategory,
} from '../../../services/notes/insights/CategorizedInsight';
import {
  INSIGHT_CATEGORIES,
  INSIGHT_CATEGORY_LABELS,
} from '../../../services/notes/narrative/insightCategories';
import { InsightRow } from './InsightRow';

export interface SessionInsights {
  readonly insights: readonly CategorizedInsight[];
  /**
   * Adds the spinner above whatever groups there are, and holds back the sentence for an empty
   * list.
   */
  readonly loading: boolean;
  /** The session still runs. */
  readonly inProgress: boolean;
}

export interface SessionInsightsListProps extends SessionInsights {
  /**
   * Left out, it means all categories. An empty array is not replaced by that default and leads to
   * no groups.
   */
  readonly categories?: readonly InsightCategory[];
}

/**
 * Stands in for the groups while the session runs, even if insights have already been read.
 */
export const AVAILABLE_AFTER_DATA_TEXT =
  'This session note will be available after you finish collecting data on your session.';

const NONE_TEXT = 'There are no insights to show for this session’s data.';

/**
 * Sorts the insights into groups by category and shows a spinner, the groups or one explaining
 * sentence. A running session never shows groups, since its data are still incomplete.
 */
export function SessionInsightsList(props: SessionInsightsListProps) {
  const { insights, loading, inProgress, categories = INSIGHT_CATEGORIES } = props;
  const palette = usePalette();
  // Groups follow the order of the categories, and members keep the order of the insights. With
  // categories A and B and insights b1, a1, b2, the result is A: a1, then B: b1, b2. An insight
  // whose category isn't asked for is left out, and so is a category without members, which would
  // otherwise show a heading over an empty card.
  const groups = categories
    .map((category) => ({ category, members: insights.filter((insight) => insight.category === category) }))
    .filter(({ members }) => !inProgress && members.length > 0);
  // While loading without groups only the spinner shows; the sentence waits until loading has
  // ended, so that it doesn't claim there is nothing while the answer is still open.
  return (
    <View style={styles.list}>
      {loading ? (
        <View style={styles.loading}>
          <Spinner size="small" color={palette.primary} />
          <Text style={[typography.subhead, { color: palette.textSecondary }]}>
            Loading session insights…
          </Text>
        </View>
      ) : null}
      {groups.map(({ category, members }) => (
        <View key={category} style={styles.group}>
          <Text style={[typography.callout, { color: palette.textSecondary }]}>
            {INSIGHT_CATEGORY_LABELS[category]}
          </Text>
          <View style={[styles.card, { borderColor: palette.border }]}>
            {members.map((insight, index) => (
              <Fragment key={insight.id}>
                {index > 0 ? <View style={[styles.divider, { backgroundColor: palette.separator }]} /> : null}
                <InsightRow insight={insight} />
              </Fragment>
            ))}
          </View>
        </View>
      ))}
      {!loading && groups.length === 0 ? (
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          {inProgress ? AVAILABLE_AFTER_DATA_TEXT : NONE_TEXT}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { gap: spacing.md },
  loading: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  group: { gap: spacing.sm },
  card: { paddingHorizontal: spacing.smd, borderWidth: 1, borderRadius: borderRadius.sm },
  divider: { height: StyleSheet.hairlineWidth },
});
