// What stands beside a recorded item in the list of the session's items.

import { formatTime } from '../../../ground/dates/formatDates';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { measureOf } from '../../../shared/measures/MEASURES';
import { formatRateScore, ratePerPeriod } from '../../../shared/targets/rates';
import { formatDurationMs } from '../../../shared/time/durations';

/**
 * The kind of entry picks the text: an answer, a level, a duration or a rate. Events, steps and
 * choices have no such value to show, so their time stands in.
 */
export function recordedValue(target: TargetListItem, item: ObservationComponent): string {
  switch (measureOf(target).entry) {
    case 'trial':
      return answerText(item);
    case 'promptedTrial':
      return promptLevelText(target, item);
    case 'episode':
      return formatDurationMs(item.durationMs);
    case 'period':
      return rateText(target, item);
    case 'event':
    case 'steps':
    case 'choices':
      return recordedTime(item);
  }
}

function rateText(
  { ratePeriod }: TargetListItem,
  { value = 0, durationMs = 0 }: ObservationComponent,
): string {
  // The duration is converted from milliseconds to seconds: 120000 goes in as 120. If no rate
  // comes back, the plain value is formatted in its place.
  return formatRateScore(ratePerPeriod(value, durationMs / 1000, ratePeriod) ?? value, ratePeriod, 'lower');
}

/**
 * The mark for a later addition wins over the timestamp, even a valid one. A timestamp that can't
 * be parsed gives "--" and never reaches formatTime.
 */
export function recordedTime({ addedAfterSession, timestamp }: ObservationComponent): string {
  if (addedAfterSession) return 'Added after session';
  return Number.isNaN(Date.parse(timestamp)) ? '--' : formatTime(timestamp);
}

/**
 * A missing answer reads "No" as well, which is why promptLevelText tests for undefined before it
 * calls this.
 */
export const answerText = ({ isCorrect }: ObservationComponent): string => (isCorrect ? 'Yes' : 'No');

/** The name that the level has now; one that the target no longer has is marked. */
function promptLevelText(target: TargetListItem, item: ObservationComponent): string {
  const { promptLevels = [], definedPromptLevels = [] } = target;
  const { promptLevelId, promptLevelName, isCorrect } = item;
  // One from before prompting began has an answer alone.
  if (!promptLevelId) return promptLevelName || (isCorrect === undefined ? '—' : answerText(item));
  // The target's current levels are searched before the defined ones, so they win if an id is in
  // both.
  const level = [...promptLevels, ...definedPromptLevels].find(({ id }) => id === promptLevelId);
  if (level) return level.name;
  // The name kept on the item is the last resort; without one, only the placeholder is left.
  return promptLevelName ? `${promptLevelName} (deleted)` : '- ? -';
}
