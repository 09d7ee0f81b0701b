// The session that a screen shows: the list's row, or one read for the screen alone. A session that disappears while it is
// shown, as when a sync deletes it, closes the screen after a moment.
import { useIsFocused } from '@react-navigation/native';
import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import type { Session } from '../../services/session/list/Session';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';

export interface SessionRecord {
  readonly session: Session | null;
  readonly isFetching: boolean;
}

const LEAVE_AFTER_MS = 3_000;

export function useSessionRecord(sessionId: string, leave: () => void): SessionRecord {
  const stored = useSessionsStore((state) => state.getSessionById(sessionId));
  const listedSessions = useSessionsStore((state) => state.sessions);
  const [fetched, setFetched] = useState<Session | null>(null);
  const [hasFetched, setHasFetched] = useState(false);
  const isStored = stored !== null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed list may tell of a change of this session
  useEffect(() => {
    if (isStored) return undefined;
    let isCurrent = true;
    void useSessionsStore
      .getState()
      .fetchSessionById(sessionId)
      .then((answer) => {
        if (!isCurrent) return;
        if (answer) setFetched(answer);
        setHasFetched(true);
      });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, isStored, listedSessions]);

  // What the list held is newer than what was read before.
  useEffect(() => {
    if (isStored) setFetched(null);
  }, [isStored]);

  const session = stored ?? fetched;
  useLeaveWhenGone(session !== null, leave);
  return { session, isFetching: !session && !hasFetched };
}

function useLeaveWhenGone(isThere: boolean, leave: () => void): void {
  const isFocused = useIsFocused();
  const wasThere = useRef(false);
  const leaveNow = useEventCallback(leave);
  useEffect(() => {
    if (isThere) wasThere.current = true;
    if (isThere || !wasThere.current || !isFocused) return undefined;
    const timer = setTimeout(leaveNow, LEAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isThere, isFocused, leaveNow]);
}
