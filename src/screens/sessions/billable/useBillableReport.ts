/*
 * Sums up a report period from the sessions read for it and the copies that the sessions store
 * holds. The read list decides which sessions take part; the store only replaces those with the
 * same id and adds none. Summary and weeks come from the same merged list, so they agree.
 */
import { type Day, eachDayOfInterval } from 'date-fns';
import { useMemo } from 'react';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { type BillableSummary, summarizeBillable } from './billableSummary';
import { type BillableWeek, billableWeeks } from './billableWeeks';
import type { ReportPeriod } from './reportPeriods';
import { useBillableReportSessions } from './useBillableReportSessions';

export interface BillableReportTotals {
  /** Null until the sessions are read. */
  readonly summary: BillableSummary | null;
  /**
   * Null along with the summary, but empty for a period of a week or less.
   */
  readonly weeks: readonly BillableWeek[] | null;
  readonly failed: boolean;
}

/** The billable hours of a report period. Sessions that the calendar holds as well count as they stand there. */
export function useBillableReport(period: ReportPeriod | null, weekStartsOn: Day): BillableReportTotals {
  const filters = useSessionsStore((state) => state.filters);
  const shown = useSessionsStore((state) => state.sessions);
  const running = useSessionsStore((state) => state.inProgressSession);
  const { sessions, failed } = useBillableReportSessions(period, filters);
  return useMemo(() => {
    // A failed read and one still under way both lack sessions; only the flag tells them apart.
    if (!period || !sessions) return { summary: null, weeks: null, failed };
    // The running session comes last, so it wins over a listed copy with the same id.
    const fresh = new Map([...shown, ...(running ? [running] : [])].map((session) => [session.id, session]));
    // The days are checked again after the exchange, so a session whose store copy has moved out
    // of the period drops out.
    const summary = summarizeBillable(
      sessions.map((session) => fresh.get(session.id) ?? session),
      eachDayOfInterval(period),
    );
    return { summary, weeks: billableWeeks(period, summary, weekStartsOn), failed };
  }, [period, sessions, shown, running, weekStartsOn, failed]);
}
