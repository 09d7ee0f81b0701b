// One direct push of rows of one table. It waits for whatever else may still land of them, sends them as they stand now,
// and accounts for each: delivered, maybe on the wire, or untouched.

import { isE2eSyncDisabled } from '../../../../config/e2eMode';
import { makeConnectionGenerationGuard } from '../../../../database/base/connectionGeneration';
import { databaseService } from '../../../../database/databaseService';
import { addSentValues } from '../../../../database/queue/settlePendingChange';
import { logger } from '../../../../ground/logger/logger';
import {
  type ClaimedPendingChange,
  markPendingChangesInFlight,
} from '../../../../queries/pendingChangeReads';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { normalizeEtag } from '../../../../shared/ids/entityTags';
import { sleep } from '../../../../shared/time/waiting';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { BrevanPushRowError } from '../../../http/brevanPushErrors';
import { checkPushIdentity } from '../checkPushIdentity';
import { BREVAN_PUSH_CHUNK_SIZE, postBrevanPushChunks } from '../platform/brevanPushClient';
import { brevanPushOrgId } from '../platform/brevanPushRoute';
import { isApplied, upsertOf } from '../platform/platformRowPush';
import { pushVerdictOf } from '../refusals/pushVerdict';
import { dirtyColumnsOf } from '../rows/rowChanges';
import { recordSentUnsettled, remainingRowWaitMs } from '../rows/sentRows';
import { RowHolds } from './RowHolds';
import { type DirectPushRow, readDirectPushRows } from './readDirectPushRows';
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

const log = logger.child('OstrelDirectPush');

/** Rejects when not every row was taken; what was taken by then is settled. */
export async function pushDirectly(request: DirectPushRequest): Promise<DirectPushDeliveryMap> {
  if (isE2eSyncDisabled() || request.ids.length === 0) return {};
  makeConnectionGenerationGuard(request.generation)();
  return new DirectPush(request).run();
}

class DirectPush {
  private readonly checkGeneration: () => void;
  /** Null when the rows go to the record API. */
  private readonly orgId = brevanPushOrgId();
  private readonly holds: RowHolds;
  /** Stands for this push where an identity is verified; never aborted. */
  private readonly signal = new AbortController().signal;
  private claims = new Map<string, ClaimedPendingChange>();
  /** The rows whose request has started. */
  private sent: readonly DirectPushRow[] = [];
  private readonly delivered = new Map<string, string | null>();

  constructor(private readonly request: DirectPushRequest) {
    this.checkGeneration = makeConnectionGenerationGuard(request.generation);
    this.holds = new RowHolds(request.table, request.ids, request.generation);
  }

  async run(): Promise<DirectPushDeliveryMap> {
    try {
      await this.holds.waitForOthers();
      this.checkGeneration();
      const rows = await this.prepareRows();
      if (rows.length === 0) return {};
      // Nobody's work travels with another person's token.
      await checkPushIdentity(this.signal);
      this.checkGeneration();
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

  /** Waits until no earlier, unanswered request can overwrite what these rows hold now. */
  private async prepareRows(): Promise<DirectPushRow[]> {
    if (!this.request.claims) return this.readRows(this.request.ids);
    while (await this.claimChanges()) {
      let waitMs = this.longestWaitMs();
      if (waitMs === 0) {
        const rows = await this.readRows(this.claims.keys());
        waitMs = this.longestWaitMs(new Map(rows.map(({ id, content }) => [id, content])));
        if (waitMs === 0) return rows;
      }
      this.holds.assertHeld();
      await sleep(waitMs);
      this.checkGeneration();
    }
    return [];
  }

  private async claimChanges(): Promise<boolean> {
    const { table, ids } = this.request;
    this.claims = new Map();
    try {
      const changes = await markPendingChangesInFlight(table, ids, this.checkGeneration);
      this.claims = new Map(changes.map((change) => [change.recordId, change]));
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.warn('could not read pending changes (non-fatal) — pushing none:', error);
    }
    return this.claims.size > 0;
  }

  private longestWaitMs(contents?: ReadonlyMap<string, string>): number {
    const waits = [...this.claims.values()].map(({ id, recordId, revision }) =>
      remainingRowWaitMs(this.request.table, recordId, { id, revision, content: contents?.get(recordId) }),
    );
    return Math.max(0, ...waits);
  }

  private async readRows(ids: Iterable<string>): Promise<DirectPushRow[]> {
    const rows = await readDirectPushRows(databaseService, this.request.table, ids, {
      usesPlatform: this.orgId !== null,
      isInsert: (id) => this.claims.get(id)?.operation === 'insert',
      changedColumns: (id) => dirtyColumnsOf(this.claims.get(id)?.dirtyFields ?? null),
    });
    this.checkGeneration();
    return rows;
  }

  /** Should the answer get lost, the next push can tell these rows on the server from somebody else's. */
  private async recordSending(rows: readonly DirectPushRow[]): Promise<void> {
    const sentValues = new Map<string, string>();
    for (const { id, record } of rows) {
      const claim = this.claims.get(id);
      if (claim) sentValues.set(claim.id, addSentValues(claim, record));
    }
    if (sentValues.size === 0) return;
    try {
      await databaseService.recordSentValues(sentValues, this.checkGeneration);
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.warn('could not record what a direct push sends (non-fatal):', error);
    }
  }

  // --- The request --------------------------------------------------------------------------------

  private send(rows: readonly DirectPushRow[]): Promise<void> {
    return this.orgId === null ? this.sendThroughRecordApi(rows) : this.sendThroughPlatform(rows, this.orgId);
  }

  private async sendThroughRecordApi(rows: readonly DirectPushRow[]): Promise<void> {
    const { entityLogicalName, operation } = this.request;
    const Records = rows.map(({ id, columns }) => ({
      Item1: id,
      Item2: operation === 'upsert' ? { [`${entityLogicalName}id`]: id, ...columns } : columns,
    }));
    this.holds.markSent(false);
    this.sent = rows;
    const { data } = await apiClient.post<unknown>(
      `/api/record/${operation}`,
      { $type: REQUEST_TYPE, EntityLogicalName: entityLogicalName, Records },
      { expectSubject: cycleVerifiedSubject(this.signal) },
    );
    const versions = new Map(Object.entries(Object(data)).map(([id, value]) => [id.toLowerCase(), value]));
    for (const { id } of rows) {
      const version = versions.get(id.toLowerCase());
      if (version !== undefined) this.delivered.set(id, toVersion(version));
    }
  }

  private async sendThroughPlatform(rows: readonly DirectPushRow[], orgId: string): Promise<void> {
    // Without a version: the server takes the rows as they are submitted, whatever it holds.
    const changes = rows.map(({ id, columns }) => upsertOf(this.request.table, { ...columns, id }));
    const results = await postBrevanPushChunks(changes, {
      orgId,
      expectSubject: cycleVerifiedSubject(this.signal),
      beforeChunk: () => {
        this.checkGeneration();
        this.holds.markSent(this.sent.length > 0);
        this.sent = rows.slice(0, this.sent.length + BREVAN_PUSH_CHUNK_SIZE);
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
      for (const { id, content } of this.sent) {
        const claim = this.claims.get(id);
        if (this.delivered.has(id)) continue;
        recordSentUnsettled(table, id, { id: claim?.id ?? '', revision: claim?.revision, content });
      }
    }
    this.checkGeneration();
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
    const { claims, holds, checkGeneration } = this;
    const rows = this.sent.filter(({ id }) => (this.delivered.get(id) ?? null) !== null);
    return settleDeliveredRows({
      table: this.request.table,
      rows: new Map(rows.map((row) => [row.id, row])),
      claims,
      holds,
      usesPlatform: this.orgId !== null,
      checkGeneration,
    });
  }
}

const toVersion = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? normalizeEtag(String(value)) : null;
