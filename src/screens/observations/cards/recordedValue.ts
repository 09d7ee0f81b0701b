// What stands beside a recorded item in the list of the session's items.

import { formatTime } from '../../../ground/dates/formatDates';
import { isDurationDetail, type ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { ratePerPeriod, rateUnitLabel } from '../../../shared/targets/rates';
import { formatDurationMs } from '../../../shared/time/durations';

export function recordedValue(target: TargetListItem, item: ObservationComponent): string {
  const { formOfMeasureDetail: detail, ratePeriod } = target;
  if (isDurationDetail(detail)) return formatDurationMs(item.durationMs);
  if (detail === 'dtt') return item.isCorrect ? 'Yes' : 'No';
  if (detail === 'dtt_prompting') return promptLevelText(target, item);
  if (detail !== 'rate_observation_period') return recordedTime(item);
  const { value = 0, durationMs = 0 } = item;
  return `${ratePerPeriod(value, durationMs / 1000, ratePeriod) ?? value} ${rateUnitLabel(ratePeriod, 'lower')}`;
}

export function recordedTime({ addedAfterSession, timestamp }: ObservationComponent): string {
  if (addedAfterSession) return 'Added after session';
  return Number.isNaN(Date.parse(timestamp)) ? '--' : formatTime(timestamp);
}

/** The name that the level has now; one that the target no longer has is marked. */
function promptLevelText({ promptLevels }: TargetListItem, item: ObservationComponent): string {
  const { promptLevelId, promptLevelName } = item;
  if (!promptLevelId) return promptLevelName || '—';
  const level = promptLevels?.find(({ id }) => id === promptLevelId);
  if (level) return level.name;
  return promptLevelName ? `${promptLevelName} (deleted)` : '- ? -';
}
