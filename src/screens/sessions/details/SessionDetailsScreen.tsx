// The one screen on which a clinician works a session: its status and people, its targets and its note. This file holds what
// outlives a moment without a record, as after a sync; what shows a loaded session stands in `LoadedSession`.
import { useFocusEffect, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../../components/hooks/usePalette';
import { useOnNewDay } from '../../../components/hooks/useToday';
import { Icon } from '../../../components/icons/Icon';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { LoadedSession } from './LoadedSession';
import type { SessionNavigation, SessionRoute } from './lifecycle/FlowScreen';
import { useSessionStopwatches } from './stopwatches/useSessionStopwatches';
import { useSessionFacts } from './useSessionFacts';
import { useSessionRecord } from './useSessionRecord';
import { useSessionTabs } from './useSessionTabs';

export function SessionDetailsScreen() {
  const navigation = useNavigation<SessionNavigation>();
  const { encounterAssignmentId: sessionId } = useRoute<SessionRoute>().params;
  useFeatureFlagRevision();
  useBusyHold(true);
  useShownSession(sessionId);
  const { session, isFetching, readAgain } = useSessionRecord(sessionId, () => navigation.goBack());
  const facts = useSessionFacts(session, sessionId);
  const tabs = useSessionTabs(session);
  const stopwatches = useSessionStopwatches(sessionId);
  const palette = usePalette();
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      {facts ? (
        <LoadedSession facts={facts} tabs={tabs} stopwatches={stopwatches} />
      ) : readAgain ? (
        <ReadFailure onRetry={readAgain} />
      ) : (
        <NoSession isFetching={isFetching} />
      )}
    </View>
  );
}

/** Keeps the session in the store's list, and its status up to date. Other tabs may show a session of their own. */
function useShownSession(sessionId: string): void {
  useFocusEffect(
    useCallback(() => {
      const { setPinnedSessionId, refreshSessionStatus } = useSessionsStore.getState();
      setPinnedSessionId(sessionId);
      void refreshSessionStatus(sessionId);
    }, [sessionId]),
  );
  // Its day has come, or has gone by without it.
  useOnNewDay(() => void useSessionsStore.getState().refreshSessionStatus(sessionId));
  useEffect(() => {
    void useSessionsStore.getState().loadInProgressSession();
    return () => {
      const { pinnedSessionId, setPinnedSessionId } = useSessionsStore.getState();
      if (pinnedSessionId === sessionId) setPinnedSessionId(null);
    };
  }, [sessionId]);
}

function NoSession({ isFetching }: { readonly isFetching: boolean }) {
  const palette = usePalette();
  return (
    <View style={styles.message}>
      {isFetching ? (
        <Spinner size="large" color={palette.primary} />
      ) : (
        <>
          <Icon name="alert-circle-outline" size={48} color={palette.textTertiary} />
          <Text style={[typography.body, { color: palette.textSecondary }]}>Session not found</Text>
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  message: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md },
});
