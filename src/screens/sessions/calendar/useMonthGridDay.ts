/*
 * Keeps the day picked in the month grid together with the `date` object it was picked under, so
 * that the pick lapses once that object is replaced, and lets a session sought by `scrollToId`
 * make the pick itself.
 */
import { parseISO } from 'date-fns';
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { Session } from '../../../services/sessions/list/Session';
import { formatDateKey } from '../../../shared/time/calendarDates';

interface MonthGridDayOptions {
  readonly isMonthGrid: boolean;
  readonly date: Date;
  readonly sessions: readonly Session[];
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
}

/** The day chosen in the month grid. A choice holds until the calendar moves: then it is the calendar's day again. */
export function useMonthGridDay(options: MonthGridDayOptions) {
  const { isMonthGrid, date, sessions, scrollToId } = options;
  const [choice, setChoice] = useState<{ readonly day: string; readonly date: Date } | null>(null);
  const selectDay = useEventCallback((day: string) => setChoice({ day, date }));
  const noteShown = useEventCallback(() => options.onScrollToIdConsumed?.());

  const soughtStart = isMonthGrid && scrollToId && sessions.find(({ id }) => id === scrollToId)?.startDate;
  useEffect(() => {
    if (!soughtStart) return;
    selectDay(formatDateKey(parseISO(soughtStart)));
    noteShown();
  }, [soughtStart, selectDay, noteShown]);

  // Compared by identity: a new Date object for the same moment also drops the choice, so the
  // caller has to keep `date` stable between renders.
  return { selectedDay: choice?.date === date ? choice.day : formatDateKey(date), selectDay };
}
