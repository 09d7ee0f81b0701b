// The session that a screen shows: the list's row, or one read for the screen alone. A session that disappears while it is
// shown, as when a sync deletes it, closes the screen after a moment.
import { useIsFocused } from '@react-navigation/native';
import { useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { Session } from '../../../services/sessions/list/Session';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';

export interface SessionRecord {
  readonly session: Session | null;
  readonly isFetching: boolean;
  /** Reads it again when nobody knows whether the session is there; else null. */
  readonly readAgain: (() => void) | null;
}

const LEAVE_AFTER_MS = 3_000;

export function useSessionRecord(sessionId: string, leave: () => void): SessionRecord {
  const session = useSessionsStore((state) => state.getSessionById(sessionId));
  const listedSessions = useSessionsStore((state) => state.sessions);
  const isRunning = useSessionsStore(({ inProgressSession }) => inProgressSession?.id === sessionId);
  /** The list that was shown when the session was last read for this screen. */
  const [readFor, setReadFor] = useState<readonly Session[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [reads, setReads] = useState(0);
  const isListed = isRunning || listedSessions.some(({ id }) => id === sessionId);
  /** Another screen that showed the session may have been left. */
  const isLost = readFor !== null && session === null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed list may tell of a change of this session
  useEffect(() => {
    if (isListed) return undefined;
    let isShown = true;
    void useSessionsStore
      .getState()
      .readUnlistedSession(sessionId, () => isShown)
      .then((isRead) => {
        if (!isShown) return;
        setHasFailed(!isRead);
        setReadFor(listedSessions);
      });
    return () => {
      isShown = false;
    };
  }, [sessionId, isListed, isLost, listedSessions, reads]);

  // What the list holds is newer than what was read before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: also when the list takes the session up
  useEffect(() => () => useSessionsStore.getState().forgetUnlistedSession(sessionId), [sessionId, isListed]);

  const shown = useHeldSession(session, hasFailed || readFor !== listedSessions);
  useLeaveWhenGone(shown !== null, leave);
  return {
    session: shown,
    isFetching: !shown && readFor === null,
    readAgain: !shown && hasFailed ? () => setReads((count) => count + 1) : null,
  };
}

/** A list of another period lacks the session too: until it was read, nothing says that it is gone. */
function useHeldSession(session: Session | null, isUnread: boolean): Session | null {
  const last = useRef<Session | null>(null);
  const shown = session ?? (isUnread ? last.current : null);
  useEffect(() => {
    last.current = shown;
  }, [shown]);
  return shown;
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
