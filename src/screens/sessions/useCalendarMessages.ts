// What the calendar says when sessions are missing from it, and what its retry button does about that.
import { useShallow } from 'zustand/react/shallow';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { canSyncHelp, pullRefusalMessage } from '../../stores/syncMessages';
import { listTrouble, type SyncTrouble, useSyncStore } from '../../stores/useSyncStore';

export interface CalendarMessages {
  /** Stands in the calendar's place. */
  readonly error: string | null;
  readonly retryLabel: string | undefined;
  readonly retry: () => void;
  /** About sessions that can't be shown, above the calendar. */
  readonly hiddenNotice: string | null;
}

export function useCalendarMessages(): CalendarMessages {
  const { error, isLoading, sessions, unsyncedSessionCount, unsyncedStillHidden } = useSessionsStore();
  const sync = useSyncStore(useShallow(listTrouble));
  const needsInitialSync = useAuthStore((state) => state.needsInitialSync);
  const notice = !isLoading && sessions.length === 0 ? syncNotice(sync) : null;
  const shown = error ?? notice;
  const hasHiddenNotice =
    featureFlagService.isEnabled('enableUnsyncedSessionsNotice') &&
    unsyncedSessionCount > 0 &&
    shown === null &&
    !needsInitialSync;
  const retry = async () => {
    if (notice && canSyncHelp(sync.pullRefusal)) await useSyncStore.getState().triggerSync();
    const { loadSessions, loadInProgressSession } = useSessionsStore.getState();
    await loadSessions();
    await loadInProgressSession();
  };
  return {
    error: shown,
    retryLabel: !error && notice && sync.pullRefusal === 'emailUnverified' ? 'Sync now' : undefined,
    retry: () => void retry(),
    hiddenNotice: hasHiddenNotice ? hiddenSessionsText(unsyncedSessionCount, unsyncedStillHidden) : null,
  };
}

/** For an empty calendar; null when the last sync is not to blame. */
function syncNotice({ hasSyncError, pullRefusal, ...refused }: SyncTrouble): string | null {
  if (!hasSyncError) return null;
  return pullRefusal
    ? pullRefusalMessage(pullRefusal, refused.pullRefusalEmail, refused.pullRefusalLinkSent)
    : 'The last sync didn’t finish, so sessions may be missing.';
}

/** `isStillHidden`: a sync has not brought what is missing. */
function hiddenSessionsText(count: number, isStillHidden: boolean): string {
  const sessions = count === 1 ? '1 session' : `${count} sessions`;
  return isStillHidden ? `${sessions} still can’t be shown.` : `${sessions} can’t be shown right now.`;
}
