import { useRoute } from '@react-navigation/native';
import { LearnerSplitView } from '../../learners/LearnerSplitView';
import type { SessionRoute } from './lifecycle/FlowScreen';
import { SessionDetailsScreen } from './SessionDetailsScreen';

/** The details of a session, beside the list of learners when it was opened from a learner's screens. */
export function SessionDetailsRoute() {
  const { encounterAssignmentId, lockPatientId } = useRoute<SessionRoute>().params;
  return (
    <LearnerSplitView patientId={lockPatientId}>
      <SessionDetailsScreen key={encounterAssignmentId} />
    </LearnerSplitView>
  );
}
