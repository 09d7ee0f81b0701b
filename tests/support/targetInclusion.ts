import type { TargetInclusion } from '../../src/services/observations/TargetInclusion';

/** What a list of targets tells of itself: it hides nothing but what the test names. */
export const targetInclusion = (
  counts: Pick<TargetInclusion, 'loaded' | 'shown'> & Partial<TargetInclusion>,
): TargetInclusion => ({
  hiddenByStatus: 0,
  hiddenByAssignment: 0,
  hiddenByUnconfigured: 0,
  hiddenByNoData: 0,
  hiddenByCreatedAfter: 0,
  assignmentFilter: 'applied',
  ...counts,
});
