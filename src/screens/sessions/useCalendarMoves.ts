// Every way that leads through the calendar, and out of it to a session or to a new one.
import { type NavigationProp, type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { RefObject } from 'react';
import type { SessionsParams } from '../../routes/routes';
import type { Session } from '../../services/sessions/list/Session';
import { formatDateKey } from '../../shared/time/calendarDates';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import type { SessionListHandle } from './calendar/SessionListViewProps';

/**
 * Reads the store at the moment of a move. Nothing here subscribes to it, so a change of filters
 * doesn't render the screen through this hook.
 */
const store = () => useSessionsStore.getState();

export function useCalendarMoves(calendar: RefObject<SessionListHandle | null>) {
  const navigation = useNavigation<NavigationProp<SessionsParams>>();
  const { params } = useRoute<RouteProp<SessionsParams, 'SessionsList'>>();

  // setParams merges, so the route's other parameters stay.
  const forgetScrollToId = () => navigation.setParams({ scrollToId: undefined });
  /** A session that the filters hide is waited for no longer once the user goes elsewhere. */
  const giveUpScrollToId = () => {
    // Without a target there is nothing to clear, and the route isn't updated for nothing.
    if (params?.scrollToId) forgetScrollToId();
  };
  const goToDay = (day: Date) => {
    giveUpScrollToId();
    // The list scrolls at once and the store follows without being waited for. With no list
    // mounted, only the store moves.
    calendar.current?.scrollToDate(formatDateKey(day));
    void store().setDate(day);
  };
  const addSession = (day: string) => navigation.navigate('SessionScheduling', { date: day });
  return {
    goToDay,
    goToToday() {
      giveUpScrollToId();
      // Today has no scrollToDate of its own here: the list's gate is cleared and the store does
      // the rest.
      calendar.current?.clearScrollGate();
      void store().goToToday();
    },
    showDay(day: Date) {
      goToDay(day);
      void store().setViewMode('day');
    },
    showWeek(firstDay: Date) {
      // A week that is already shown is not set again; only the date changes.
      if (store().filters.viewMode !== 'week') void store().setViewMode('week');
      goToDay(firstDay);
    },

    scrollToId: params?.scrollToId,
    forgetScrollToId,

    // Without a second argument, the details get no session to scroll to on the way back.
    openSession: ({ id }: Session, scrollToIdOnBack?: string) =>
      navigation.navigate('SessionDetails', { encounterAssignmentId: id, scrollToIdOnBack }),
    continueSession: (id: string) => navigation.navigate('SessionDetails', { encounterAssignmentId: id }),
    addSession,
    /** On the day that the calendar stands on. */
    addSessionHere: () =>
      addSession(calendar.current?.selectedGridDay ?? formatDateKey(store().filters.date)),
    createSession: (date: string, startTime: string, endTime: string) =>
      navigation.navigate('SessionScheduling', { date, startTime, endTime }),
  };
}
