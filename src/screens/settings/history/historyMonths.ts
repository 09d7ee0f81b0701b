// Months as the history download counts them: 12 × year + month, January being 0.
import { type BackdatedCheckpoint, monthsBrought } from '../../../services/sync/backfill/backfillCheckpoint';

/** January 2020. */
export const HISTORICAL_SYNC_EARLIEST_MONTH = 24240;

const MONTH_NAMES = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export const currentMonth = (now = new Date()): number => 12 * now.getFullYear() + now.getMonth();

export function monthLabel(month: number): string {
  return `${MONTH_NAMES[month % 12]} ${Math.floor(month / 12)}`;
}

/** "YYYY-MM" */
export function monthText(month: number): string {
  return `${Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}`;
}

export function monthsBackText(monthsBack: number): string {
  if (monthsBack === 0) return 'this month';
  return monthsBack === 1 ? 'last month' : `${monthsBack} months ago`;
}

/** The latest month that is still to be fetched. `floor` is the earliest one that has been. */
export function latestSelectableMonth(floor: number | null, now = currentMonth()): number {
  return floor === null ? now : Math.min(now, floor - 1);
}

export function clampMonth(month: number, floor: number | null): number {
  return Math.max(HISTORICAL_SYNC_EARLIEST_MONTH, Math.min(month, latestSelectableMonth(floor)));
}

/** How many months of history the device holds for certain, counted from now. */
export function monthsHeld(
  floor: number | null,
  checkpoint: BackdatedCheckpoint | null,
  now = currentMonth(),
): number {
  return floor === null ? monthsBrought(checkpoint) : Math.max(0, now - floor);
}
