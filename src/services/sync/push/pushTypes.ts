// What travels between the parts of a push.

import type { PendingChange } from '../../../database/base/types';

export interface PushOutcome {
  /** Rows that were not held back by other work. */
  total: number;
  pushed: number;
  /** Rows left because they failed too often, or wait for one that did. */
  parked: number;
  /** Every failure may pass by itself: since when the oldest unsent row waits. */
  transientOnlySince?: string;
}

export interface RowPushResult {
  /** Settled: sent, dropped by a rule, or found settled. */
  pushed: boolean;
  postPushCallbacks?: PostPushCallback[];
  /** May pass by itself: no attempt is counted. */
  transient?: boolean;
  /** Something on this device failed, not the server. */
  localFault?: boolean;
  /** The server holds no row that this one refers to, of this table. */
  missingParentTable?: string;
  notPermitted?: boolean;
  /** Whether the server holds the rows referred to could not be checked. */
  lookupDeferred?: boolean;
  /** Keeps failing: other tables don't wait for it. */
  holdsNothingBack?: boolean;
}

/** The row stays as it is for the next push. */
export const STAYS_QUEUED: RowPushResult = { pushed: false, transient: true };

/** Rejected when the failure ends the whole push. */
export type RowOutcome = PromiseSettledResult<RowPushResult>;

export const LEFT_QUEUED: RowOutcome = { status: 'fulfilled', value: STAYS_QUEUED };

export interface PostPushCallback {
  kind: 'validationPolling' | 'signatureUploads';
  run: () => void;
}

/** One entry of the list that support reports carry. */
export interface PushFailureRecord {
  tableName: string;
  error: string;
  item: string;
}

export type QueuedRow = Pick<PendingChange, 'tableName' | 'recordId'>;

/** The same record in any spelling of its id. */
export const rowKeyOf = ({ tableName, recordId }: QueuedRow): string =>
  `${tableName.toLowerCase()}:${recordId.toLowerCase()}`;
