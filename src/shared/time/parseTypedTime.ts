import { set } from 'date-fns';

const TYPED_TIME = /^(\d{1,2})(?:[:.]?(\d{2}))?\s*(?:([ap])(?:\.?m\.?)?)?$/;

/** "2:30" is in the afternoon: at night there are no sessions. "02:30" is of a clock with 24 hours. */
const AFTERNOON_HOUR = /^[1-6]$/;
const HOUR_OF_TWELVE = /^(?:[1-9]|1[0-2])$/;

/**
 * The typed time of day on `day`, or null when the text cannot mean one. A bare hour up to 12 could mean two. Without "am" or
 * "pm" the time is the first from `start` on, if it has one: a session from 5 PM to "7:30" ends in the evening, and one from
 * 10 PM to "1:00" at night.
 */
export function parseTypedTime(text: string, day: Date, start?: Date | null): Date | null {
  const match = TYPED_TIME.exec(text.trim().toLowerCase());
  if (!match) return null;
  const [, hourText = '', minuteText, half] = match;
  const typedHour = Number(hourText);
  const minutes = Number(minuteText ?? 0);
  if (minutes > 59) return null;
  if (
    half ? typedHour < 1 || typedHour > 12 : typedHour > 23 || (typedHour <= 12 && minuteText === undefined)
  ) {
    return null;
  }
  const at = (hours: number) => set(day, { hours, minutes, seconds: 0, milliseconds: 0 });
  const [am, pm] = [at(typedHour % 12), at((typedHour % 12) + 12)];
  if (half) return half === 'p' ? pm : am;
  if (start && HOUR_OF_TWELVE.test(hourText)) return [am, pm].find((time) => time >= start) ?? am;
  return AFTERNOON_HOUR.test(hourText) ? pm : at(typedHour);
}
