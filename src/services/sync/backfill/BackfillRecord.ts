// Keeps the checkpoint of one run in step with it. Only tables that really came, or that the server can't give, count as
// done; what the run did not bring stays owed.

import { subMonths } from 'date-fns';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { oweFullRepullIfNotOwed } from '../pull/owed/owedRepulls';
import type { BackdatedPullResult } from '../pull/owed/runBackdatedPull';
import { UNREADABLE_LINE_MESSAGE } from '../pull/requests/createPullLineReader';
import { PULL_WATERMARK_FLOOR } from '../pull/requests/globalWatermark';
import { monthsSince, noteHistorySince } from '../pull/requests/pullScope';
import {
  type BackdatedCheckpoint,
  backdatedSyncCheckpointKey,
  readBackfillCheckpoint,
} from './backfillCheckpoint';

/** From then on a table that stays held is worth a report. */
const REPORTED_HELD_RUNS = 3;

const log = logger.child('SyncService');

export class BackfillRecord {
  private readonly key: string;

  constructor(
    /** The one that the run began for, whichever is open when it ends. */
    private readonly accountKey: string,
    readonly checkpoint: BackdatedCheckpoint,
  ) {
    this.key = backdatedSyncCheckpointKey(accountKey);
  }

  async begin(isByHand: boolean): Promise<void> {
    if (isByHand) this.checkpoint.owedBefore = (await readBackfillCheckpoint(this.key)) ?? undefined;
    await this.store();
  }

  async completeTable(table: string): Promise<void> {
    this.checkpoint.completedTables = [...(this.checkpoint.completedTables ?? []), table];
    await this.store();
  }

  /** The pull is over; some tables may have failed. */
  async settle(failures: BackdatedPullResult['failures']): Promise<void> {
    const done = new Set(this.checkpoint.completedTables);
    const refused = failures.filter(({ table }) => done.has(table));
    await oweFullRepullIfNotOwed(refused.map(({ table }) => ({ table, awaitedColumn: null })));
    if (failures.length === 0) await this.noteHistory();
    const unfinished = failures.filter(({ table }) => !done.has(table));
    if (unfinished.length === 0) {
      await this.replaceBy(this.owedBeyondThis());
      return;
    }
    this.countHeldRuns(unfinished);
    await this.store();
  }

  /** A run that broke off goes on later, unless its user ended it. */
  async fail(isCancelledByUser: boolean): Promise<void> {
    if (isCancelledByUser) await this.giveBack();
  }

  giveBack(): Promise<void> {
    return this.replaceBy(this.checkpoint.owedBefore);
  }

  private async noteHistory(): Promise<void> {
    const { fromDateIso } = this.checkpoint;
    const noted =
      fromDateIso === PULL_WATERMARK_FLOOR
        ? noteHistorySince(this.windowStart(), this.accountKey, STORAGE_KEYS.HISTORY_START)
        : noteHistorySince(fromDateIso, this.accountKey);
    await noted.catch((error) =>
      log.warn('[sync] how far the fetched history reaches could not be stored', error),
    );
  }

  /** Counted from today, whenever the run began: its last tables go back no further. */
  private windowStart(): string {
    return subMonths(new Date(), monthsBack(this.checkpoint) - 1).toISOString();
  }

  /** A run by hand that failed before may itself have kept something that reaches further back. */
  private owedBeyondThis(): BackdatedCheckpoint | undefined {
    let owed = this.checkpoint.owedBefore;
    while (owed && monthsBack(owed) <= monthsBack(this.checkpoint)) owed = owed.owedBefore;
    return owed;
  }

  private countHeldRuns(unfinished: BackdatedPullResult['failures']): void {
    const before = this.checkpoint.heldRuns ?? {};
    const held = unfinished.filter(({ message }) => message === UNREADABLE_LINE_MESSAGE);
    this.checkpoint.heldRuns = Object.fromEntries(held.map(({ table }) => [table, (before[table] ?? 0) + 1]));
    for (const [table, runs] of Object.entries(this.checkpoint.heldRuns)) {
      if (runs !== REPORTED_HELD_RUNS) continue;
      log.warn(
        `[sync] history catch-up held ${table} on an unreadable pull line ${runs} runs in a row; still owed`,
      );
    }
  }

  private async store(): Promise<void> {
    try {
      await preferencesStorage.setObjectAsync(this.key, this.checkpoint);
    } catch (error) {
      log.warn('[sync] backdated checkpoint write failed:', error);
    }
  }

  private async replaceBy(checkpoint: BackdatedCheckpoint | undefined): Promise<void> {
    try {
      if (checkpoint) await preferencesStorage.setObjectAsync(this.key, checkpoint);
      else await preferencesStorage.removeAsync(this.key);
    } catch (error) {
      log.note('[sync] backdated checkpoint clear failed:', error);
    }
  }
}

/** A run by hand names only its first month, and the server then leaves out what changed before that. */
const monthsBack = ({ monthsOfData, fromDateIso }: BackdatedCheckpoint): number =>
  monthsOfData ?? monthsSince(fromDateIso);
