// Syncs for sessions that can't be shown yet, and tells how that goes. The first sync starts by itself.
import { useEffect, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { useConnectivity } from '../../components/hooks/useConnectivity';
import { announceForAccessibility } from '../../components/page/announceForAccessibility';
import { lightTheme, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { IN_FLIGHT_SYNC_STATUSES } from '../../services/sync/scheduler/SyncStatus';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { useSyncStore } from '../../stores/useSyncStore';

const LONG_SYNC_MS = 60_000;

export function UnsyncedSessionsSyncButton({ theme = lightTheme }: { readonly theme?: ThemePalette }) {
  const isOnline = useConnectivity();
  const isSyncing = useSyncStore(
    ({ syncInFlight, status }) => syncInFlight || IN_FLIGHT_SYNC_STATUSES.includes(status),
  );
  // Beside changes that are sent without a sync one can start: a press that has begun must not get lost.
  const isTaken = useSyncStore(({ syncInFlight }) => syncInFlight);
  const isLong = useLongSync(isSyncing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change may allow the sync
  useEffect(() => useSessionsStore.getState().autoSyncUnsyncedNotice(), [isSyncing, isOnline]);

  const label = isLong ? 'Still syncing...' : isSyncing ? 'Syncing...' : 'Sync now';
  const disabled = isTaken || !isOnline;
  const color = isOnline || isSyncing ? theme.primaryTextStrong : theme.textTertiary;
  return (
    <Touchable
      testID="unsynced-sessions-sync"
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, busy: isSyncing }}
      disabled={disabled}
      onPress={() => void useSyncStore.getState().triggerSync()}
      style={styles.button}
    >
      <Text style={[typography.footnote, { color }]}>{label}</Text>
    </Touchable>
  );
}

/** True once one sync has run for long. */
function useLongSync(isSyncing: boolean): boolean {
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    if (!isSyncing) return undefined;
    announceForAccessibility('Syncing');
    const timer = setTimeout(() => {
      setIsLong(true);
      announceForAccessibility('Still syncing');
    }, LONG_SYNC_MS);
    return () => {
      clearTimeout(timer);
      setIsLong(false);
    };
  }, [isSyncing]);
  return isLong;
}

const styles = StyleSheet.create({
  // High enough to touch, while the notice around it keeps the height of its text.
  button: {
    flexShrink: 0,
    justifyContent: 'center',
    minHeight: 44,
    marginVertical: -10,
    marginLeft: spacing.sm,
  },
});
