const TYPED_TIME = /^(\d{1,2})(?:[:.]?(\d{2}))?\s*(am|pm)?$/;

/** "2:30" is in the afternoon: at night there are no sessions. "02:30" is of a clock with 24 hours. */
const AFTERNOON_HOUR = /^[1-6]$/;

/** The typed time of day on `day`, or null when the text cannot mean one. A bare hour up to 12 could mean two. */
export function parseTypedTime(text: string, day: Date): Date | null {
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
  const isPm = half ? half === 'pm' : AFTERNOON_HOUR.test(hourText);
  const hours = half || isPm ? (typedHour % 12) + (isPm ? 12 : 0) : typedHour;
  const time = new Date(day);
  time.setHours(hours, minutes, 0, 0);
  return time;
}
