import { useRoute } from '@react-navigation/native';
import type { SessionRoute } from './lifecycle/FlowScreen';
import { SessionDetailsScreen } from './SessionDetailsScreen';

/** Each session has a screen of its own, also where the stack keeps only one. */
export function SessionDetailsRoute() {
  const { encounterAssignmentId } = useRoute<SessionRoute>().params;
  return <SessionDetailsScreen key={encounterAssignmentId} />;
}
