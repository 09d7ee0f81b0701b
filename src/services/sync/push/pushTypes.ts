// What travels between the parts of a push, and the lines of the platform's push endpoint.

import type { PendingChange } from '../../../database/types';

/** One line of a push request: the row as the server is to hold it, or its deletion. */
export type PushChange =
  | {
      t: string;
      op: 'upsert';
      id: string;
      /** The row version that the change was made from; null for a row that the server never acknowledged. */
      base: string | null;
      /** Without `id` and `version`. */
      row: Record<string, unknown>;
    }
  | { t: string; op: 'delete'; id: string };

/** One line of the answer. */
export interface PushResult {
  t?: string;
  id?: string;
  ok?: boolean;
  version?: string;
  /** The server holds these values already. */
  unchanged?: boolean;
  /** The base is not the server's version any more; `row` is what the server holds. */
  conflict?: boolean;
  row?: Record<string, unknown>;
  refused?: string;
  retry?: boolean;
  /** A row that the change needs and the server doesn't hold. */
  missing?: { t: string; id: string };
  error?: string;
  code?: string;
  reason?: string;
}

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
