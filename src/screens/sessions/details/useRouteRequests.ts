// What other screens ask of the details screen through its route: to end the session, or to leave at once.
import { useFocusEffect, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import type { SessionNavigation, SessionRoute } from './lifecycle/FlowScreen';
import type { SessionFlows } from './lifecycle/useSessionFlows';

export function useRouteRequests({ end, leave }: Pick<SessionFlows, 'end' | 'leave'>): void {
  const navigation = useNavigation<SessionNavigation>();
  const { leaveOnReturn, endSessionOnOpen } = useRoute<SessionRoute>().params;
  useFocusEffect(
    useCallback(() => {
      if (!leaveOnReturn) return;
      navigation.setParams({ leaveOnReturn: undefined });
      leave();
    }, [leaveOnReturn, navigation, leave]),
  );
  useEffect(() => {
    if (!endSessionOnOpen) return;
    navigation.setParams({ endSessionOnOpen: undefined });
    end();
  }, [endSessionOnOpen, navigation, end]);
}
