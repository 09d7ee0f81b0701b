// Under the chosen month: how much there is to fetch, how far the download is, and how it ended.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useSyncStore } from '../../../stores/useSyncStore';
import { estimateSyncSeconds, formatApproxDuration } from './fetchSyncCount';
import { monthLabel } from './historyMonths';
import { type HistoricalSync, isAnySyncRunning } from './useHistoricalSync';

interface HistoryProps {
  readonly history: HistoricalSync;
}

/** Before that the pace says little. */
const PACE_KNOWN_AFTER_S = 2;

/**
 * Picks one view for each phase. The default branch stands for failure, so a phase added to the
 * hook would be shown as a failed sync until it gets its own case.
 */
export function HistoryOutcome({ history }: HistoryProps) {
  const palette = usePalette();
  switch (history.phase) {
    // Mostly empty at this point. An error here is shown as it is, without the "Sync failed"
    // wording, which belongs to the failure view.
    case 'pick':
      return history.errorText ? (
        <Text role="alert" style={[typography.subhead, { color: palette.errorTextStrong }]}>
          {history.errorText}
        </Text>
      ) : null;
    case 'ready':
      return <Estimate history={history} />;
    case 'syncing':
      return <Progress history={history} />;
    case 'done':
      return <Completed history={history} />;
    default:
      return <Failed history={history} />;
  }
}

/**
 * Tells how many records the chosen month would bring and roughly how long that takes.
 */
function Estimate({ history }: HistoryProps) {
  // This view is shown in the "ready" phase, before this section's own download has started, so a
  // sync that runs now is another one.
  const isOtherSyncRunning = useSyncStore(isAnySyncRunning);
  const palette = usePalette();
  const { count, month } = history;
  // Comes after the hooks, which have to run on every render, and before the count is used in the
  // text.
  if (!count) return null;
  return (
    <View>
      <Text style={[typography.subhead, { color: palette.text }]}>
        {`${count.total.toLocaleString()} records since ${monthLabel(month)} — estimated time: ${formatApproxDuration(estimateSyncSeconds(count))}`}
      </Text>
      {isOtherSyncRunning ? (
        <Text style={[typography.caption1, { color: palette.textSecondary }]}>
          Another sync is running — please wait for it to finish.
        </Text>
      ) : null}
    </View>
  );
}

/**
 * Until a total is known the bar stays at zero and the text reads "Syncing…". After that both are
 * worked out from the same two numbers.
 */
function Progress({ history: { progress, startedAt } }: HistoryProps) {
  const palette = usePalette();
  const total = progress?.totalRecords ?? 0;
  // Capped at the total, so 1,050 records done of an expected 1,000 read as 1,000 of 1,000 and the
  // bar does not pass 100%.
  const done = Math.min(progress?.recordsDone ?? 0, total);
  // The check avoids 0 / 0, which would put NaN into the width and into aria-valuenow.
  const share = total > 0 ? done / total : 0;
  return (
    <View style={styles.progress}>
      <View
        role="progressbar"
        accessibilityLabel="History download"
        aria-valuenow={Math.round(100 * share)}
        style={[styles.track, { backgroundColor: palette.controlFill }]}
      >
        <View style={[styles.fill, { width: `${100 * share}%`, backgroundColor: palette.primary }]} />
      </View>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        {total > 0
          ? `${done.toLocaleString()} of ${total.toLocaleString()} records${remainingText(done, total, startedAt)}`
          : 'Syncing…'}
      </Text>
    </View>
  );
}

/**
 * Assumes that the rest goes at the average pace so far. With 200 of 1,000 records done after 10
 * seconds, the 800 left take 800 * 10 / 200 = 40 seconds.
 */
function remainingText(done: number, total: number, startedAt: number): string {
  // Both times are in milliseconds, so the division gives seconds. The clock is read during
  // rendering, so the text moves on only when the progress view renders again.
  const elapsed = (Date.now() - startedAt) / 1000;
  // No estimate without a finished record, which would mean dividing by zero, nor when nothing is
  // left, nor in the first two seconds.
  if (done === 0 || done >= total || elapsed <= PACE_KNOWN_AFTER_S) return '';
  return ` — ${formatApproxDuration(((total - done) * elapsed) / done)} left`;
}

/**
 * A download in which some tables did not finish still ends here and not in the failure view; it
 * loses the check mark and names the number instead. One gives "1 table didn't finish", three give
 * "3 tables didn't finish".
 */
function Completed({ history: { failedTables } }: HistoryProps) {
  const palette = usePalette();
  if (failedTables === 0) {
    return (
      <View style={styles.line}>
        <Icon name="checkmark-circle" size={18} color={palette.success} />
        <Text style={[typography.subhead, { color: palette.text }]}>Sync complete.</Text>
      </View>
    );
  }
  return (
    <Text style={[typography.subhead, { color: palette.text }]}>
      {`Sync complete — ${failedTables} table${failedTables === 1 ? '' : 's'} didn't finish. Sync this month again to retry.`}
    </Text>
  );
}

/**
 * The reason is added only when there is one. The button does not start a download from here: it
 * calls goBackToReady and leaves the next step to the hook.
 */
function Failed({ history: { errorText, goBackToReady } }: HistoryProps) {
  const palette = usePalette();
  return (
    <View style={styles.failure}>
      <Text role="alert" style={[typography.subhead, { color: palette.errorTextStrong }]}>
        {errorText ? `Sync failed — ${errorText}` : 'Sync failed.'}
      </Text>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        Any tables that finished were saved.
      </Text>
      <Touchable
        testID="error-back-button"
        accessibilityRole="button"
        accessibilityLabel="Try again"
        onPress={goBackToReady}
        style={styles.again}
      >
        <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>Try again</Text>
      </Touchable>
    </View>
  );
}

/**
 * The track clips the fill to its rounded ends, and the width transition smooths the jumps between
 * progress updates.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  progress: { gap: spacing.xs },
  track: { height: 4, borderRadius: 2, overflow: 'hidden' },
  fill: { height: '100%', transitionProperty: 'width', transitionDuration: '300ms' },
  failure: { alignItems: 'flex-start', gap: spacing.xs },
  again: { justifyContent: 'center', minHeight: 44 },
});
