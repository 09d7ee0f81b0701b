// What a push does with the queued changes: it claims them, records what it sends of them, and settles what the server took.

import { type GatheredCall, gatherInto, settleCalls } from '../../shared/calls/gatherCalls';
import type { LockingSqlExecutor, PendingChange, SqlRow, SqlRunner } from '../base/types';
import {
  addSentValues,
  type BeforeWrite,
  type Claim,
  type ClaimedChange,
  type ClaimedChanges,
  type ClaimOptions,
  claimRows,
  countFailedAttempt,
  recordSentValues,
  type Sending,
  type SettledChanges,
  type Settlement,
  type SettleOptions,
  settleRows,
} from './settlePendingChange';

/** What pushes ask of the queue while they wait for the write lock. */
interface PushTurn {
  readonly claims: GatheredCall<Claim, ClaimedChanges>[];
  readonly sendings: GatheredCall<Sending, void>[];
  readonly settlements: GatheredCall<SettledChanges, void>[];
}

export class PushedChanges {
  /** Waits for the write lock; whoever comes until then joins. */
  private nextTurn: PushTurn | null = null;

  constructor(private readonly db: LockingSqlExecutor) {}

  /** For a connection that closed. */
  reset(): void {
    this.nextTurn = null;
  }

  /** Marks the row as on the wire; the push sends exactly what this gives. Null when the row is gone. */
  async claimPendingChange(
    { id, tableName }: Pick<PendingChange, 'id' | 'tableName'>,
    beforeWrite?: BeforeWrite,
  ): Promise<ClaimedChange | null> {
    return (await this.claimPendingChanges(tableName, [id], { beforeWrite })).get(id) ?? null;
  }

  /** As `claimPendingChange`, for many changes of one table. */
  claimPendingChanges(
    tableName: string,
    ids: readonly string[],
    options: ClaimOptions = {},
  ): Promise<ClaimedChanges> {
    return gatherInto(this.joinTurn().claims, { ...options, tableName, ids });
  }

  /** To be called before each request of a claimed change, with the row that it carries; gives the new record. */
  async recordSentRow(
    change: Pick<PendingChange, 'id' | 'dirtyFields' | 'sentValues'>,
    record: SqlRow,
    beforeWrite?: BeforeWrite,
  ): Promise<string> {
    const sentValues = addSentValues(change, record);
    await this.recordSentValues(new Map([[change.id, sentValues]]), beforeWrite);
    return sentValues;
  }

  /** As `recordSentRow`, for the records of many changes, by the changes' ids. */
  recordSentValues(sentValues: ReadonlyMap<string, string>, beforeWrite?: BeforeWrite): Promise<void> {
    return gatherInto(this.joinTurn().sendings, { sentValues, beforeWrite });
  }

  removePendingChange(id: string, { beforeWrite, ...options }: SettleOptions = {}): Promise<void> {
    return this.removePendingChanges([{ ...options, id }], beforeWrite);
  }

  /** As `removePendingChange`, for many changes of one table. */
  removePendingChanges(settlements: readonly Settlement[], beforeWrite?: BeforeWrite): Promise<void> {
    return gatherInto(this.joinTurn().settlements, { settlements, beforeWrite });
  }

  async incrementPendingAttempt(
    id: string,
    claimedRevision?: number | null,
    beforeWrite?: BeforeWrite,
  ): Promise<void> {
    if (!beforeWrite) return countFailedAttempt(this.db, id, claimedRevision);
    await this.db.transaction(async (tx) => {
      beforeWrite();
      await countFailedAttempt(tx, id, claimedRevision);
    });
  }

  /**
   * Rows that are pushed together are written together, and a long push makes more of them ready while the database
   * writes: what it waits for before a request goes first.
   */
  private joinTurn(): PushTurn {
    if (this.nextTurn) return this.nextTurn;
    const turn: PushTurn = { claims: [], sendings: [], settlements: [] };
    this.nextTurn = turn;
    const close = () => {
      if (this.nextTurn === turn) this.nextTurn = null;
    };
    const db: SqlRunner = { executeSql: (sql, params) => this.db.executeSqlUnlocked(sql, params) };
    this.db
      .readUnderWriteLock(async () => {
        close();
        await Promise.all([
          ...inBatches(turn.claims).map((batch) => settleCalls(batch, (calls) => claimRows(db, calls))),
          settleCalls(turn.sendings, (calls) => recordSentValues(db, calls)),
          settleCalls(turn.settlements, (calls) => settleRows(db, calls)),
        ]);
      })
      .catch((error) => {
        close();
        for (const { reject } of [...turn.claims, ...turn.sendings, ...turn.settlements]) reject(error);
      });
    return turn;
  }
}

/** Rows that are claimed together: who claims many gets them without waiting for those of others. */
const ROWS_PER_CLAIM = 200;

function inBatches(claims: PushTurn['claims']): PushTurn['claims'][] {
  const batches: GatheredCall<Claim, ClaimedChanges>[][] = [];
  let rowCount = 0;
  for (const call of claims) {
    const batch = batches.at(-1);
    rowCount += call.item.ids.length;
    if (batch && rowCount <= ROWS_PER_CLAIM) {
      batch.push(call);
    } else {
      batches.push([call]);
      rowCount = call.item.ids.length;
    }
  }
  return batches;
}
