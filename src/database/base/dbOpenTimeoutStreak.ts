// How many opens in a row timed out on this installation. After a few of them, unlocking with the PIN sends the
// user to the password sign-in instead; nothing is deleted.
import { preferencesStorage } from '../../ground/storage/preferencesStorage';

export const DB_OPEN_TIMEOUT_STREAK_LIMIT = 3;

const STREAK_KEY = 'db_open_timeout_streak';

export function getDbOpenTimeoutStreak(): number {
  const streak = Number.parseInt(preferencesStorage.getString(STREAK_KEY) ?? '', 10);
  return Number.isFinite(streak) && streak > 0 ? streak : 0;
}

export function bumpDbOpenTimeoutStreak(): number {
  const streak = getDbOpenTimeoutStreak() + 1;
  preferencesStorage.setString(STREAK_KEY, String(streak));
  return streak;
}

export function clearDbOpenTimeoutStreak(): void {
  if (preferencesStorage.getString(STREAK_KEY) != null) preferencesStorage.remove(STREAK_KEY);
}
