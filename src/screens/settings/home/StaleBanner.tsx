/*
 * Shows a warning at the top of Settings while the sync state calls the data stale, and nothing
 * otherwise. The outer component selects only that one flag; the inner one, with its clock and
 * further selections, is mounted just while the warning is needed. Its text joins a statement of
 * how long ago the last sync was with advice on what to do.
 */
import { formatDistance } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { useMinuteClock } from '../../../components/hooks/useMinuteClock';
import { usePalette } from '../../../components/hooks/usePalette';
import { useShownSync } from '../../../components/hooks/useShownSync';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

/** Warns while the device works on old data. */
export function StaleBanner() {
  return useShownSync((sync) => sync.isDataStale) ? <Warning /> : null;
}

function Warning() {
  const lastSyncTimestamp = useShownSync((sync) => sync.lastSyncTimestamp);
  const pullRefusal = useShownSync((sync) => sync.pullRefusal);
  const now = useMinuteClock(lastSyncTimestamp);
  const palette = usePalette();
  // A timestamp three hours old gives "hasn't synced for about 3 hours."; without one there is no
  // span to measure.
  const state = lastSyncTimestamp
    ? `Your device hasn't synced for ${formatDistance(new Date(lastSyncTimestamp), now)}.`
    : "Your device hasn't synced yet.";
  // Under a refusal another sync wouldn't help by itself, so the text points to the message in
  // LastSyncRow.
  const advice = pullRefusal ? 'See Sync below for what’s needed.' : 'Please sync to get the latest data.';
  return (
    <View role="alert" style={[styles.banner, { backgroundColor: palette.warningBackgroundSoft }]}>
      <Icon name="warning" size={20} color={palette.warningTextStrong} />
      <Text style={[styles.text, { color: palette.text }]}>{`${state} ${advice}`}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    gap: spacing.smd,
    marginHorizontal: spacing.md,
    padding: spacing.md,
    borderRadius: borderRadius.smd,
  },
  text: { ...typography.subhead, flex: 1 },
});
