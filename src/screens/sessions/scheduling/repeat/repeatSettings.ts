// How a new session repeats, as the user sets it, and the rule that the server gets. All days and times are local.
import { getDate, getDay, isSameDay } from 'date-fns';
import {
  formatLocalDate,
  formatLocalTime,
  type RepeatRule,
  WEEKDAY_SHORT_NAMES,
} from '../../../../services/sessions/series/repeatRules';
import { parseStoredDay } from '../../../../shared/time/calendarDates';
import type { ServicePickerItem } from '../form/formItems';
import type { FormValues } from '../form/formValues';

export type RepeatFrequency = RepeatRule['pattern'];

export interface RepeatSettings {
  readonly isOn: boolean;
  /** Set with the first switching on that had a date and a start time to begin from. */
  readonly isFilled: boolean;
  /** The session's day when the weekdays and the day of the month were set. */
  readonly date: Date | null;
  readonly frequency: RepeatFrequency;
  /** 0 for Sunday, in the order in which they were chosen. */
  readonly days: readonly number[];
  readonly monthlyDay: number;
  /** Null for the end of the authorization. */
  readonly chosenEndDate: Date | null;
}

export const REPEAT_FREQUENCIES: readonly { readonly key: RepeatFrequency; readonly label: string }[] = [
  { key: 'weekly', label: 'Weekly' },
  { key: 'biweekly', label: 'Biweekly' },
  { key: 'monthly', label: 'Monthly' },
];
export const WEEKDAY_NAMES = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const;
export const WEEKDAY_LETTERS = WEEKDAY_NAMES.map((name) => name.charAt(0));

export const NO_REPEAT: RepeatSettings = {
  isOn: false,
  isFilled: false,
  date: null,
  frequency: 'weekly',
  days: [],
  monthlyDay: 1,
  chosenEndDate: null,
};

/** Switching on starts from the session's own day; switching off keeps the settings. */
export function switchRepeat(
  settings: RepeatSettings,
  isOn: boolean,
  { date, startTime }: FormValues,
): RepeatSettings {
  if (!isOn || !date || !startTime) return { ...settings, isOn };
  return { ...NO_REPEAT, isOn, isFilled: true, date, days: [getDay(date)], monthlyDay: getDate(date) };
}

/** The settings for another day of the session: it takes the place of the old one, unless the user has chosen it already. */
export function settingsOn(settings: RepeatSettings, date: Date | null): RepeatSettings {
  const { date: before, days, monthlyDay } = settings;
  if (!before || !date || isSameDay(before, date)) return settings;
  const [oldDay, newDay] = [getDay(before), getDay(date)];
  return {
    ...settings,
    date,
    days: days.includes(newDay) ? days : days.map((day) => (day === oldDay ? newDay : day)),
    monthlyDay: monthlyDay === getDate(before) ? getDate(date) : monthlyDay,
  };
}

export function toggleDay(days: readonly number[], day: number): readonly number[] {
  return days.includes(day) ? days.filter((other) => other !== day) : [...days, day];
}

/** The last day that the authorization covers, as "yyyy-MM-dd". */
export function authorizationBound(service: ServicePickerItem | null): string | null {
  const ends = [service?.endDate, service?.authorizationEndDate].flatMap((end) =>
    end ? [end.slice(0, 10)] : [],
  );
  return ends.sort()[0] ?? null;
}

export function repeatEndDate({ chosenEndDate }: RepeatSettings, bound: string | null): Date | null {
  return chosenEndDate ?? (bound === null ? null : parseStoredDay(bound));
}

/** Null while something is missing that the rule can't do without. */
export function buildRepeatRule(
  settings: RepeatSettings,
  { date, startTime: start, endTime: end }: FormValues,
  endDate: Date | null,
): RepeatRule | null {
  if (!settings.isOn || !date || !start || !end || !endDate) return null;
  const { frequency: pattern, days, monthlyDay } = settings;
  const startTime = formatLocalTime(start);
  const endTime = formatLocalTime(end);
  const period = { pattern, startDate: formatLocalDate(date), endDate: formatLocalDate(endDate) };
  if (pattern === 'monthly') {
    return { ...period, monthlyDay, monthlyStartTime: startTime, monthlyEndTime: endTime };
  }
  const weekdays = WEEKDAY_SHORT_NAMES.filter((_name, index) => days.includes(index));
  return { ...period, days: weekdays.map((day) => ({ day, startTime, endTime })) };
}
