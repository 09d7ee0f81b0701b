// A learner's screens may stay open for days. Whoever has left the care team meanwhile is led out of them, and the screens
// above the learner's own get the controls of a role that has changed.
import { CommonActions, StackActions, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useOnNewDay } from '../../../components/hooks/useToday';
import { logger } from '../../../ground/logger/logger';
import { hasUnsavedWork } from '../../../ground/platform/unsavedForms';
import { isPractitionerBCBAOrThrow } from '../../../queries/learners/careTeams';
import { getStudentsForList } from '../../../queries/learners/learners';
import type { StudentsParams } from '../../../routes/routes';
import {
  isSessionEditable,
  isSessionOwner,
  resolveDisplayStatus,
} from '../../../services/sessions/status/sessionStatusRules';
import { onSyncLanded } from '../../../services/sync/onSyncLanded';
import { postSyncNotice } from '../../../services/sync/status/syncNotices';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { takeAccountGuard } from '../../../stores/sessions/accountGuard';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';

interface Access {
  readonly isOnCareTeam: boolean;
  readonly canEditCarePlan: boolean;
}

const log = logger.child('StudentDetailsScreen');

export function useFollowAccess(patientId: string, name: string, episodeOfCareId: string | null): void {
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'StudentDetails'>>();
  const { key } = useRoute();
  const userId = useAuthStore((state) => state.userId);
  const [account] = useState(takeAccountGuard);
  /** What the open screens show. */
  const shown = useRef<Access | null>(null);

  const follow = useEventCallback(async () => {
    const access = await readAccess(userId, patientId, episodeOfCareId);
    const { key: target, routes } = navigation.getState();
    const index = routes.findIndex((route) => route.key === key);
    const known = shown.current;
    shown.current ??= access;
    if (!access || !known || index < 0 || hasUnsavedWork() || !account.isSameUser()) return;
    if (known.isOnCareTeam && !access.isOnCareTeam) {
      if (hasSessionToFinish(userId, patientId, routes.slice(index + 1))) return;
      shown.current = access;
      // It takes the learner's place where the list was never open, as in the home tab.
      navigation.dispatch({ ...StackActions.popTo('StudentsList'), target, source: key });
      postSyncNotice(`${name} is no longer among your learners.`);
      return;
    }
    shown.current = access;
    const { canEditCarePlan } = access;
    if (canEditCarePlan === known.canEditCarePlan) return;
    for (const route of routes.slice(index + 1)) {
      if (!route.params || !('canEditCarePlan' in route.params)) continue;
      navigation.dispatch({ ...CommonActions.setParams({ canEditCarePlan }), source: route.key });
    }
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: with another learner everything may be different
  useEffect(() => {
    shown.current = null;
    void follow();
    return onSyncLanded(() => void follow());
  }, [userId, patientId, follow]);
  useOnNewDay(() => void follow());
}

/** One that runs on this device, or one of the user's own that is open: its note may be written or signed right now. */
function hasSessionToFinish(
  userId: string | null,
  patientId: string,
  openRoutes: readonly { readonly params?: object }[],
): boolean {
  const { inProgressSession, getSessionById } = useSessionsStore.getState();
  if (inProgressSession?.patientId === patientId) return true;
  return openRoutes.some(({ params }) => {
    const { encounterAssignmentId: id }: { encounterAssignmentId?: string } = params ?? {};
    const session = id === undefined ? null : getSessionById(id);
    return (
      session !== null && isSessionEditable(resolveDisplayStatus(session), isSessionOwner(session, userId))
    );
  });
}

/** Null when it can't be told. */
async function readAccess(
  userId: string | null,
  patientId: string,
  episodeOfCareId: string | null,
): Promise<Access | null> {
  if (!userId) return null;
  try {
    const [learners, canEditCarePlan] = await Promise.all([
      getStudentsForList(userId),
      episodeOfCareId ? isPractitionerBCBAOrThrow(userId, episodeOfCareId) : false,
    ]);
    return { isOnCareTeam: learners.some(({ id }) => id === patientId), canEditCarePlan };
  } catch (error) {
    log.note('could not read what may be done with a learner', error);
    return null;
  }
}
