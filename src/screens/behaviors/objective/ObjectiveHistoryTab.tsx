/*
 * Shows the history of an objective, or the reason why there is none to show. The state of the
 * screen decides between a spinner, an error, a hint for an empty history and the loaded list. For
 * the loaded list, the names of those who recorded data are collected and the entries are narrowed
 * to the chosen ones before the shared target history draws them. The choice of names lives in the
 * loaded list, so it is lost when that gives way to a spinner. In a desktop window the ways to add
 * an entry are left out here, because the toolbar has them.
 */
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useMemo } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { useMultiSelectChips } from '../../../components/hooks/useMultiSelectChips';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../../components/lists/ListNotice';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import type { StudentsParams } from '../../../routes/routes';
import { HistoryAddActionsCard } from '../../targets/history/add/HistoryAddActionsCard';
import { TargetHistoryTab } from '../../targets/history/TargetHistoryTab';
import { ProviderChips } from './ProviderChips';
import { isDataPoint } from './useObjectiveHistory';
import type { ObjectiveScreen } from './useObjectiveScreen';

interface ObjectiveHistoryTabProps {
  readonly screen: ObjectiveScreen;
  /** Kept free for what is pinned over the end. */
  readonly bottomInset: number;
}

/**
 * For a history that is shown but incomplete. It stands below the chart, next to whatever could be
 * read; a read that fails and leaves nothing has its own notice.
 */
const PARTLY_FAILED = "Could not load this objective's phase changes, condition changes and notes.";
/**
 * Decides the wording of the empty history: these two get "No data yet", and every other status,
 * also a missing one, gets "No recent data".
 */
const STATUSES_BEFORE_DATA: readonly string[] = ['future', 'baseline'];

/** An objective of ABC observations always has its report, also before the first entry. */
export function ObjectiveHistoryTab({ screen, bottomInset }: ObjectiveHistoryTabProps) {
  const { objective, isLoading, history, isAbc } = screen;
  const palette = usePalette();
  // A screen that is loading again keeps the entries it already has, so the list doesn't flicker;
  // only with no entries does it fall back to the spinner. The history's own loading always shows
  // it. The check for the objective also lets LoadedHistory rely on having one.
  if (!objective || history.isLoading || (isLoading && history.isEmpty)) {
    return <Spinner size="large" color={palette.primary} style={styles.loading} />;
  }
  // A failure replaces the list only if there is nothing to list. ABC objectives skip this step
  // even when empty, since their report is drawn by LoadedHistory.
  if (history.isEmpty && !isAbc) {
    return history.hasFailed ? (
      <ListNotice isError icon="alert-circle-outline" text="Could not load this objective's history." />
    ) : (
      <EmptyHistory screen={screen} />
    );
  }
  return <LoadedHistory screen={screen} objective={objective} bottomInset={bottomInset} />;
}

/**
 * Takes the objective as a prop of its own, typed as present, so it needs no null checks after the
 * caller has made them.
 */
function LoadedHistory({
  screen,
  objective,
  bottomInset,
}: ObjectiveHistoryTabProps & { readonly objective: NonNullable<ObjectiveScreen['objective']> }) {
  const { configuration, history, status } = screen;
  const { params } = useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>();
  const { patientId, canEditCarePlan = false, scrollToAbcObservations } = params;
  const palette = usePalette();
  const hidesAddActions = useIsDesktop();
  // Taken from all entries and not from the narrowed ones, or choosing one person would remove the
  // chips of the others. Names are unique and sorted: data points by Bo, Ann and Bo give Ann, Bo.
  // Data points without a name add no chip.
  const names = useMemo(() => performerNames(history.items), [history.items]);
  const chips = useMultiSelectChips(names);
  const { selected, showChips } = chips;
  // With nobody chosen the entries pass through unchanged. With Ann chosen, a count by Bo goes,
  // and so does a count without a name, while a phase change or a note stays. Memoised so that the
  // list keeps its identity until the entries or the choice change.
  const items = useMemo(() => itemsOf(history.items, selected), [history.items, selected]);
  return (
    <TargetHistoryTab
      historyItems={items}
      targetId={objective.id}
      targetName={objective.name}
      formOfMeasure={objective.formOfMeasure}
      patientName={objective.patientName}
      behaviorName={objective.behaviorName}
      patientId={patientId}
      canEditCarePlan={canEditCarePlan}
      scrollToAbcObservations={scrollToAbcObservations}
      durationType={configuration.value?.durationType}
      ratePeriod={configuration.value?.ratePeriod}
      normalisedStatus={status}
      hideAddAffordance={hidesAddActions}
      onAbcRangeChange={screen.setReportRange}
      listsInactivePhaseChanges
      showAddComment
      onMarkBtCommentRead={history.onMarkCommentRead}
      bottomInset={bottomInset}
      belowChartComponent={
        history.isUnknown ? (
          <Text style={[styles.notice, { color: palette.textSecondary }]}>{PARTLY_FAILED}</Text>
        ) : null
      }
      headerComponent={showChips ? <ProviderChips names={names} chips={chips} /> : null}
    />
  );
}

/**
 * The card for adding the first entry is for narrow windows; the notice below it appears in both
 * layouts.
 */
function EmptyHistory({ screen: { objective, status, history } }: Pick<ObjectiveHistoryTabProps, 'screen'>) {
  const { canEditCarePlan = false } = useRoute<RouteProp<StudentsParams, 'ObjectiveDetails'>>().params;
  const isDesktop = useIsDesktop();
  return (
    <>
      {objective && !isDesktop ? (
        <HistoryAddActionsCard
          targetId={objective.id}
          targetName={objective.name}
          formOfMeasure={objective.formOfMeasure}
          patientName={objective.patientName}
          normalisedStatus={status}
          showComment
          canEditCarePlan={canEditCarePlan}
          hasData={history.hasData}
        />
      ) : null}
      {STATUSES_BEFORE_DATA.includes(status ?? '') ? (
        <ListNotice
          icon="calendar-outline"
          text="No data yet"
          detail="This objective has no observations yet. Start collecting data during a session."
        />
      ) : (
        <ListNotice
          icon="bar-chart-outline"
          text="No recent data"
          detail="Data points will appear here once observations are recorded."
        />
      )}
    </>
  );
}

/** Of those who recorded data. */
const performerNames = (items: readonly HistoryItem[]): string[] =>
  [...new Set(items.filter(isDataPoint).flatMap(({ performerName }) => performerName || []))].sort();

/** Changes and notes stay whoever is chosen. */
const itemsOf = (items: readonly HistoryItem[], performers: ReadonlySet<string>): readonly HistoryItem[] =>
  performers.size === 0
    ? items
    : items.filter((item) => !isDataPoint(item) || performers.has(item.performerName ?? ''));

const styles = StyleSheet.create({
  loading: { flex: 1 },
  notice: { ...typography.subhead, padding: spacing.md, textAlign: 'center' },
});
