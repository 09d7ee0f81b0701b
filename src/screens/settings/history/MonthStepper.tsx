// Chooses the month from which history is fetched, with the one action that comes next.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useSyncStore } from '../../../stores/useSyncStore';
import {
  currentMonth,
  HISTORICAL_SYNC_EARLIEST_MONTH,
  latestSelectableMonth,
  monthLabel,
  monthsBackText,
} from './historyMonths';
import { type HistoricalSync, isAnySyncRunning } from './useHistoricalSync';

/**
 * Months are whole numbers, 12 × year + month, so a step is plus or minus 1 and the limits are
 * plain comparisons. With a `floor` of 24290 (Mar 2024) the next arrow stops at 24289 (Feb 2024);
 * with no floor it stops at the current month. The difference to the current month gives the text
 * below the label: 0 reads "this month", 14 reads "14 months ago".
 */
export function MonthStepper({ history }: { readonly history: HistoricalSync }) {
  const { month, floor, phase, stepMonth } = history;
  const palette = usePalette();
  // Both arrows are locked during a download because `stepMonth` aborts the controller whose
  // signal the download listens to: a step would cancel it.
  const isSyncing = phase === 'syncing';
  return (
    <View style={styles.row}>
      <StepButton
        testID="month-prev"
        label="Previous month"
        icon="chevron-back"
        disabled={isSyncing || month <= HISTORICAL_SYNC_EARLIEST_MONTH}
        onPress={() => stepMonth(-1)}
      />
      <View style={styles.month}>
        <Text style={[typography.headline, { color: palette.text }]}>{monthLabel(month)}</Text>
        <Text testID="months-back-label" style={[typography.caption1, { color: palette.textSecondary }]}>
          {monthsBackText(currentMonth() - month)}
        </Text>
      </View>
      <StepButton
        testID="month-next"
        label="Next month"
        icon="chevron-forward"
        disabled={isSyncing || month >= latestSelectableMonth(floor)}
        onPress={() => stepMonth(1)}
      />
      <View style={styles.action}>
        <NextAction history={history} />
      </View>
    </View>
  );
}

/**
 * Exactly one phase decides what is offered. 'done' and 'error' offer nothing here, but the arrows
 * stay usable in both, and a step leads back to 'pick'.
 */
function NextAction({ history }: { readonly history: HistoricalSync }) {
  // Only the 'ready' case uses this, yet it is read before the switch because hooks must run in
  // the same order on every render.
  const isOtherSyncRunning = useSyncStore(isAnySyncRunning);
  const palette = usePalette();
  switch (history.phase) {
    // The phase stays 'pick' while the count is being fetched, so the spinner takes the link's
    // place and a second check cannot be pressed.
    case 'pick':
      return history.isChecking ? (
        <Spinner size="small" color={palette.primary} />
      ) : (
        <ActionLink testID="check-button" label="Check" spoken="Check record count" onPress={history.check} />
      );
    // `history.start` looks only for a count, not for other syncs, so the lock on this link is
    // what keeps a download from being requested beside one.
    case 'ready':
      return (
        <ActionLink
          testID="start-button"
          label="Start"
          spoken="Start sync"
          disabled={isOtherSyncRunning}
          onPress={history.start}
        />
      );
    // Pressing only aborts the signal. The link stays until the download has ended with an error;
    // `start` then returns to 'ready' with the count kept.
    case 'syncing':
      return (
        <ActionLink
          testID="cancel-button"
          label="Cancel"
          spoken="Cancel sync"
          color={palette.errorTextStrong}
          onPress={history.cancel}
        />
      );
    default:
      return null;
  }
}

interface ActionLinkProps {
  readonly testID: string;
  /**
   * Read out by screen readers in place of the shorter visible `label`.
   */
  readonly label: string;
  readonly spoken: string;
  /**
   * Applies only while the link is enabled; a disabled one takes the tertiary text colour whatever
   * is passed.
   */
  readonly color?: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

function ActionLink({ testID, label, spoken, color, disabled = false, onPress }: ActionLinkProps) {
  const palette = usePalette();
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={spoken}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={styles.link}
    >
      <Text
        style={[
          typography.headline,
          { color: disabled ? palette.textTertiary : (color ?? palette.primaryTextStrong) },
        ]}
      >
        {label}
      </Text>
    </Touchable>
  );
}

interface StepButtonProps {
  readonly testID: string;
  /**
   * The button shows just an icon, so this is its name for screen readers and is not drawn.
   */
  readonly label: string;
  readonly icon: string;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

function StepButton({ testID, label, icon, disabled, onPress }: StepButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={styles.step}
    >
      <Icon name={icon} size={22} color={disabled ? palette.textQuaternary : palette.primary} />
    </Touchable>
  );
}

/**
 * The minimum width of `month` keeps the arrows from moving as the texts between them change
 * length. `action` takes the rest of the row, so the link or spinner sits at its end.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  step: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  month: { alignItems: 'center', minWidth: 110 },
  action: { flex: 1, alignItems: 'flex-end' },
  link: { justifyContent: 'center', minHeight: 44, paddingHorizontal: spacing.sm },
});
