// The report of a behaviour's finished ABC observations: how many there were in a range of days, what most often came
// before and after, and the observations themselves.
import { useFocusEffect } from '@react-navigation/native';
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { MissingHistoryNote } from '../../../../components/display/MissingHistoryNote';
import { Spinner } from '../../../../components/display/Spinner';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { Icon } from '../../../../components/icons/Icon';
import { SectionHeader } from '../../../../components/lists/SectionHeader';
import { logger } from '../../../../ground/logger/logger';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import { type AbcReportRow, listAbcReportRows } from '../../../../services/behaviors/abcObservations';
import {
  ABC_DATE_RANGES,
  ABC_EMPTY_RANGE_MESSAGE,
  ABC_NOTHING_TO_CHART_MESSAGE,
  type AbcDateRange,
  abcKindColors,
  DEFAULT_ABC_DATE_RANGE_INDEX,
} from '../../../../services/observations/abcDisplay';
import { abcReportTiles } from '../../../../services/observations/abcReportTiles';
import { buildAbcChartData, firstDayOfRange } from '../../../../shared/observations/abcChartData';
import { useNewestRun } from '../../../carePlan/useNewestRun';
import { AbcCountBars } from './AbcCountBars';
import { AbcObservationHistory } from './AbcObservationHistory';
import { AbcStatTile, tileRowStyle } from './AbcStatTile';

export interface AbcReportingPanelProps {
  /** The behaviour's ABC objective. */
  readonly goalId: string;
  readonly behaviorName: string;
  readonly theme: ThemePalette;
  /** Also told the range at the start, and that one again as the panel goes away. */
  readonly onRangeChange?: (range: AbcDateRange) => void;
  /**
   * Read for the first render only; changing it later doesn't move the range.
   */
  readonly openOnAllTime?: boolean;
  /** Receives the view that holds the observations, once it has its place. */
  readonly onObservationsLayout?: (view: View) => void;
}

const log = logger.child('AbcReportingPanel');

/**
 * The cast drops the undefined that an index outside the list would give, so callers must pass an
 * index that exists in ABC_DATE_RANGES.
 */
const rangeAt = (index: number): AbcDateRange => ABC_DATE_RANGES[index] as AbcDateRange;

export function AbcReportingPanel(props: AbcReportingPanelProps) {
  const { goalId, theme, openOnAllTime = false } = props;
  // All time is taken to be the last entry of ABC_DATE_RANGES, so the order of that list matters
  // here.
  const [range, setRange] = useState(() =>
    rangeAt(openOnAllTime ? ABC_DATE_RANGES.length - 1 : DEFAULT_ABC_DATE_RANGE_INDEX),
  );
  useRangeReports(range, props.onRangeChange);
  // The two values give four cases: no rows yet shows the spinner, no rows and a failure shows the
  // notice, rows show the report, and rows with a failure show the report marked as stale.
  const { rows, hasFailed } = useReportRows(goalId);
  return (
    <View>
      <SectionHeader title="Reporting" />
      <RangeChips selected={range} onSelect={setRange} theme={theme} />
      {rows ? (
        <Report {...props} rows={rows} range={range} isStale={hasFailed} />
      ) : hasFailed ? (
        <Notice
          icon="alert-circle-outline"
          text="Could not load this ABC report."
          testID="abc-report-load-failed"
          theme={theme}
        />
      ) : (
        <Spinner size="large" color={theme.primary} style={styles.loading} />
      )}
    </View>
  );
}

/**
 * Two effects share the work: one tells the current range, the other has nothing but a cleanup,
 * which tells the first range again. That lets a parent that keeps the range return to the
 * starting one. Going from 30 to 7 days and leaving gives 30, 7, 30.
 */
function useRangeReports(range: AbcDateRange, onRangeChange?: (range: AbcDateRange) => void): void {
  const report = useEventCallback((reported: AbcDateRange) => onRangeChange?.(reported));
  // useRef keeps the value of the first render and ignores later ones, so this stays the starting
  // range.
  const first = useRef(range);
  useEffect(() => report(range), [range, report]);
  // The cleanup must not depend on range, or the first range would be reported again at each
  // change instead of when the panel goes away.
  useEffect(() => () => report(first.current), [report]);
}

/** Read anew each time the screen comes to the front, and after a sync. Rows stay when they can't be read again. */
function useReportRows(goalId: string) {
  // Null means that nothing has been read yet, whereas an empty array is a successful read without
  // observations. The panel shows a spinner for the one and a report with an empty notice for the
  // other.
  const [rows, setRows] = useState<readonly AbcReportRow[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const startRun = useNewestRun();
  const read = useCallback(async () => {
    // Taken before the await, so that this read can later tell whether another one has been
    // started in the meantime.
    const isNewest = startRun();
    try {
      const stored = await listAbcReportRows(goalId);
      // Reads can finish in a different order than they began. An older answer is dropped here, or
      // it would overwrite newer rows.
      if (!isNewest()) return;
      setRows(stored);
      setHasFailed(false);
    } catch (error) {
      // A failure is logged even when the read is outdated, but it marks the report as failed only
      // if no newer read has taken over. The rows are left untouched.
      log.error('Failed to load ABC reporting rows', error);
      if (isNewest()) setHasFailed(true);
    }
  }, [goalId, startRun]);
  // The inner useCallback is required: useFocusEffect runs its effect again whenever the function
  // changes, so an inline one would read after each render. As read depends on goalId, another
  // goal is read at once.
  useFocusEffect(
    useCallback(() => {
      void read();
      // Starting a run without reading outdates a read that is still under way, so its answer no
      // longer changes the state after the screen has lost focus or the goal has changed.
      return () => void startRun();
    }, [read, startRun]),
  );
  useOnSyncLanded(() => void read(), useInFront(), hasFailed);
  return { rows, hasFailed };
}

interface RangeChipsProps {
  readonly selected: AbcDateRange;
  readonly onSelect: (range: AbcDateRange) => void;
  readonly theme: ThemePalette;
}

function RangeChips({ selected, onSelect, theme }: RangeChipsProps) {
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.ranges}>
      {ABC_DATE_RANGES.map((range) => {
        // Compared by identity, which works because the selected range is itself taken from
        // ABC_DATE_RANGES. A copy with the same label would leave no chip selected.
        const isSelected = range === selected;
        return (
          <Touchable
            key={range.label}
            accessibilityRole="button"
            accessibilityState={{ selected: isSelected }}
            onPress={() => onSelect(range)}
            style={[
              styles.range,
              { backgroundColor: isSelected ? theme.primaryFillStrong : theme.controlFill },
            ]}
          >
            <Text style={[typography.subhead, isSelected ? styles.selected : { color: theme.text }]}>
              {range.label}
            </Text>
          </Touchable>
        );
      })}
    </ScrollView>
  );
}

interface ReportProps extends AbcReportingPanelProps {
  readonly rows: readonly AbcReportRow[];
  readonly range: AbcDateRange;
  /**
   * True when the last read failed although rows of an earlier one are still there.
   */
  readonly isStale: boolean;
}

/**
 * Turns the rows into tiles, charts and a list for one range. The list is keyed by the range's
 * label, so choosing another range mounts it anew and clears its comment filter and its opened
 * state.
 */
function Report({ rows, range, isStale, behaviorName, theme, onObservationsLayout }: ReportProps) {
  // The clock is read when rows or range change, not at each render, so the days counted stay as
  // they were at that moment until rows are read again or another range is chosen.
  const { report, history } = useMemo(
    () => buildAbcChartData(rows, { days: range.days, nowMs: Date.now() }),
    [rows, range],
  );
  const observations = useRef<View>(null);
  // Sections can be empty although observations were counted, for instance when they hold nothing
  // to chart. The count therefore decides which of the two messages the notice gives.
  const { observationCount, sections } = report;
  return (
    <View style={styles.report}>
      {isStale ? (
        <Text testID="abc-report-refresh-failed" style={[styles.stale, { color: theme.textSecondary }]}>
          Could not refresh this report. It shows what was last loaded.
        </Text>
      ) : null}
      <View testID="abc-report-tiles" style={tileRowStyle}>
        {abcReportTiles(report, range).map(({ name, label, value, caption, kind }) => (
          <AbcStatTile
            key={name}
            label={label.toUpperCase()}
            value={value}
            caption={caption}
            variant={kind ? 'option' : 'count'}
            valueColor={kind ? abcKindColors(kind, theme).text : undefined}
            testID={`abc-tile-${name}`}
            theme={theme}
          />
        ))}
      </View>
      <MissingHistoryNote firstDay={firstDayOfRange(range.days, Date.now())} />
      {sections.length === 0 ? (
        <Notice
          icon="bar-chart-outline"
          text={observationCount > 0 ? ABC_NOTHING_TO_CHART_MESSAGE : ABC_EMPTY_RANGE_MESSAGE}
          testID="abc-report-empty"
          theme={theme}
        />
      ) : (
        sections.map((section) => (
          <AbcCountBars
            key={section.id}
            section={section}
            observationCount={observationCount}
            behaviorName={behaviorName}
            rangeLabel={range.label}
            theme={theme}
          />
        ))
      )}
      <View
        ref={observations}
        testID="abc-report-observations"
        onLayout={() => {
          // The wrapper is laid out even when the history is empty and draws nothing, so the
          // length is checked first: the parent receives a view only when it holds observations.
          // The optional call lets a parent leave the callback out.
          if (history.length > 0 && observations.current) onObservationsLayout?.(observations.current);
        }}
      >
        <AbcObservationHistory key={range.label} entries={history} theme={theme} />
      </View>
    </View>
  );
}

interface NoticeProps {
  readonly icon: string;
  readonly text: string;
  readonly testID: string;
  readonly theme: ThemePalette;
}

/**
 * Icon and text are grouped into one accessible element labelled with the text, so a screen reader
 * reads the notice as one item.
 */
function Notice({ icon, text, testID, theme }: NoticeProps): ReactNode {
  return (
    <View
      accessible
      role="note"
      accessibilityLabel={text}
      testID={testID}
      style={[styles.notice, { backgroundColor: theme.surface }]}
    >
      <Icon name={icon} size={24} color={theme.textTertiary} />
      <Text style={[styles.noticeText, { color: theme.textSecondary }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  loading: { padding: spacing.lg },
  ranges: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingBottom: spacing.smd },
  range: { paddingHorizontal: spacing.smd, paddingVertical: 5, borderRadius: borderRadius.round },
  selected: { color: '#FFFFFF', fontWeight: '600' },
  report: { gap: spacing.smd },
  stale: { ...typography.footnote, marginHorizontal: spacing.md },
  notice: {
    alignItems: 'center',
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    padding: spacing.lg,
    borderRadius: borderRadius.smd,
  },
  noticeText: { ...typography.subhead, textAlign: 'center' },
});
