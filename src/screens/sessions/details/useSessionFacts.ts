// Everything that the parts of the details screen want to know of the session beside its row: who it belongs to, what the
// organisation allows, and what of its note is there. A setting that can't be read has the default that hinders nobody.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useReducer, useState } from 'react';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import {
  getEnvironmentVariableBool,
  getSessionTimingFeatureFlag,
} from '../../../queries/environmentVariables';
import { getSessionEditMetadata } from '../../../queries/sessions/sessions';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import { getSessionRoleBlock } from '../../../services/sessions/editing/sessionPermissionsService';
import type { Session } from '../../../services/sessions/list/Session';
import {
  isDirectTreatmentClass,
  isSessionEditable,
  isSessionOwner,
  resolveDisplayStatus,
} from '../../../services/sessions/status/sessionStatusRules';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { parseDateMs } from '../../../shared/time/dates';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useReadValue } from './useReadValue';

export interface SessionFacts {
  readonly session: Session;
  /** What the screen shows; the session's own status decides starts, ends and the way back. */
  readonly displayStatus: SessionStatus;
  readonly isInProgress: boolean;
  readonly isTreatment: boolean;
  readonly isOwner: boolean;
  readonly canEdit: boolean;
  readonly isAfterEndTime: boolean;
  readonly hasSessionNotes: boolean;
  readonly hasNotesOrDraft: boolean;
  readonly settings: SessionSettings;
}

export interface SessionSettings {
  /** Null until it is read. */
  readonly isSubmitEnabled: boolean | null;
  /** The real start and end become the session's times. Null until it is read. */
  readonly isTimingOn: boolean | null;
  readonly isEditBlocked: boolean;
  /** Null until it is read. */
  readonly wasScheduledAgainstAuthorization: boolean | null;
}

const log = logger.child('SessionDetailsScreen');

export function useSessionFacts(session: Session | null, sessionId: string): SessionFacts | null {
  const userId = useAuthStore((state) => state.userId);
  const settings = useSessionSettings(session, sessionId, userId);
  const hasDraft = useHasDraft(sessionId);
  const isAfterEndTime = useIsPast(session?.endDate);
  if (!session) return null;
  const displayStatus = resolveDisplayStatus(session);
  const isOwner = isSessionOwner(session, userId);
  const hasSessionNotes = Boolean(session.narrativeText);
  return {
    session,
    displayStatus,
    isInProgress: session.status === 'in-progress',
    isTreatment: isDirectTreatmentClass(session.class),
    isOwner,
    canEdit: isSessionEditable(displayStatus, isOwner, settings.isEditBlocked),
    isAfterEndTime,
    hasSessionNotes,
    hasNotesOrDraft: hasSessionNotes || hasDraft,
    settings,
  };
}

function useSessionSettings(
  session: Session | null,
  sessionId: string,
  userId: string | null,
): SessionSettings {
  // The office may change them while the screen is open.
  const [syncs, countSync] = useReducer((count: number) => count + 1, 0);
  useOnSyncLanded(countSync);
  const key = `${sessionId}|${syncs}`;
  const isSubmitEnabled = useReadValue<boolean | null>(
    key,
    async () => (await getEnvironmentVariableBool('kvt_IsSubmitSessionEnabled')) ?? true,
    null,
  );
  const isTimingOn = useReadValue<boolean | null>(key, getSessionTimingFeatureFlag, null);
  const { episodeOfCareId = null } = session ?? {};
  const isEditBlocked = useReadValue(
    session && userId && `${userId}|${episodeOfCareId}|${syncs}`,
    async () => {
      try {
        return (await getSessionRoleBlock(userId ?? '', episodeOfCareId)).blocked;
      } catch (error) {
        log.warn('Could not read whether sessions may be edited', error);
        return false;
      }
    },
    false,
  );
  const wasScheduledAgainstAuthorization = useReadValue<boolean | null>(
    key,
    async () => (await getSessionEditMetadata(sessionId)).wasScheduledAgainstAuthorization,
    null,
  );
  return { isSubmitEnabled, isTimingOn, isEditBlocked, wasScheduledAgainstAuthorization };
}

/** Whether the device keeps a draft of the note; read whenever the screen comes to the front. */
function useHasDraft(sessionId: string): boolean {
  const [hasDraft, setHasDraft] = useState(false);
  useFocusEffect(
    useCallback(() => {
      let isCurrent = true;
      void sessionNotePersister.hasDraft(sessionId).then((answer) => {
        if (isCurrent) setHasDraft(answer);
      });
      return () => {
        isCurrent = false;
      };
    }, [sessionId]),
  );
  return hasDraft;
}

// A timer for the time itself would come late on a machine that slept.
const CLOCK_MS = 5_000;

/** Draws anew when the time comes. False without a time. */
function useIsPast(time: string | undefined): boolean {
  const timeMs = time ? parseDateMs(time) : Number.POSITIVE_INFINITY;
  const isPast = presentTime().getTime() >= timeMs;
  const [, redraw] = useState(0);
  useEffect(() => {
    if (isPast) return undefined;
    const clock = setInterval(() => {
      if (presentTime().getTime() >= timeMs) redraw((count) => count + 1);
    }, CLOCK_MS);
    return () => clearInterval(clock);
  }, [isPast, timeMs]);
  return isPast;
}
