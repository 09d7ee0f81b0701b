// The history of a target or an objective: what can be added to it, the chart of its data, and every entry, newest first.
// An objective of ABC observations shows their report in place of the chart.
import { useNavigation } from '@react-navigation/native';
import { type ReactNode, useState } from 'react';
import { FlatList, StyleSheet, type View } from 'react-native';
import {
  INITIAL_CHART_RANGE_INDEX,
  SCORE_CHART_EMPTY_MESSAGE,
} from '../../../components/charts/chartConstants';
import { TargetScoreChart, type TargetScoreChartProps } from '../../../components/charts/TargetScoreChart';
import { MissingHistoryNote } from '../../../components/display/MissingHistoryNote';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { LONG_LIST_WINDOW } from '../../../components/lists/longList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { summarizeHistoryItems } from '../../../queries/targets/targetHistory';
import type { AbcDateRange } from '../../../services/observations/abcDisplay';
import { localDayStartDate } from '../../../shared/time/dates';
import { AbcReportingPanel } from '../../observations/abc/reporting/AbcReportingPanel';
import { HistoryAddActionsCard } from './add/HistoryAddActionsCard';
import { isAbcObservationObjective } from './add/isAbcObservationObjective';
import type { HistoryNavigation } from './dataPointRoutes';
import { HistoryItemRow } from './HistoryItemRow';
import { hasOwnScreen, openHistoryItem } from './openHistoryItem';

/**
 * Taken from the chart's own props, so that their types can't drift apart; `HistoryChart` hands
 * them on unchanged.
 */
type ChartDetails = Pick<
  TargetScoreChartProps,
  'durationType' | 'ratePeriod' | 'masteryPercent' | 'minTrials' | 'stepsTaughtByItemId' | 'taGraph'
> & { readonly isPromptingWorkflowConfigured?: boolean };

export interface TargetHistoryTabProps extends ChartDetails {
  /** Newest first. */
  readonly historyItems: readonly HistoryItem[];
  readonly targetId: string;
  readonly targetName?: string;
  readonly formOfMeasure?: string;
  /** Where new data are taken otherwise than stored ones are drawn. */
  readonly addedMeasure?: string;
  readonly patientName?: string;
  readonly behaviorName?: string;
  readonly patientId?: string;
  readonly canEditCarePlan?: boolean;
  /** Opens the report on all time, at its observations. */
  readonly scrollToAbcObservations?: boolean;
  readonly normalisedStatus?: string;
  /** The toolbar offers what can be added. */
  readonly hideAddAffordance?: boolean;
  readonly onAbcRangeChange?: (range: AbcDateRange) => void;
  readonly listsInactivePhaseChanges?: boolean;
  /**
   * The add card offers no comment unless this is true.
   */
  readonly showAddComment?: boolean;
  /** Without it comments can't be marked as read. */
  readonly onMarkBtCommentRead?: (item: HistoryItem) => void;
  /** Kept free for what is pinned over the end of the list. */
  readonly bottomInset?: number;
  /**
   * Shown under the chart or the report, still above the first entry, and scrolls with the list.
   */
  readonly belowChartComponent?: ReactNode;
  readonly headerComponent?: ReactNode;
}

/**
 * One FlatList scrolls everything: the header with the add card and the chart, the entries as
 * rows, and the note at the end. The tab keeps no copy of the entries, so a change shows once the
 * parent passes new `historyItems`.
 */
export function TargetHistoryTab(props: TargetHistoryTabProps) {
  const { historyItems, bottomInset = 0, onMarkBtCommentRead } = props;
  const navigation = useNavigation<HistoryNavigation>();
  const columnStyle = useReadableColumnStyle();
  // `open` and `markRead` take the item as argument and go to the rows as they are. Wrapping them
  // in a new function for each row would defeat the memo of `HistoryItemRow`. Opening also gets
  // all props of the tab, as context for the next screen.
  const open = useEventCallback((item: HistoryItem) => openHistoryItem(navigation, item, props));
  // The rows get this only when the parent passed a handler; otherwise they get undefined and show
  // no button.
  const markRead = useEventCallback((item: HistoryItem) => onMarkBtCommentRead?.(item));
  // The header is passed as an element. An inline component would be a new type on each render and
  // remount, losing the chosen chart range. `isFirst` and `isLast` come from the index: of three
  // entries 0 is first and 2 is last, and a single entry is both. The footer reads the oldest day
  // from the last item, so the order of `historyItems` matters.
  return (
    <FlatList
      windowSize={LONG_LIST_WINDOW}
      data={historyItems}
      keyExtractor={({ id }) => id}
      initialNumToRender={15}
      ListHeaderComponent={<HistoryHeader {...props} />}
      ListFooterComponent={
        isAbcObservationObjective(props.formOfMeasure) ? null : (
          <MissingHistoryNote firstDay={firstDayOf(historyItems)} learnerId={props.patientId} />
        )
      }
      contentContainerStyle={[columnStyle, { paddingBottom: spacing.lg + bottomInset }]}
      style={[styles.list, CARD_AREA_STYLE]}
      renderItem={({ item, index }) => (
        <HistoryItemRow
          item={item}
          isFirst={index === 0}
          isLast={index === historyItems.length - 1}
          onOpen={hasOwnScreen(item) ? open : undefined}
          onMarkRead={onMarkBtCommentRead && markRead}
        />
      )}
    />
  );
}

/** Changes of the phase are here however old they are: before the first of them there were no data. */
const firstDayOf = (items: readonly HistoryItem[]): Date => localDayStartDate(items.at(-1)?.date);

/**
 * Sits inside the list and so scrolls away with it. It runs from the parent's own header through
 * the add card and the chart or report to the parent's component below.
 */
function HistoryHeader(props: TargetHistoryTabProps) {
  const { historyItems, targetId, formOfMeasure, normalisedStatus } = props;
  // `addedMeasure` affects only what the add card offers. Whether a report or a chart appears
  // depends on `formOfMeasure` alone, the measure of the stored data.
  return (
    <>
      {props.headerComponent}
      {props.hideAddAffordance ? null : (
        <HistoryAddActionsCard
          targetId={targetId}
          targetName={props.targetName}
          formOfMeasure={props.addedMeasure ?? formOfMeasure}
          patientName={props.patientName}
          normalisedStatus={normalisedStatus}
          showComment={props.showAddComment}
          canEditCarePlan={props.canEditCarePlan}
          hasData={summarizeHistoryItems(historyItems).hasData}
          behaviorName={props.behaviorName}
          patientId={props.patientId}
        />
      )}
      {isAbcObservationObjective(formOfMeasure) ? <AbcReport {...props} /> : <HistoryChart {...props} />}
      {props.belowChartComponent}
    </>
  );
}

/**
 * Wraps the report and brings its observations into view at most once per mount, when the caller
 * asked for that.
 */
function AbcReport(props: TargetHistoryTabProps) {
  const { targetId, behaviorName = '', scrollToAbcObservations = false, onAbcRangeChange } = props;
  const palette = usePalette();
  // Starts as true when no scrolling was asked for, so the first layout call already returns
  // early. The prop is read only on mounting: turning it on later doesn't scroll.
  const [hasScrolled, setHasScrolled] = useState(!scrollToAbcObservations);
  const scrollTo = (view: View) => {
    if (hasScrolled) return;
    // Set before scrolling, so that later layout calls, after rerenders for example, don't pull
    // the user back to the observations.
    setHasScrolled(true);
    // On the web the view is a DOM element, which the types don't say, hence the cast. Where the
    // method doesn't exist, `?.` turns the call into nothing.
    (view as unknown as HTMLElement).scrollIntoView?.({ block: 'start' });
  };
  return (
    <AbcReportingPanel
      goalId={targetId}
      behaviorName={behaviorName}
      theme={palette}
      onRangeChange={onAbcRangeChange}
      openOnAllTime={scrollToAbcObservations}
      onObservationsLayout={scrollTo}
    />
  );
}

/**
 * The range is kept here and not in the tab, so choosing another one renders the chart again but
 * not the list. It goes back to the initial range when the chart is remounted.
 */
function HistoryChart(props: TargetHistoryTabProps) {
  const palette = usePalette();
  const [rangeIdx, setRangeIdx] = useState(INITIAL_CHART_RANGE_INDEX);
  return (
    <TargetScoreChart
      historyItems={props.historyItems}
      formOfMeasure={props.formOfMeasure}
      masteryPercent={props.masteryPercent}
      durationType={props.durationType}
      ratePeriod={props.ratePeriod}
      minTrials={props.minTrials}
      isPromptingWorkflowConfigured={props.isPromptingWorkflowConfigured}
      stepsTaughtByItemId={props.stepsTaughtByItemId}
      taGraph={props.taGraph}
      rangeIdx={rangeIdx}
      onRangeChange={setRangeIdx}
      noDataMessage={SCORE_CHART_EMPTY_MESSAGE}
      theme={palette}
    />
  );
}

const styles = StyleSheet.create({ list: { flex: 1 } });
