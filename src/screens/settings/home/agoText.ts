import { formatDistance, max } from 'date-fns';

/** "5 minutes ago". The screen's clock lags by up to a minute: what is later than it has only just happened. */
export function agoText(date: Date, now: Date): string {
  return formatDistance(date, max([date, now]), { addSuffix: true });
}
