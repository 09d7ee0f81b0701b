// The sentences of the activity report.
import { format, isSameYear, isValid, parseISO } from 'date-fns';
import { MEDIUM_DATE_FORMAT } from '../../../config/constants';
import { formatDate } from '../../../ground/dates/formatDates';
import { type ActivityReportTarget, reportedUnitOf } from '../../../queries/observations/activityReport';
import type { MeasureUnit } from '../../../shared/measures/Measure';
import { formatDuration } from '../../../shared/time/durations';

const DAY_FORMAT = 'MMM d';
const STATUS_DATE_FORMAT = 'M/d/yy';

/** Dates are days, "yyyy-MM-dd"; one that can't be read is shown as it is. */
export function formatReportDateRange(start: string | null, end: string | null): string {
  if (!start && !end) return 'All time';
  if (!start) return `Until ${formatReportDate(end ?? '')}`;
  if (!end) return `From ${formatReportDate(start)}`;
  const [from, to] = [parseISO(start), parseISO(end)];
  // Checked before formatting, because parseISO returns an invalid date for unreadable text and
  // format throws on one.
  if (!isValid(from) || !isValid(to)) return `${start} – ${end}`;
  return `${format(from, isSameYear(from, to) ? DAY_FORMAT : MEDIUM_DATE_FORMAT)} – ${formatReportDate(end)}`;
}

export function formatReportDate(date: string): string {
  const day = parseISO(date);
  return isValid(day) ? format(day, MEDIUM_DATE_FORMAT) : date;
}

/** The line under a target's name; null for a phase that has nothing to tell. */
export function targetSummary(
  target: ActivityReportTarget,
  status: string,
  providerInViewName: string | null,
): string | null {
  // Without a status date this stays empty, and the sentences below do without their date.
  const date = target.statusDate && formatDate(target.statusDate, STATUS_DATE_FORMAT);
  const idle = (since?: string): string => {
    if (providerInViewName) return `No activity by ${providerInViewName} in the selected timeframe.`;
    return `No activity in the selected timeframe.${since && date ? ` (${since}: ${date})` : ''}`;
  };
  // Observations decide here, not sessions: with none, the phase's sentence for no activity is
  // used.
  const activity = target.observationCount > 0 ? activitySummaryText(target) : null;
  switch (status) {
    case 'mastered':
      // Comes before any activity: a mastered target with observations still shows only its date,
      // and without a date nothing.
      return date && `Mastered on: ${date}`;
    case 'baseline':
      return activity ?? idle('Started');
    case 'in-progress':
      return activity ?? idle('Activated');
    case 'maintenance':
    case 'generalization':
      return activity ?? idle();
    default:
      return null;
  }
}

export function activitySummaryText(target: ActivityReportTarget): string {
  const { sessionCount, averageScore, formOfMeasure } = target;
  const sessions = `Addressed in ${sessionCount} session${sessionCount === 1 ? '' : 's'}`;
  // Compared with null, so an average of 0 is still told, as "Average score: 0%".
  const average = averageScore === null ? null : averageText(averageScore, reportedUnitOf(formOfMeasure));
  return average ? `${sessions}, ${average}` : sessions;
}

/**
 * A null leaves the average out of the sentence and keeps the sessions, which is how a rate is
 * treated.
 */
function averageText(score: number, unit: MeasureUnit): string | null {
  // Rounded before the unit is chosen, so durations have whole seconds: 65 becomes "1m 5s", and a
  // count of 4.2 becomes 4.
  const rounded = Math.round(score);
  switch (unit) {
    case 'percent':
      return `Average score: ${rounded}%`;
    case 'count':
      return `Average count: ${rounded}`;
    case 'duration':
      return `Average duration: ${formatDuration(rounded)}`;
    case 'rate':
      return null;
  }
}
