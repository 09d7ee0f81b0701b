// Records a timing of at least a second. Nothing can be stored for a target whose duration type is missing.

import { logger } from '../../ground/logger/logger';
import type { TargetListItem } from '../../services/observations/TargetListItem';
import { hasWholeSecond, toDurationMeasureDetail } from '../../shared/time/durations';
import type { DataCollectionStore } from './DataCollectionState';
import { recordDataPoint } from './dataPoints';
import { findListRow, findOpenTarget } from './listRows';

const log = logger.child('DataCollectionStore');

/** False when nothing was recorded that could have been: the caller keeps its stopwatch. */
export function recordDuration(store: DataCollectionStore, targetId: string, durationMs: number): boolean {
  const target = findOpenTarget(store, targetId) ?? findListRow(store, targetId);
  if ((target && refuseWithoutDurationType(target)) || !hasWholeSecond(durationMs)) return true;
  return recordDataPoint(store, targetId, { durationMs });
}

/** The target's screen tells the clinician what is missing. */
export function refuseWithoutDurationType(target: TargetListItem): boolean {
  if (target.formOfMeasure !== 'duration' || toDurationMeasureDetail(target.durationType)) return false;
  log.note('duration target has no Duration-Type configured; refusing to record');
  return true;
}
