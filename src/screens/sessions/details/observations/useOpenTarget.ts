/*
 * Turns a target and the facts of its session into a navigation to the screen that collects or
 * shows its data.
 */
import { useNavigation } from '@react-navigation/native';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import type { SessionNavigation } from '../lifecycle/FlowScreen';
import type { SessionFacts } from '../useSessionFacts';
import type { OpenTarget } from './useQuickEntry';

/** Opens the screen on which a target's data are collected or read. */
export function useOpenTarget({ session, displayStatus, isInProgress, isOwner }: SessionFacts): OpenTarget {
  const navigation = useNavigation<SessionNavigation>();
  // Read-only when the session isn't in progress or when isConfigured is exactly false: an
  // undefined value doesn't lock the target.
  return useEventCallback((target, undoLastTaskAnalysisStep) => {
    navigation.navigate('DataCollection', {
      encounterAssignmentId: session.id,
      targetId: target.id,
      readOnly: !isInProgress || target.isConfigured === false,
      isSessionOwner: isOwner,
      sessionStatus: displayStatus,
      startDate: session.startDate,
      undoLastTaskAnalysisStep,
    });
  });
}
