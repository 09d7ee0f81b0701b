// The ways from the home screens to what they list.
import { type NavigationProp, useNavigation } from '@react-navigation/native';
import { useMemo } from 'react';
import type { HomeParams } from '../../routes/routes';
import type { HomeTodoTarget, SessionTab } from './todos/HomeTodoGroup';

/**
 * Turns the target that a to-do row carries into a move to the screen that deals with it. Callers
 * pass row.open to openTarget and need not know the routes; the kind of the target picks the route
 * and its parameters. Sessions go through openSession, which can also be called directly.
 */
export interface HomeNavigation {
  /** Without a tab the details screen chooses. */
  openSession(id: string, tab?: SessionTab): void;
  openTarget(target: HomeTodoTarget): void;
}

export function useHomeNavigation(): HomeNavigation {
  const navigation = useNavigation<NavigationProp<HomeParams>>();
  // The same object is returned while navigation stays the same, so effects and callbacks that
  // depend on it are not renewed at each drawing.
  return useMemo(() => {
    const openSession = (id: string, initialTab?: SessionTab) =>
      navigation.navigate('HomeLearner', {
        screen: 'SessionDetails',
        params: { encounterAssignmentId: id, initialTab },
      });
    return {
      openSession,
      openTarget(target) {
        // A new kind of target needs its own case here: without one nothing would open.
        switch (target.kind) {
          case 'session':
            return openSession(target.id, target.tab);
          case 'supervisorSignature':
            return navigation.navigate('SupervisorSignatureReview', { row: target.row });
          case 'caregiverSignature':
            return navigation.navigate('CaregiverSignatureReview', { row: target.row });
          case 'abcReview': {
            const {
              patientId,
              patientName,
              episodeOfCareIds,
              behaviorId,
              behaviorName,
              abcGoalId,
              onCarePlan,
            } = target.item;
            // The item's fields are handed over one by one; canEditCarePlan does not come from the
            // item.
            return navigation.navigate('HomeLearner', {
              screen: 'AbcBehaviorReview',
              params: {
                patientId,
                patientName,
                episodeOfCareIds,
                behaviorId,
                behaviorName,
                abcGoalId,
                canEditCarePlan: true,
                onCarePlan,
              },
            });
          }
        }
      },
    };
  }, [navigation]);
}
