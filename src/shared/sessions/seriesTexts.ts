// What the user reads while a repeating series of sessions is made. A count that is missing is left out.

export interface SeriesSaving {
  /** 0 while the schedule is checked, 1 while the series is created. */
  readonly step: 0 | 1;
  readonly count: number | null;
}

type Count = number | null | undefined;

export function seriesSessionCount(count: number): string {
  return `${count} session${count === 1 ? '' : 's'}`;
}

export function seriesSavingTitle({ count }: SeriesSaving): string {
  return count ? `Saving ${seriesSessionCount(count)}` : 'Saving your sessions';
}

export function seriesCreatedMessage(count: Count): string {
  const sessions = count ? seriesSessionCount(count) : 'Your sessions';
  return `Repeating series created. ${sessions} will appear over the next few minutes.`;
}

export function seriesReadyMessage(count: Count): string {
  const sessions = count ? seriesSessionCount(count) : 'Your repeating sessions';
  return `${sessions} ${count === 1 ? 'is' : 'are'} ready.`;
}
