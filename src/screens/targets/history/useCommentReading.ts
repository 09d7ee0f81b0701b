import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { markCommentSeen } from '../../../queries/targets/targetComments';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

const log = logger.child('TargetHistoryTab');

/** Marks a comment as read by the user and reads the history anew; undefined while comments are switched off. */
export function useCommentReading(reload: () => Promise<void>): ((item: HistoryItem) => void) | undefined {
  const userId = useAuthStore((state) => state.userId);
  if (!userId || !featureFlagService.isEnabled('enableTargetComments')) return undefined;
  return ({ id: observationId, noteText }) => {
    if (!noteText?.trim()) return;
    markCommentSeen({ userId, observationId, noteText })
      .then(reload)
      .catch((err: unknown) => log.warn('Failed to mark BT comment as read', { observationId, err }));
  };
}
