// Starts a sync, says how far it is and how the last one ended.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { SyncActions, SyncState } from '../../../stores/useSyncStore';
import { tinted } from '../../signIn/network/networkCheckTexts';
import { isAnySyncRunning } from '../history/useHistoricalSync';

/**
 * Keyed by the outcomes that rowOf lets through. The color entries are palette keys: one for the
 * icon and the tinted background, a separate one for the text on that tint.
 */
const RESULTS = {
  completed: {
    text: 'Sync completed.',
    icon: 'checkmark-circle',
    color: 'success',
    textColor: 'successTextOnTint',
  },
  error: {
    text: 'Sync error. Please try again.',
    icon: 'alert-circle',
    color: 'error',
    textColor: 'errorTextOnTint',
  },
} as const;

/**
 * Typed by plain string, so any status may be looked up; one that isn't listed gives undefined,
 * and ProgressText falls back to "Syncing…".
 */
const PROGRESS_TEXTS: Readonly<Record<string, string>> = {
  pullingChanges: 'Syncing — downloading updates…',
  pushingChanges: 'Syncing — uploading changes…',
};

export function SyncNowRow() {
  const { isSyncing, isBusy, outcome, saveError, triggerSync, clearSaveError } = useShownSync(rowOf);
  const isOnline = useConnectivity();
  const palette = usePalette();
  // Without an outcome this is null, which drops the badge and also the result sentence from the
  // accessibility label.
  const result = outcome && RESULTS[outcome];
  // Depends on isSyncing, not on isBusy. With status pushingChanges and no sync in flight, the
  // button shows the spinner and still takes a press; once a sync is in flight, it doesn't.
  const disabled = !isOnline || isSyncing;
  // The accessible name begins with "Sync now" even while the visible text reports progress; the
  // busy state and the hint tell the rest. The result badge and the save error are independent, so
  // both can show at once, and pressing the error clears it.
  return (
    <View style={styles.block}>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={result ? `Sync now. ${result.text}` : 'Sync now'}
        accessibilityHint={isSyncing ? 'A sync is already in progress' : 'Triggers a sync with the server'}
        accessibilityState={{ disabled, busy: isBusy }}
        disabled={disabled}
        onPress={() => void triggerSync()}
        style={styles.button}
      >
        {isBusy ? (
          <>
            <Spinner size="small" color={palette.primary} />
            <ProgressText />
          </>
        ) : (
          <Text
            style={[
              typography.headline,
              { color: isOnline ? palette.primaryTextStrong : palette.textTertiary },
            ]}
          >
            Sync now
          </Text>
        )}
      </Touchable>
      {result ? (
        <View style={[styles.badge, { backgroundColor: tinted(palette[result.color], '18') }]}>
          <Icon name={result.icon} size={16} color={palette[result.color]} />
          <Text style={[styles.badgeText, { color: palette[result.textColor] }]}>{result.text}</Text>
        </View>
      ) : null}
      {saveError ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={`${saveError} Tap to dismiss.`}
          onPress={clearSaveError}
          style={[styles.badge, { backgroundColor: tinted(palette.error, '18') }]}
        >
          <Text style={[styles.badgeText, { color: palette.errorTextOnTint }]}>{saveError}</Text>
        </Touchable>
      ) : null}
    </View>
  );
}

/** The steps of a sync change this alone. */
function ProgressText() {
  // Selects the finished text rather than the status, so two unlisted statuses give the same
  // string.
  const text = useShownSync(({ status }) => PROGRESS_TEXTS[status] ?? 'Syncing…');
  const palette = usePalette();
  return <Text style={[typography.headline, { color: palette.textSecondary }]}>{text}</Text>;
}

/**
 * Reduces the sync state to what the row draws. The raw status is left out on purpose: going from
 * pullingChanges to pushingChanges within a sync leaves every returned value as it was, and only
 * ProgressText has something new to show.
 */
function rowOf(sync: SyncState & SyncActions) {
  const { status, syncInFlight: isSyncing, saveError, triggerSync, clearSaveError } = sync;
  // Also while changes are sent without a sync, which can start beside that: a press that has begun must not get lost.
  const isBusy = isAnySyncRunning(sync);
  // An outcome counts only while nothing runs. A status of "completed" gives the badge, but the
  // same status with a sync running gives null, so an old result never stands beside the spinner.
  // Any other status gives null as well.
  const outcome = !isBusy && (status === 'completed' || status === 'error') ? status : null;
  return { isSyncing, isBusy, outcome, saveError, triggerSync, clearSaveError };
}

/**
 * The minimum height keeps the button from shrinking below 44 when its content switches between
 * the label and the spinner with its text.
 */
const styles = StyleSheet.create({
  block: { alignItems: 'center', gap: spacing.sm, padding: spacing.sm },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'stretch',
    gap: spacing.sm,
    minHeight: 44,
    // The page drops a press whose element goes before its end: it belongs to the button, whatever that says.
    pointerEvents: 'box-only',
  },
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.smd,
    paddingVertical: spacing.xs,
    borderRadius: borderRadius.smd,
  },
  badgeText: { ...typography.caption1, flexShrink: 1 },
});
