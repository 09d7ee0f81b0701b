// The weeks of a longer report period, with their billable hours.
import {
  addDays,
  type Day,
  differenceInCalendarDays,
  endOfWeek,
  isAfter,
  isWithinInterval,
  min,
  parseISO,
  startOfDay,
} from 'date-fns';
import {
  BILLABLE_PARTS,
  type BillablePart,
  type BillableSummary,
  billableMinutes,
  roundHoursLargestRemainder,
} from './billableSummary';
import type { ReportPeriod } from './reportPeriods';

/** At the ends of the period it may be shorter than a week. */
export interface BillableWeek extends ReportPeriod {
  readonly hours: number;
  readonly sessions: number;
  /**
   * Unrounded, unlike the hours, so these can still be added up exactly.
   */
  readonly partMinutes: Readonly<Record<BillablePart, number>>;
}

const DAYS_PER_WEEK = 7;

/** Empty for a period of a week or less. */
export function billableWeeks(
  period: ReportPeriod,
  { sessionsByPart }: BillableSummary,
  weekStartsOn: Day,
): BillableWeek[] {
  // The difference leaves out one of the end days: seven days differ by 6 and give no list, eight
  // differ by 7 and do.
  if (differenceInCalendarDays(period.end, period.start) < DAYS_PER_WEEK) return [];
  const weeks = cutIntoWeeks(period, weekStartsOn).map((range) => ({
    ...range,
    sessions: 0,
    partMinutes: { submitted: 0, toSubmit: 0, upcoming: 0 },
  }));
  for (const part of BILLABLE_PARTS) {
    for (const session of sessionsByPart[part]) {
      // The ranges include both ends and don't overlap, so a session falls into one week at most,
      // by its start alone.
      const week = weeks.find((range) => isWithinInterval(parseISO(session.startDate), range));
      if (!week) continue;
      week.sessions += 1;
      week.partMinutes[part] += billableMinutes(session);
    }
  }
  // Rounded together, so that the weeks add up to their rounded total: three weeks of 20 minutes
  // give 0.34, 0.33 and 0.33, not 0.99 in all.
  const { each } = roundHoursLargestRemainder(
    weeks.map(({ partMinutes }) => BILLABLE_PARTS.reduce((sum, part) => sum + partMinutes[part], 0)),
  );
  return weeks.map((week, index) => ({ ...week, hours: each[index] ?? 0 }));
}

function cutIntoWeeks({ start, end }: ReportPeriod, weekStartsOn: Day): ReportPeriod[] {
  const weeks: ReportPeriod[] = [];
  for (let from = startOfDay(start); !isAfter(from, end); ) {
    const to = min([endOfWeek(from, { weekStartsOn }), end]);
    weeks.push({ start: from, end: to });
    // The end of a week is the last moment of its day, so the next day has to be taken back to its
    // midnight. After the last week this lies past the end and stops the loop.
    from = startOfDay(addDays(to, 1));
  }
  return weeks;
}
