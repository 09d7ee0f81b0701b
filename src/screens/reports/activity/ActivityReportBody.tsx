// The report itself: its days, three figures, and the targets in sections that can be folded away.
import { useIsFocused } from '@react-navigation/native';
import { type ReactNode, useEffect, useMemo, useRef } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { MissingHistoryNote } from '../../../components/display/MissingHistoryNote';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { localDayStartDate } from '../../../shared/time/dates';
import { ActivityReportGoalCard } from './ActivityReportGoalCard';
import { ActivityReportTargetRow } from './ActivityReportTargetRow';
import { formatReportDateRange } from './activityReportTexts';
import { ReportValueBox } from './ReportValueBox';
import { type ReportedGoal, type ReportedTarget, type ReportSection, reportSections } from './reportSections';
import type { ActivityReportData } from './useActivityReportData';

export interface ActivityReportBodyProps {
  readonly data: ActivityReportData;
  /**
   * A null end leaves that side of the range open: null and '2024-03-14' are headed "Until Mar 14,
   * 2024", and two nulls "All time".
   */
  readonly startDate: string | null;
  readonly endDate: string | null;
  /**
   * Not enough on its own: a row also needs a graphObservationCount above 0 before it draws a
   * chart.
   */
  readonly displayGraphs: boolean;
  /** The person to whom the view is narrowed. */
  readonly providerInViewName?: string | null;
  /** Stands first. */
  readonly header?: ReactNode;
  readonly emptyMessage?: string;
  readonly onViewTarget?: (target: ReportedTarget) => void;
  readonly onViewGoal?: (goal: ReportedGoal) => void;
}

const EMPTY_MESSAGE = 'There is no target activity within the selected date range.';
/**
 * Spaces out the scroll events, so the kept position can trail the real one by about a tenth of a
 * second.
 */
const SCROLL_EVENT_PAUSE_MS = 100;

/**
 * Header, range, note and figures are drawn whatever the state of the goals; only the space below
 * them changes. Loading is tested before emptiness, or the empty message would show while the
 * goals are still being read.
 */
export function ActivityReportBody(props: ActivityReportBodyProps) {
  const { data, startDate, endDate, header, emptyMessage = EMPTY_MESSAGE } = props;
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const scroll = useKeptScrollPosition();
  // While the goals load, a figure is null and its box shows a dash, so that a provisional 0 isn't
  // taken for a result. Once they are there, a real 0 is passed on as 0.
  const known = (figure: number) => (data.isGoalsLoading ? null : figure);
  // Grouping depends on the goal groups alone: folding a section renders again without regrouping,
  // as long as the groups are the same object.
  const sections = useMemo(() => reportSections(data.goalGroups), [data.goalGroups]);
  return (
    <ScrollView
      {...scroll}
      dataSet={EDGE_TO_EDGE}
      testID="activity-report-scroll"
      directionalLockEnabled
      contentContainerStyle={styles.content}
    >
      <View style={readableColumn}>
        {header}
        <Text style={[styles.range, { color: palette.textSecondary }]}>
          {formatReportDateRange(startDate, endDate)}
        </Text>
        <MissingHistoryNote
          firstDay={startDate ? localDayStartDate(startDate) : null}
          learnerId={data.patient?.id}
        />
        <View style={styles.figures}>
          <ReportValueBox label="Total Sessions" value={known(data.totalSessions)} />
          <ReportValueBox label="Targets Addressed" value={known(data.distinctTargetsCount)} />
          <ReportValueBox label="Targets per Session" value={known(data.avgTargetsPerSession)} />
        </View>
        {data.isGoalsLoading ? (
          <Spinner size="small" color={palette.primary} style={styles.loading} />
        ) : sections.length === 0 ? (
          <View style={[styles.empty, { backgroundColor: palette.surface }]}>
            <Text style={[styles.emptyText, { color: palette.textSecondary }]}>{emptyMessage}</Text>
          </View>
        ) : (
          sections.map((section) => <Section key={section.key} {...props} section={section} />)
        )}
      </View>
    </ScrollView>
  );
}

/**
 * Takes the props of the body besides its section, because it hands them on to the goal cards and
 * rows. Which sections are folded is held in data, not here.
 */
function Section({ section, ...props }: ActivityReportBodyProps & { readonly section: ReportSection }) {
  const { data, startDate, endDate, displayGraphs, providerInViewName = null } = props;
  // Chart data is looked up by target id. A row gets charts.readAgain only if its own history is
  // unreadable, and takes the presence of that function as the sign to show the failure instead of
  // a chart.
  const { charts } = data;
  const palette = usePalette();
  // The set holds the folded keys, so a section it doesn't name is open. Folding unmounts the
  // cards, and with them any state inside their rows and charts.
  const isExpanded = !data.collapsedSections.has(section.key);
  return (
    <View>
      <Touchable
        activeOpacity={0.7}
        accessibilityRole="button"
        accessibilityLabel={`${section.label} section, ${isExpanded ? 'expanded' : 'collapsed'}`}
        accessibilityState={{ expanded: isExpanded }}
        onPress={() => data.toggleSection(section.key)}
        style={styles.sectionHeader}
      >
        <Text style={[typography.headline, { color: palette.chartLabel }]}>{section.label}</Text>
        <Icon name={isExpanded ? 'chevron-down' : 'chevron-forward'} size={16} color={palette.chartLabel} />
      </Touchable>
      {isExpanded
        ? section.goals.map((goal) => (
            <ActivityReportGoalCard key={goal.goalId} goal={goal} onViewGoal={props.onViewGoal}>
              {goal.targets.map((target, index) => (
                <ActivityReportTargetRow
                  key={target.targetId}
                  target={target}
                  startDate={startDate}
                  endDate={endDate}
                  displayGraphs={displayGraphs}
                  history={charts.historyOf(target.targetId)}
                  isChartLoading={charts.isLoading}
                  onChartRetry={charts.isUnreadable(target.targetId) ? charts.readAgain : undefined}
                  chartRangeIdx={charts.rangeIdxOf(target.targetId)}
                  onChartRangeChange={charts.changeRange}
                  hasUnreadComment={data.unreadTargetIds.has(target.targetId)}
                  providerInViewName={providerInViewName}
                  isLast={index === goal.targets.length - 1}
                  onViewTarget={props.onViewTarget}
                />
              ))}
            </ActivityReportGoalCard>
          ))
        : null}
    </View>
  );
}

/** A page that another one covers loses its scroll position. */
function useKeptScrollPosition() {
  const ref = useRef<ScrollView>(null);
  // A ref and not state: a scroll event then stores the offset without rendering the whole report
  // again.
  const position = useRef(0);
  const isFocused = useIsFocused();
  // Runs after mounting too, when it scrolls to 0 and changes nothing. Coming back to a page left
  // at 840 sets 840 again at once, without a visible slide.
  useEffect(() => {
    if (isFocused) ref.current?.scrollTo({ y: position.current, animated: false });
  }, [isFocused]);
  return {
    ref,
    scrollEventThrottle: SCROLL_EVENT_PAUSE_MS,
    onScroll: ({ nativeEvent }: { nativeEvent: { contentOffset: { y: number } } }) => {
      // A covered page that loses its position may report an offset of 0. Storing that would
      // replace the 840 to which the page has to return, so events count only while it has the
      // focus.
      if (isFocused) position.current = nativeEvent.contentOffset.y;
    },
  };
}

const styles = StyleSheet.create({
  content: { paddingBottom: spacing.xl },
  range: { ...typography.caption2, textAlign: 'center', marginVertical: spacing.sm },
  figures: { flexDirection: 'row', gap: spacing.sm, marginHorizontal: spacing.md, marginBottom: spacing.md },
  loading: { marginTop: spacing.lg },
  empty: { marginHorizontal: spacing.md, padding: spacing.lg, borderRadius: borderRadius.md },
  emptyText: { ...typography.body, textAlign: 'center' },
  sectionHeader: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 44,
    paddingHorizontal: spacing.md,
  },
});
