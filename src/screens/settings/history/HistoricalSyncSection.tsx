// The part of the sync card that fetches older history. It stays closed until somebody wants it.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useSyncStore } from '../../../stores/useSyncStore';
import { HistoryOutcome } from './HistoryOutcome';
import { HISTORICAL_SYNC_EARLIEST_MONTH, latestSelectableMonth, monthLabel } from './historyMonths';
import { MonthStepper } from './MonthStepper';
import { type HistoricalSync, useHistoricalSync } from './useHistoricalSync';

/**
 * Calls useHistoricalSync once and hands the result down, so the header, the notes and the body
 * all see the same phase. Because that state lives here and not in the body, closing the section
 * does not throw it away.
 */
export function HistoricalSyncSection() {
  const history = useHistoricalSync();
  const [isExpanded, setIsExpanded] = useState(false);
  const palette = usePalette();
  // The header is disabled while this is true, so an open section cannot be closed over a running
  // download and its progress stays in view.
  const isSyncing = history.phase === 'syncing';
  return (
    <View>
      <Touchable
        testID="historical-sync-toggle"
        accessibilityRole="button"
        accessibilityLabel="Sync Historical Data"
        accessibilityState={{ expanded: isExpanded, disabled: isSyncing }}
        disabled={isSyncing}
        onPress={() => setIsExpanded(!isExpanded)}
        style={styles.header}
      >
        <Icon name="cloud-download-outline" size={22} color={palette.primary} />
        <Text style={[styles.title, { color: palette.text }]}>Sync Historical Data</Text>
        <Icon
          name={isExpanded ? 'chevron-up' : 'chevron-down'}
          size={18}
          color={palette.textTertiaryStrong}
        />
      </Touchable>
      {history.isBackfillOwed && history.phase === 'pick' ? <BackfillNote /> : null}
      {isExpanded ? <HistoryBody history={history} /> : null}
    </View>
  );
}

/**
 * Appears under the header whether or not the section is open, but only in the "pick" phase, so it
 * does not compete with an estimate, a progress bar or an outcome.
 */
function BackfillNote() {
  // The selector narrows the store to one boolean, so progress updates during a pull do not render
  // the note again.
  const isPulling = useSyncStore((state) => state.status === 'pullingChanges');
  const palette = usePalette();
  return (
    <Text testID="history-backfill-note" style={[styles.note, { color: palette.textSecondary }]}>
      {isPulling
        ? 'Catching up on earlier history in the background…'
        : 'Earlier history is still being downloaded; it will finish in the background.'}
    </Text>
  );
}

/**
 * Shows either a closing note, when no older month is left, or the month stepper with the outcome
 * below it. A floor of null means there is no "already synced" month to name, and that sentence is
 * then left out.
 */
function HistoryBody({ history }: { readonly history: HistoricalSync }) {
  const { floor } = history;
  const palette = usePalette();
  // What was just fetched still says how it ended.
  const isAllSynced =
    latestSelectableMonth(floor) < HISTORICAL_SYNC_EARLIEST_MONTH && history.phase !== 'done';
  if (isAllSynced) {
    // The month is written out in this text, so it does not follow a change of
    // HISTORICAL_SYNC_EARLIEST_MONTH.
    return (
      <Text testID="all-synced-note" style={[styles.note, { color: palette.textSecondary }]}>
        All historical data back to Jan 2020 has already been synced to this device.
      </Text>
    );
  }
  // The stepper and the outcome get the same history object, so the estimate below belongs to the
  // month shown above it.
  return (
    <View style={styles.body}>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        {`Download data modified since a past month onto this device.${floor === null ? '' : ` Already synced back to ${monthLabel(floor)}.`}`}
      </Text>
      <MonthStepper history={history} />
      <HistoryOutcome history={history} />
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 52,
    paddingHorizontal: spacing.md,
  },
  title: { ...typography.body, flex: 1 },
  note: { ...typography.caption1, paddingHorizontal: spacing.md, paddingBottom: spacing.smd },
  body: { gap: spacing.smd, paddingHorizontal: spacing.md, paddingBottom: spacing.md },
});
