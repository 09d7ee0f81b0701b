// Which rows a push tries. A row that failed too often is parked: it is tried once an hour, or, as the update of a
// submitted session, with every push for a while longer.

import type { PendingChange } from '../../../../database/base/types';
import { isParkedRetryWithheld } from '../../../../database/tables/syncedTables';
import { steadyNow } from '../../../../shared/time/steadyClock';
import { forceNextSessionNoteVersionSend } from '../signatures/sendOwedSessionNoteVersions';
import { retrySignatureUploadsNow } from '../signatures/signatureUploadDelays';
import type { PushPlan } from './planPush';
import { isParked } from './pushTables';

const PARKED_RETRY_INTERVAL_MS = 60 * 60_000;
const MAX_SUBMITTED_ATTEMPTS = 50;

export interface PushLanes {
  attempted: PendingChange[];
  unattempted: PendingChange[];
  parked: PendingChange[];
  isOnSubmittedLane: (change: PendingChange) => boolean;
  /** Parked, and tried again on schedule. */
  isOnRetryLane: (change: PendingChange) => boolean;
  isRetryDue: boolean;
}

let scheduledParkedRetryAt = 0;

/** For a sync that the user asked for, and a sign-out: what was held back after a failure doesn't wait for its time. */
export function retryHeldChangesNow(): void {
  scheduledParkedRetryAt = 0;
  forceNextSessionNoteVersionSend();
  retrySignatureUploadsNow();
}

/** To be called when a push tries parked rows on schedule. */
export function scheduleNextParkedRetry(): void {
  scheduledParkedRetryAt = steadyNow() + PARKED_RETRY_INTERVAL_MS;
}

export function choosePushLanes({ candidates, submittedIds }: PushPlan): PushLanes {
  const isOnSubmittedLane = ({ id, attempts }: PendingChange) =>
    submittedIds.has(id) && attempts < MAX_SUBMITTED_ATTEMPTS;
  const isOnRetryLane = (change: PendingChange) =>
    isParked(change) &&
    !isOnSubmittedLane(change) &&
    !isParkedRetryWithheld(change.tableName, change.operation);
  const isRetryDue = steadyNow() >= scheduledParkedRetryAt && candidates.some(isOnRetryLane);
  const isAttempted = (change: PendingChange) =>
    !isParked(change) || isOnSubmittedLane(change) || (isRetryDue && isOnRetryLane(change));
  return {
    attempted: candidates.filter(isAttempted),
    unattempted: candidates.filter((change) => !isAttempted(change)),
    parked: candidates.filter(isParked),
    isOnSubmittedLane,
    isOnRetryLane,
    isRetryDue,
  };
}
