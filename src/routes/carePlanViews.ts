// The views of a care plan, and the period that its reports cover.
import { startOfDay, subDays } from 'date-fns';
import { calendarDateOrNull } from '../shared/time/calendarDates';

export const CARE_PLAN_VIEWS = [
  { key: 'standard', label: 'Standard', description: 'Goals and targets grouped by domain' },
  { key: 'activityReport', label: 'Activity Report', description: 'Progress and scores over time' },
  {
    key: 'careTeamManagement',
    label: 'Care Team Management',
    description: 'Provider assignments and team info',
  },
] as const;

export type CarePlanView = (typeof CARE_PLAN_VIEWS)[number]['key'];

/** Of a view that is a report; its days are null for the standard view. */
export interface CarePlanViewOptions {
  readonly displayGraphs: boolean;
  /** "yyyy-MM-dd". */
  readonly startDate: string | null;
  readonly endDate: string | null;
}

export interface ReportRange {
  readonly start: Date;
  readonly end: Date;
}

const DEFAULT_REPORT_DAYS = 14;

/** Local midnights. */
export function defaultReportRange(): ReportRange {
  const end = startOfDay(new Date());
  return { start: subDays(end, DEFAULT_REPORT_DAYS), end };
}

/** The fallback for any text that names no day. */
export function parseDateParam(text: string | null | undefined, fallback: Date): Date {
  const parts = (text ?? '').split('-');
  const [year, month, day] = parts.map((part) => (part.trim() ? Number(part) : Number.NaN));
  if (parts.length !== 3 || year === undefined || month === undefined || day === undefined) return fallback;
  return calendarDateOrNull(year, month - 1, day) ?? fallback;
}
