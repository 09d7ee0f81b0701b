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
import { joinPushWave, type PushAnswer, type PushWave } from '../platform/brevanPushBatches';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { isApplied, readUpsertAnswer, sendUpsertsToPlatform } from '../platform/platformRowPush';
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
import { forgetSending } from './queueRows';
import type { SettleTurns } from './SettleTurns';
import { haveAllArrived } from './waveSeats';

/** The row is read, and the body of its request built. */
type ReadyAttempt = RowAttempt & { content: SqlRow; body: Record<string, unknown> };

/** Signatures, sessions, and targets that may name a new prompt level take more than a request. */
const TABLES_WITH_OWN_STEPS: readonly string[] = ['kvt_attestation', 'kvt_encounterassignment', 'msemr_goal'];

/**
 * claim() sets the content and buildBody() the body, so a row that dropped out at either step
 * isn't ready and goes alone.
 */
const isReady = (attempt: RowAttempt): attempt is ReadyAttempt =>
  attempt.content !== null && attempt.body !== null;

/** Of any other row the server is asked first, or an earlier request may still land. */
const takesOneRequest = (attempt: RowAttempt): boolean =>
  !mayBeOnServer(attempt) && !hasUnsettledRequest(attempt.change.tableName, attempt.change.recordId);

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
  // Rows are grouped by table because a list request covers one table. The original order is
  // restored by id when the outcomes are gathered.
  const rowsByTable = new Map<string, PendingChange[]>();
  for (const change of rows) {
    const others = rowsByTable.get(change.tableName);
    if (others) others.push(change);
    else rowsByTable.set(change.tableName, [change]);
  }
  // Each push starts in its constructor, so the tables run side by side.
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

/**
 * Splits the rows into a list and single pushes. The list is claimed, given bodies, sent as one
 * request and settled together; the other rows go through pushHeldRow(). Both ways write to one
 * map of outcomes, and each row's hold has to be released once its outcome is known.
 */
export class TablePush {
  /** Ends once each row waits in the wave or is through; false when some didn't come to the wave. */
  readonly areInWave: Promise<boolean>;
  /** By the ids of the changes. */
  readonly outcomes: Promise<ReadonlyMap<string, RowOutcome>>;

  private readonly found = new Map<string, RowOutcome>();

  constructor(private readonly options: TablePushOptions) {
    // The work starts at once. begin() gives its two promises inside an object because an async
    // function that returned a promise directly would wait for it, and the wave could not be
    // reported before the end.
    const ready = this.begin();
    this.areInWave = ready.then(({ areInWave }) => areInWave);
    this.outcomes = ready.then(({ end }) => end).then(() => this.found);
  }

  private async begin(): Promise<{ areInWave: Promise<boolean>; end: Promise<unknown> }> {
    const { table, changes, context, wave } = this.options;
    const attempts: RowAttempt[] = [];
    for (const change of changes) {
      const hold = holdRow(change, context);
      // Without a hold the row isn't touched and stays queued.
      if (hold) attempts.push(new RowAttempt({ context, change, hold }));
      else this.found.set(change.id, LEFT_QUEUED);
    }
    const orgId = TABLES_WITH_OWN_STEPS.includes(table) ? null : brevanPushOrgIdIfEnabled();
    // Without an org id, or for a table with steps of its own, nothing is claimed here and each
    // row goes alone.
    const ready = orgId === null ? [] : await this.prepare(attempts);
    const listed = new Set<RowAttempt>(ready);
    // Whatever prepare() didn't give back goes alone: deletes, rows without a local record, rows
    // that the server must be asked about first, and those with incomplete lookups.
    const alone = attempts.filter((attempt) => !listed.has(attempt));
    // The seats are taken for all single rows before the first of them is pushed.
    const seats = alone.map(() => wave && joinPushWave(wave));
    const pushes = alone.map((attempt, index) => pushHeldRow(attempt, seats[index]));
    const sent = this.send(ready, orgId ?? '');
    // Read after send() has run up to its first wait, so it counts rows without a hold as well as
    // those refused just before sending. Neither kind comes to the wave.
    const areAllHere = this.found.size === 0;
    return {
      areInWave: haveAllArrived(seats, pushes).then((haveArrived) => haveArrived && areAllHere),
      end: Promise.all([this.noteOutcomes(alone, pushes), sent]),
    };
  }

  /** Those of the rows that can go as a list. What fails here fails again, and is told, when each row goes alone. */
  private async prepare(attempts: readonly RowAttempt[]): Promise<ReadyAttempt[]> {
    const { table } = this.options;
    try {
      // Deletes have no body to build, so they are left out of the claim and go alone.
      const claimed = await this.claim(attempts.filter(({ change }) => change.operation !== 'delete'));
      const simple = claimed.filter(takesOneRequest);
      const complete = await recordsWithHeldLookups(
        table,
        simple.flatMap(({ content }) => (content ? [content] : [])),
      );
      for (const attempt of simple) {
        // The lookup check gives back the same record objects, so membership is tested by
        // identity; a copied record would not be found.
        if (attempt.content && complete.has(attempt.content)) this.buildBody(attempt, attempt.content);
      }
      // These were claimed for sending but don't go with the list. The mark is taken back before
      // they are pushed alone, or they would look like rows with a request under way.
      await this.forgetSending(claimed.filter((attempt) => !isReady(attempt)));
      return claimed.filter(isReady);
    } catch (error) {
      log.debug('[sync] the rows of a request are pushed one by one', error);
      return [];
    }
  }

  /** Without those whose local row is gone. */
  private async claim(attempts: readonly RowAttempt[]): Promise<RowAttempt[]> {
    const { table, context } = this.options;
    const ids = attempts.map(({ change }) => change.id);
    const claims = await databaseService.claimPendingChanges(table, ids, {
      beforeWrite: context.beforeWrite,
      isForSending: true,
    });
    // The claim may be newer than the change that was queued at the start, so its operation,
    // fields and revisions replace the old ones before a body is built from them.
    return attempts.filter((attempt) => {
      const claim = claims.get(attempt.change.id);
      if (!claim?.record) return false;
      const { operation, dirtyFields, revision, inFlightRevision, sentValues } = claim;
      attempt.change = { ...attempt.change, operation, dirtyFields, revision, inFlightRevision, sentValues };
      attempt.content = claim.record;
      attempt.earlierSentValues = claim.earlierSentValues;
      return true;
    });
  }

  private buildBody(attempt: RowAttempt, row: SqlRow): void {
    const { change } = attempt;
    // What the claim says decides: an insert is posted, anything else that gets here is patched.
    const method: PushMethod = change.operation === 'insert' ? 'POST' : 'PATCH';
    attempt.body = buildPushBody(change, row, method);
    tracePush(attempt, method, attempt.body);
  }

  private async send(ready: readonly ReadyAttempt[], orgId: string): Promise<void> {
    const { table, context, wave } = this.options;
    const { signal } = context;
    // The whole list takes one seat, and takes it before the first wait, so that the wave knows of
    // it in time.
    const seat = wave && joinPushWave(wave);
    const sent = ready.filter((attempt) => {
      // beginSending() is called just when no earlier request is in the way. Either of them can
      // refuse, and the refusal becomes the row's outcome.
      const refusal = attempt.waitsForEarlierRequest() ?? attempt.beginSending();
      if (!refusal) return true;
      this.found.set(attempt.change.id, { status: 'fulfilled', value: refusal });
      // A refused row never reaches settle(), so its hold has to be released here.
      releasePushHold(attempt.hold);
      return false;
    });
    // Answers are matched to rows by position, so the list that is sent and the one that is
    // settled must be the same, without the refused rows.
    await this.settle(sent, await sendUpsertsToPlatform(table, sent, { orgId, signal, seat }));
  }

  private async settle(sent: readonly ReadyAttempt[], answers: readonly PushAnswer[]): Promise<void> {
    // Comes before the settling, so that rows whose request never left aren't taken for sent ones.
    await this.forgetSending(sent.filter((_, index) => wasNotSent(answers[index])));
    const taken: RowAttempt[] = [];
    const settlements: Settlement[] = [];
    const others: RowAttempt[] = [];
    const ends: Promise<RowPushResult>[] = [];
    for (const [index, answer] of answers.entries()) {
      const attempt = sent[index];
      if (!attempt) continue;
      // Say A is applied with a version, B is rejected, and C is new and applied without a
      // version: A is settled with the list, B and C each on their own.
      const settlement = answer.status === 'fulfilled' && this.settlementOf(attempt, answer.value);
      if (settlement) {
        taken.push(attempt);
        settlements.push(settlement);
      } else {
        others.push(attempt);
        ends.push(this.settleAlone(attempt, answer));
      }
    }
    await Promise.all([this.settleTaken(taken, settlements), this.noteOutcomes(others, ends)]);
  }

  /** For rows that didn't go out after all. */
  private async forgetSending(attempts: readonly RowAttempt[]): Promise<void> {
    if (attempts.length === 0) return;
    await forgetSending(attempts, this.options.context).catch((error: unknown) =>
      log.debug('[sync] rows that were not sent will be asked about', error),
    );
  }

  /** Null unless the server took the row and its version is known. */
  private settlementOf(
    { change, content, body }: ReadyAttempt,
    answer: PushResult | null,
  ): Settlement | null {
    if (!isApplied(answer)) return null;
    const { table } = this.options;
    const version = assignedVersionOf({ version: answer?.version }, body.version);
    // A row without a usable version in its local record is new to the server. Without an assigned
    // version it can't be settled in the list, as there would be nothing to rebase later changes
    // on.
    const isNew = !isUsableEtag(content.version);
    if (isNew && !version) return null;
    // The default applies when rebaseFor() gives no rebase: a new row then still records its first
    // version, and a known row goes without.
    const { rebase = isNew ? { table, version } : undefined } = rebaseFor(table, content, version);
    return { id: change.id, revision: change.revision, delivered: change, rebase };
  }

  private async settleTaken(taken: readonly RowAttempt[], settlements: readonly Settlement[]): Promise<void> {
    const { context, settleTurns } = this.options;
    if (taken.length === 0) return;
    // Set before the wait and the local write, so that a failure there is classified for a row
    // that the server has already answered.
    for (const attempt of taken) attempt.isAnswered = true;
    // Four requests of 200 rows reach the 800 of a full turn and settle at once; three of them
    // wait until nobody has joined for 25 ms. Without turns the rows settle right away.
    await settleTurns?.join(taken.length);
    try {
      await databaseService.removePendingChanges(settlements, context.beforeWrite);
      for (const { change, hold } of taken) {
        // Noted after the removal has succeeded, so a row is never reported as pushed while its
        // change could not be removed.
        this.found.set(change.id, PUSHED);
        releasePushHold(hold);
      }
    } catch (error) {
      // The removal is one call for all rows, so its error is classified for each of them.
      // noteOutcomes() also releases their holds.
      await this.noteOutcomes(
        taken,
        taken.map((attempt) => classifyPushFailure(error, attempt)),
      );
    }
  }

  private async settleAlone(attempt: ReadyAttempt, answer: PushAnswer): Promise<RowPushResult> {
    const { content: row, body } = attempt;
    try {
      // Thrown inside the try so that a rejected request and an unreadable answer are classified
      // in the same place.
      if (answer.status === 'rejected') throw answer.reason;
      const taken = await readUpsertAnswer(body, this.options.table, answer.value);
      // Set after reading, as readUpsertAnswer() can still throw; from here on a failure concerns
      // an answered row.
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
    // Waits for all of them without rejecting, so one failed row neither loses the outcomes of the
    // others nor keeps their holds. A rejection is stored as that row's outcome.
    const outcomes = await Promise.allSettled(ends);
    for (const [index, { change, hold }] of attempts.entries()) {
      const outcome = outcomes[index];
      if (outcome) this.found.set(change.id, outcome);
      releasePushHold(hold);
    }
  }
}
