// What the insights of a session read of a target in its list.
import type { TargetListItem } from '../../observations/TargetListItem';

export type InsightTarget = Pick<
  TargetListItem,
  | 'id'
  | 'name'
  | 'type'
  | 'formOfMeasure'
  | 'formOfMeasureDetail'
  | 'minTrials'
  | 'status'
  | 'achievementStatusId'
  | 'ratePeriod'
  | 'subDomainName'
>;
