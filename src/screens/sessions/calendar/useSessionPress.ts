import { useRef } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import type { Session } from '../../../services/sessions/list/Session';
import type { DayListScroller } from './DayListScroller';
import type { SessionListViewProps } from './SessionListViewProps';

const REPEAT_WITHIN_MS = 1500;

const log = logger.child('SessionListView');

/** One handler for every session of the calendar. A press that comes again soon tells of a screen that was slow to open. */
export function useSessionPress(
  scroller: DayListScroller,
  onSessionPress: SessionListViewProps['onSessionPress'],
): (session: Session) => void {
  const last = useRef({ id: '', atMs: 0 });
  return useEventCallback((session: Session) => {
    const { id } = session;
    const now = Date.now();
    const repeatWithinMs = now - last.current.atMs;
    if (last.current.id === id && repeatWithinMs < REPEAT_WITHIN_MS) {
      log.note('Repeat press on the same session row', { repeatWithinMs });
    }
    last.current = { id, atMs: now };
    onSessionPress(session, scroller.returnTarget === id ? id : undefined);
  });
}
