/*
 * Words for a part's hours and sessions. Exactly 1 takes the singular, so 0 and 0.5 read "0 hrs"
 * and "0.5 hrs".
 */
import { sessionCountText } from '../monthGrid/monthWeeks';
import { BILLABLE_PART_LABELS, type BillablePart, type BillableShare } from './billableSummary';

export const hoursText = (hours: number): string => `${hours} ${hours === 1 ? 'hr' : 'hrs'}`;

/** "To submit, 1.5 hrs, 2 sessions" */
export const partLabel = (part: BillablePart, { hours, sessions }: BillableShare): string =>
  `${BILLABLE_PART_LABELS[part]}, ${hoursText(hours)}, ${sessionCountText(sessions)}`;
