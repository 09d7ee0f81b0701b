// How far the push of one row has come: what a failure means depends on it.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { markPushHoldSent, type PushHold } from '../order/pushHolds';
import type { PushContext, RowPush } from '../PushContext';
import { type PostPushCallback, type RowPushResult, STAYS_QUEUED } from '../pushTypes';
import {
  hasUnsettledRequest,
  maySendRow,
  type RowSnapshot,
  recordSentUnsettled,
  remainingRowWaitMs,
  rowContentKey,
} from './sentRows';

const log = logger.child('Sync');

export class RowAttempt implements RowPush {
  readonly context: PushContext;
  readonly hold: PushHold;
  /** As claimed, once that is done. */
  change: PendingChange;
  /** The local row that is sent. */
  content: SqlRow | null = null;
  /** What the request carries, for the support report. */
  body: Record<string, unknown> | null = null;
  /** What earlier requests have sent; the change's own `sentValues` hold this one's too. */
  earlierSentValues: string | null = null;
  /** What follows once the server has the row, also after a conflict. */
  callbacks: PostPushCallback[] = [];
  /** The server was asked whether it has the row already. */
  isAskedAbout = false;
  /** A request has started. */
  isSent = false;
  /** The server's answer came back. */
  isAnswered = false;

  constructor({ context, change, hold }: RowPush) {
    this.context = context;
    this.change = change;
    this.hold = hold;
  }

  /** Gives the result to end with while an earlier request of the row may still land. */
  waitsForEarlierRequest(): RowPushResult | null {
    const { tableName, recordId } = this.change;
    if (!hasUnsettledRequest(tableName, recordId)) return null;
    if (maySendRow(tableName, recordId, this.snapshot())) return null;
    log.warn(
      '[sync] holding newer content back while an earlier request for its queue row may still land',
      this.breadcrumb(),
    );
    return STAYS_QUEUED;
  }

  /** For a push that waits: how long an earlier request of the row may still land over this one. */
  remainingWaitMs(): number {
    return remainingRowWaitMs(this.change.tableName, this.change.recordId, this.snapshot());
  }

  /** Should the answer get lost, the row on the server can be told from somebody else's by this. */
  async recordSending(row: SqlRow): Promise<void> {
    const { beforeWrite } = this.context;
    try {
      const sentValues = await databaseService.recordSentRow(this.change, row, beforeWrite);
      this.change = { ...this.change, sentValues };
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.warn('[sync] could not record what a push sends', error);
    }
  }

  /** To be called right before the request; gives the result to end with when another push took the row. */
  beginSending(): RowPushResult | null {
    if (!markPushHoldSent(this.hold)) return this.rowTaken();
    this.isSent = true;
    return null;
  }

  rowTaken(): RowPushResult {
    log.warn(
      '[sync] not sending a queue row another push took while this one was reading it',
      this.breadcrumb(),
    );
    return STAYS_QUEUED;
  }

  /** The request may still land although nobody waits for its answer. */
  recordUncertain(): void {
    recordSentUnsettled(this.change.tableName, this.change.recordId, this.snapshot());
  }

  private snapshot(): RowSnapshot {
    const { id, revision } = this.change;
    return { id, revision, ...(this.content && { content: rowContentKey(this.content) }) };
  }

  private breadcrumb(): object {
    return { ...BREADCRUMB_ONLY, table: this.change.tableName };
  }
}
