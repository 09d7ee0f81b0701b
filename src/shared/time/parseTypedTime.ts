import { set } from 'date-fns';

const TYPED_TIME = /^(\d{1,2})(?:[:.]?(\d{2}))?\s*([ap]m)?$/;

/** The typed time of day on `day`, or null when the text names none. A bare hour up to 12 could mean two. */
export function parseTypedTime(text: string, day: Date): Date | null {
  const match = TYPED_TIME.exec(text.trim().toLowerCase());
  if (!match) return null;
  const [, hourText, minuteText, half] = match;
  const hour = Number(hourText);
  const minutes = Number(minuteText ?? 0);
  const isHour = half ? hour >= 1 && hour <= 12 : hour <= 23 && (hour > 12 || minuteText !== undefined);
  if (!isHour || minutes > 59) return null;
  const hours = half ? (hour % 12) + (half === 'pm' ? 12 : 0) : hour;
  return set(day, { hours, minutes, seconds: 0, milliseconds: 0 });
}
