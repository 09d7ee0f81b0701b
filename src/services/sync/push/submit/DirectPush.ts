// One direct push of rows of one table. It waits for whatever else may still land of them, sends them as they stand now,
// and accounts for each: delivered, maybe on the wire, or untouched.

import { isE2eSyncDisabled } from '../../../../config/e2eMode';
import { makeConnectionGenerationGuard } from '../../../../database/base/connectionGeneration';
import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import {
  type ClaimedPendingChange,
  markPendingChangesInFlight,
} from '../../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { chunked } from '../../../../shared/chunked';
import { normalizeEtag } from '../../../../shared/ids/entityTags';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { sleep } from '../../../../shared/time/waiting';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { BrevanPushRowError } from '../../../http/brevanPushErrors';
import { unansweredError } from '../../../http/refuseForeignAnswers';
import { isDeletedRow, readTableRows } from '../../pull/requests/fetchReferencedRows';
import { pullScopeHeaders } from '../../pull/requests/pullScope';
import { checkPushIdentity } from '../checkPushIdentity';
import { recordSendings } from '../order/queueRows';
import { createPushContext, type PushContext } from '../PushContext';
import { BREVAN_PUSH_CHUNK_SIZE, postBrevanPushChunks } from '../platform/brevanPushClient';
import { brevanPushOrgId } from '../platform/brevanPushRoute';
import { isApplied, upsertOf } from '../platform/platformRowPush';
import { columnsNotHeld } from '../refusals/compareWithServerCopy';
import { pushVerdictOf } from '../refusals/pushVerdict';
import { assignedVersionOf } from '../rows/assignedVersionOf';
import { buildPushBody } from '../rows/cleanRecordForPush';
import { dropUnheldLookups } from '../rows/dropUnheldLookups';
import { RowAttempt } from '../rows/RowAttempt';
import { chunkIds } from '../rows/readServerRecords';
import { RowHolds } from './RowHolds';
import { type DirectPushRow, readDirectPushRows, selectRows } from './readDirectPushRows';
import { settleDeliveredRows } from './settleDeliveredRows';
import { type DirectPushDeliveryMap, stampRecordVersions } from './stampRecordVersions';

export interface DirectPushRequest {
  readonly table: string;
  readonly entityLogicalName: string;
  readonly ids: readonly string[];
  /** Sends only the rows that have a queued change, and settles those. */
  readonly claims: boolean;
  readonly generation: number;
  /** How the record API takes the rows: they must exist there, or may be new. */
  readonly operation: 'update' | 'upsert';
}

const REQUEST_TYPE =
  'Brevan.Fendrix.Common.RequestPayloads.DynamicsRecords.PostRecordsRequest, Brevan.Fendrix.Common';

/** Stands for the queued change of a row that is sent without touching the queue. */
const UNQUEUED: Omit<PendingChange, 'tableName' | 'recordId'> = {
  id: '',
  operation: 'update',
  createdAt: '',
  attempts: 0,
  dirtyFields: null,
  baseValues: null,
  deletedFromSessionId: null,
  revision: 0,
  inFlightRevision: null,
  sentValues: null,
};

const log = logger.child('OstrelDirectPush');

/** Rejects when not every row was taken; what was taken by then is settled. */
export async function pushDirectly(request: DirectPushRequest): Promise<DirectPushDeliveryMap> {
  if (isE2eSyncDisabled() || request.ids.length === 0) return {};
  makeConnectionGenerationGuard(request.generation)();
  return new DirectPush(request).run();
}

class DirectPush {
  private readonly context: PushContext;
  /** Null when the rows go to the record API. */
  private readonly orgId = brevanPushOrgId();
  private readonly holds: RowHolds;
  /** The rows whose request has started. */
  private sent: readonly DirectPushRow[] = [];
  private readonly delivered = new Map<string, string | null>();

  constructor(private readonly request: DirectPushRequest) {
    // The signal stands for this push where an identity is verified; it is never aborted.
    const { signal } = new AbortController();
    this.context = createPushContext(signal, request.generation, Date.now(), []);
    this.holds = new RowHolds(request.table, request.ids, request.generation);
  }

  async run(): Promise<DirectPushDeliveryMap> {
    const { signal, beforeWrite } = this.context;
    try {
      await this.holds.waitForOthers();
      beforeWrite();
      const rows = await readDirectPushRows(await this.readAttempts(), this.orgId !== null);
      beforeWrite();
      if (rows.length === 0) return {};
      // Nobody's work travels with another person's token.
      await checkPushIdentity(signal);
      beforeWrite();
      await this.recordSending(rows);
      try {
        await this.send(rows);
      } catch (error) {
        await this.accountForFailure(error);
        throw error;
      }
      await this.settle();
      return Object.fromEntries(this.delivered);
    } finally {
      this.holds.release();
    }
  }

  // --- Before the request -------------------------------------------------------------------------

  private async readAttempts(): Promise<RowAttempt[]> {
    const { table, ids, claims } = this.request;
    if (claims) return this.claimChanges();
    // The queued change stays as it is, but from now on the server may have the row.
    await this.markInFlight();
    const records = await selectRows(databaseService, table, ids);
    return records.map((record) =>
      this.toAttempt({ ...UNQUEUED, tableName: table, recordId: String(record.id), record }),
    );
  }

  /** Waits until no earlier, unanswered request can overwrite what these rows hold now. */
  private async claimChanges(): Promise<RowAttempt[]> {
    for (;;) {
      const changes = await this.markInFlight();
      const attempts = changes.map((change) => this.toAttempt(change));
      const waitMs = Math.max(0, ...attempts.map((attempt) => attempt.remainingWaitMs()));
      if (waitMs === 0) return attempts;
      this.holds.assertHeld();
      await sleep(waitMs);
      this.context.beforeWrite();
    }
  }

  /** Rejects when the queue can't be read: the session must not go without rows that may wait there. */
  private markInFlight(): Promise<ClaimedPendingChange[]> {
    const { table, ids } = this.request;
    return markPendingChangesInFlight(table, ids, this.context.beforeWrite);
  }

  private toAttempt({ record, ...change }: ClaimedPendingChange): RowAttempt {
    const { context, holds } = this;
    const attempt = new RowAttempt({ context, change, hold: holds.of(change.recordId) });
    attempt.content = record;
    return attempt;
  }

  /** Should the answer get lost, the next push can tell these rows on the server from somebody else's. */
  private async recordSending(rows: readonly DirectPushRow[]): Promise<void> {
    if (!this.request.claims) return;
    try {
      await recordSendings(
        rows.map(({ attempt }) => attempt),
        this.context,
      );
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.warn('could not record what a direct push sends (non-fatal):', error);
    }
  }

  // --- The request --------------------------------------------------------------------------------

  private send(rows: readonly DirectPushRow[]): Promise<void> {
    return this.orgId === null ? this.sendThroughRecordApi(rows) : this.sendThroughPlatform(rows, this.orgId);
  }

  /** In pieces: thousands of trials take the server longer than a request may last. */
  private async sendThroughRecordApi(rows: readonly DirectPushRow[]): Promise<void> {
    const { entityLogicalName, operation } = this.request;
    for (const chunk of chunked(rows, BREVAN_PUSH_CHUNK_SIZE)) {
      const Records = chunk.map(({ id, columns }) => ({
        Item1: id,
        Item2: operation === 'upsert' ? { [`${entityLogicalName}id`]: id, ...columns } : columns,
      }));
      this.context.beforeWrite();
      this.holds.markSent(this.sent.length > 0);
      this.sent = rows.slice(0, this.sent.length + chunk.length);
      const answer = await apiClient.post<unknown>(
        `/api/record/${operation}`,
        { $type: REQUEST_TYPE, EntityLogicalName: entityLogicalName, Records },
        { expectSubject: cycleVerifiedSubject(this.context.signal) },
      );
      const versions = new Map(
        Object.entries(Object(answer.data)).map(([id, version]) => [id.toLowerCase(), version]),
      );
      const unnamed = chunk.filter(({ id }) => !versions.has(id.toLowerCase()));
      const arrived = await this.readArrivedVersions(unnamed);
      for (const [id, version] of arrived.versions) versions.set(id, version);
      for (const { id } of chunk) {
        const version = versions.get(id.toLowerCase());
        if (version !== undefined) this.delivered.set(id, toVersion(version));
      }
      const missing = chunk.filter(({ id }) => !this.delivered.has(id));
      if (missing.length === 0) continue;
      // Only the server itself names rows. An answer without any may be somebody else's, unless the rows have failed before.
      const isRefusal =
        arrived.isCertain &&
        (unnamed.length < chunk.length || missing.every(({ attempt }) => attempt.change.attempts > 0));
      throw isRefusal
        ? new BrevanPushRowError({ refused: 'left out of the answer' })
        : unansweredError(answer, 'no word of some rows');
    }
  }

  /**
   * Of rows that the answer doesn't name, what the server holds tells whether they have reached it, as in `sendRowToServer`.
   * Those that haven't are left out: the session must not go without them. It isn't certain while the server can't be asked.
   */
  private async readArrivedVersions(
    rows: readonly DirectPushRow[],
  ): Promise<{ versions: [id: string, version: string | null][]; isCertain: boolean }> {
    const { table } = this.request;
    const batches = await Promise.all(
      chunkIds(rows.map(({ id }) => id)).map((ids) =>
        readTableRows(table, ids, { headers: pullScopeHeaders() }).catch(() => null),
      ),
    );
    const copies = batches.flatMap((batch) => batch ?? []);
    const arrived = rows.map(async ({ id, attempt, columns }): Promise<[string, string | null][]> => {
      const copy = copies.find((row) => idsEqual(String(row.id), id));
      if (!copy || isDeletedRow(copy)) return [];
      const record = await dropUnheldLookups(table, attempt.content ?? {}, { knownOnly: true });
      const body = Object.entries(buildPushBody(attempt.change, record, 'POST'));
      // This form has more empty values than were sent.
      const sent = Object.fromEntries(body.filter(([column, value]) => value !== null || column in columns));
      const isHeld = (await columnsNotHeld(table, sent, copy)).length === 0;
      return isHeld ? [[id.toLowerCase(), assignedVersionOf(copy, null)]] : [];
    });
    return { versions: (await Promise.all(arrived)).flat(), isCertain: !batches.includes(null) };
  }

  private async sendThroughPlatform(rows: readonly DirectPushRow[], orgId: string): Promise<void> {
    // Without a version: the server takes the rows as they are submitted, whatever it holds.
    const changes = rows.map(({ id, columns }) => upsertOf(this.request.table, { ...columns, id }));
    const results = await postBrevanPushChunks(changes, {
      orgId,
      expectSubject: cycleVerifiedSubject(this.context.signal),
      beforeChunk: (sentCount) => {
        this.context.beforeWrite();
        this.holds.markSent(this.sent.length > 0);
        this.sent = rows.slice(0, sentCount);
      },
      onChunkAnswered: (firstIndex, answers) => {
        for (const [index, answer] of answers.entries()) {
          const row = rows[firstIndex + index];
          if (row && isApplied(answer)) this.delivered.set(row.id, toVersion(answer?.version));
        }
      },
    });
    const failed = results.filter((result) => !isApplied(result));
    if (failed.length === 0) return;
    // A line that may still land decides over one that was refused.
    const open = failed.findIndex((result) => !result || result.retry);
    throw new BrevanPushRowError(failed[Math.max(open, 0)] ?? null);
  }

  // --- After the request --------------------------------------------------------------------------

  private async accountForFailure(error: unknown): Promise<void> {
    const { table, generation } = this.request;
    if (pushVerdictOf(error) === 'unanswered') {
      for (const { id, attempt } of this.sent) if (!this.delivered.has(id)) attempt.recordUncertain();
    }
    this.context.beforeWrite();
    if (this.delivered.size === 0) return;
    await this.settle();
    try {
      await stampRecordVersions(table, Object.fromEntries(this.delivered), generation);
    } catch (stampError) {
      if (stampError instanceof SyncCancelledError) throw stampError;
      log.warn('could not stamp the versions of rows an earlier chunk delivered (non-fatal):', stampError);
    }
  }

  private settle(): Promise<void> {
    return settleDeliveredRows({
      table: this.request.table,
      rows: this.sent.filter(({ id }) => (this.delivered.get(id) ?? null) !== null),
      holds: this.holds,
      usesPlatform: this.orgId !== null,
      checkGeneration: this.context.beforeWrite,
    });
  }
}

const toVersion = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? normalizeEtag(String(value)) : null;
