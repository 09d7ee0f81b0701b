// Pushes rows of one table as a list: claimed, sent and settled together, a long queue is through in half the time that
// it takes row by row. A row that needs steps of its own goes alone, and so does one that the server didn't simply take.

import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import type { Settlement } from '../../../../database/queue/settlePendingChange';
import { logger } from '../../../../ground/logger/logger';
import { isUsableEtag } from '../../../../shared/ids/entityTags';
import type { PushResult } from '../../../http/pushLines';
import { wasNotSent } from '../../status/SyncCancelledBeforeSendError';
import type { PushContext } from '../PushContext';
import { joinPushWave, type PushWave } from '../platform/brevanPushBatches';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { isApplied, readUpsertAnswer, sendToPlatform, upsertOf } from '../platform/platformRowPush';
import { LEFT_QUEUED, type RowOutcome, type RowPushResult } from '../pushTypes';
import { classifyPushFailure } from '../refusals/classifyPushFailure';
import { mayBeOnServer } from '../rows/assertNotOnServer';
import { assignedVersionOf } from '../rows/assignedVersionOf';
import { buildPushBody, type PushMethod } from '../rows/cleanRecordForPush';
import { recordsWithHeldLookups } from '../rows/dropUnheldLookups';
import { holdRow, pushHeldRow } from '../rows/pushRow';
import { RowAttempt } from '../rows/RowAttempt';
import { rebaseFor } from '../rows/rebaseFor';
import { hasUnsettledRequest } from '../rows/sentRows';
import { settleAnswer } from '../settleAnswer';
import { tracePush } from '../tracePush';
import { releasePushHold } from './pushHolds';
import { forgetSending, type RecordedSending, recordSendings } from './queueRows';
import type { SettleTurns } from './SettleTurns';
import { haveAllArrived } from './waveSeats';

interface ListedRow {
  attempt: RowAttempt;
  row: SqlRow;
  body: Record<string, unknown>;
  /** What the queue has noted of it. */
  sending: RecordedSending;
}

type Answer = PromiseSettledResult<PushResult | null>;

/** Signatures, sessions, and targets that may name a new prompt level take more than a request. */
const TABLES_WITH_OWN_STEPS: readonly string[] = ['kvt_attestation', 'kvt_encounterassignment', 'msemr_goal'];

const PUSHED: RowOutcome = { status: 'fulfilled', value: { pushed: true } };

const log = logger.child('Sync');

export interface ChunkPush {
  /** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
  areInWave: Promise<boolean>;
  /** One for each row, in order. */
  outcomes: Promise<RowOutcome[]>;
}

/** The rows of one request, or of a tier that takes no more than one. Without a wave they don't wait for others. */
export function pushChunk(
  rows: readonly PendingChange[],
  context: PushContext,
  wave: PushWave | null,
  settleTurns?: SettleTurns,
): ChunkPush {
  const rowsByTable = new Map<string, PendingChange[]>();
  for (const change of rows) {
    const others = rowsByTable.get(change.tableName);
    if (others) others.push(change);
    else rowsByTable.set(change.tableName, [change]);
  }
  const pushes = [...rowsByTable].map(
    ([table, changes]) => new TablePush({ table, changes, context, wave, settleTurns }),
  );
  return {
    areInWave: Promise.all(pushes.map(({ areInWave }) => areInWave)).then((all) => !all.includes(false)),
    outcomes: Promise.all(pushes.map(({ outcomes }) => outcomes)).then((all) =>
      rows.map(({ id }) => all.find((outcomes) => outcomes.has(id))?.get(id) ?? LEFT_QUEUED),
    ),
  };
}

interface TablePushOptions {
  table: string;
  changes: readonly PendingChange[];
  context: PushContext;
  wave: PushWave | null;
  settleTurns?: SettleTurns;
}

export class TablePush {
  /** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
  readonly areInWave: Promise<boolean>;
  /** By the ids of the changes. */
  readonly outcomes: Promise<ReadonlyMap<string, RowOutcome>>;

  private readonly found = new Map<string, RowOutcome>();

  constructor(private readonly options: TablePushOptions) {
    const ready = this.begin();
    this.areInWave = ready.then(({ areInWave }) => areInWave);
    this.outcomes = ready.then(({ end }) => end).then(() => this.found);
  }

  private async begin(): Promise<{ areInWave: Promise<boolean>; end: Promise<unknown> }> {
    const { table, changes, context, wave } = this.options;
    const attempts: RowAttempt[] = [];
    for (const change of changes) {
      const hold = holdRow(change, context);
      if (hold) attempts.push(new RowAttempt({ context, change, hold }));
      else this.found.set(change.id, LEFT_QUEUED);
    }
    const orgId = TABLES_WITH_OWN_STEPS.includes(table) ? null : brevanPushOrgIdIfEnabled();
    const listed = orgId === null ? [] : await this.prepare(attempts);
    const listedAttempts = new Set(listed.map(({ attempt }) => attempt));
    const alone = attempts.filter((attempt) => !listedAttempts.has(attempt));
    const seats = alone.map(() => wave && joinPushWave(wave));
    const pushes = alone.map((attempt, index) => pushHeldRow(attempt, seats[index]));
    const sent = this.send(listed, orgId ?? '');
    const areAllHere = this.found.size === 0;
    return {
      areInWave: haveAllArrived(seats, pushes).then((haveArrived) => haveArrived && areAllHere),
      end: Promise.all([this.noteOutcomes(alone, pushes), sent]),
    };
  }

  /** Those of the rows that can go as a list. What fails here fails again, and is told, when each row goes alone. */
  private async prepare(attempts: readonly RowAttempt[]): Promise<ListedRow[]> {
    const { table, context } = this.options;
    try {
      const rows = await this.claim(attempts.filter(({ change }) => change.operation !== 'delete'));
      const complete = await recordsWithHeldLookups(table, [...rows.keys()]);
      const listed = [...rows].filter(([row]) => complete.has(row));
      const sendings = await recordSendings(
        listed.map(([, attempt]) => attempt),
        context,
      );
      return listed.flatMap(([row, attempt], index) => {
        const sending = sendings[index];
        return sending ? { attempt, row, body: this.bodyOf(attempt, row), sending } : [];
      });
    } catch (error) {
      log.debug('[sync] the rows of a request are pushed one by one', error);
      return [];
    }
  }

  /** The local rows as they are to be sent, without those that take more than a request. */
  private async claim(attempts: readonly RowAttempt[]): Promise<Map<SqlRow, RowAttempt>> {
    const { table, context } = this.options;
    const ids = attempts.map(({ change }) => change.id);
    const claims = await databaseService.claimPendingChanges(table, ids, {
      beforeWrite: context.beforeWrite,
    });
    const rows = new Map<SqlRow, RowAttempt>();
    for (const attempt of attempts) {
      const { record, ...claim } = claims.get(attempt.change.id) ?? { record: null };
      if (!record) continue;
      attempt.change = { ...attempt.change, ...claim };
      attempt.content = record;
      const { recordId, sentValues } = attempt.change;
      const isAskedAbout = mayBeOnServer(attempt, Boolean(sentValues));
      if (!isAskedAbout && !hasUnsettledRequest(table, recordId)) rows.set(record, attempt);
    }
    return rows;
  }

  private bodyOf(attempt: RowAttempt, row: SqlRow): Record<string, unknown> {
    const { change } = attempt;
    const method: PushMethod = change.operation === 'insert' ? 'POST' : 'PATCH';
    const body = buildPushBody(change, row, method);
    attempt.body = body;
    tracePush(attempt, method, body);
    return body;
  }

  private async send(listed: readonly ListedRow[], orgId: string): Promise<void> {
    const { table, context, wave } = this.options;
    const { signal } = context;
    const seat = wave && joinPushWave(wave);
    const sent: ListedRow[] = [];
    const requests: Promise<PushResult | null>[] = [];
    for (const row of listed) {
      const { attempt, body } = row;
      const refusal = attempt.waitsForEarlierRequest() ?? attempt.beginSending();
      if (refusal) {
        this.found.set(attempt.change.id, { status: 'fulfilled', value: refusal });
        releasePushHold(attempt.hold);
      } else {
        sent.push(row);
        requests.push(sendToPlatform(upsertOf(table, body), { orgId, signal, hold: attempt.hold, seat }));
      }
    }
    await this.settle(sent, await Promise.allSettled(requests));
  }

  private async settle(sent: readonly ListedRow[], answers: readonly Answer[]): Promise<void> {
    await this.forgetUnsent(sent.filter((_, index) => wasNotSent(answers[index])));
    const taken: RowAttempt[] = [];
    const settlements: Settlement[] = [];
    const others: RowAttempt[] = [];
    const ends: Promise<RowPushResult>[] = [];
    for (const [index, answer] of answers.entries()) {
      const row = sent[index];
      if (!row) continue;
      const settlement = answer.status === 'fulfilled' && this.settlementOf(row, answer.value);
      if (settlement) {
        taken.push(row.attempt);
        settlements.push(settlement);
      } else {
        others.push(row.attempt);
        ends.push(this.settleAlone(row, answer));
      }
    }
    await Promise.all([this.settleTaken(taken, settlements), this.noteOutcomes(others, ends)]);
  }

  private async forgetUnsent(rows: readonly ListedRow[]): Promise<void> {
    if (rows.length === 0) return;
    const sendings = rows.map(({ sending }) => sending);
    await forgetSending(sendings, this.options.context).catch((error: unknown) =>
      log.debug('[sync] rows that were not sent will be asked about', error),
    );
  }

  /** Null unless the server took the row and its version is known. */
  private settlementOf({ attempt, row, body }: ListedRow, answer: PushResult | null): Settlement | null {
    if (!isApplied(answer)) return null;
    const { table } = this.options;
    const { id, revision, operation: delivered } = attempt.change;
    const version = assignedVersionOf({ version: answer?.version }, body.version);
    const hadVersion = isUsableEtag(row.version);
    if (!hadVersion && !version) return null;
    const firstVersion = hadVersion ? {} : { rebase: { table, version } };
    return { id, revision, delivered, ...firstVersion, ...rebaseFor(table, row, version) };
  }

  private async settleTaken(taken: readonly RowAttempt[], settlements: readonly Settlement[]): Promise<void> {
    const { context, settleTurns } = this.options;
    if (taken.length === 0) return;
    for (const attempt of taken) attempt.isAnswered = true;
    await settleTurns?.join(taken.length);
    try {
      await databaseService.removePendingChanges(settlements, context.beforeWrite);
      for (const { change, hold } of taken) {
        this.found.set(change.id, PUSHED);
        releasePushHold(hold);
      }
    } catch (error) {
      await this.noteOutcomes(
        taken,
        taken.map((attempt) => classifyPushFailure(error, attempt)),
      );
    }
  }

  private async settleAlone({ attempt, row, body }: ListedRow, answer: Answer): Promise<RowPushResult> {
    try {
      if (answer.status === 'rejected') throw answer.reason;
      const taken = await readUpsertAnswer(body, this.options.table, answer.value);
      attempt.isAnswered = true;
      this.options.context.beforeWrite();
      return await settleAnswer(attempt, { row, answer: taken, callbacks: [], heldBack: [] });
    } catch (error) {
      return classifyPushFailure(error, attempt);
    }
  }

  private async noteOutcomes(
    attempts: readonly RowAttempt[],
    ends: readonly Promise<RowPushResult>[],
  ): Promise<void> {
    const outcomes = await Promise.allSettled(ends);
    for (const [index, { change, hold }] of attempts.entries()) {
      const outcome = outcomes[index];
      if (outcome) this.found.set(change.id, outcome);
      releasePushHold(hold);
    }
  }
}
