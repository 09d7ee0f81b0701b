// Rows that wait because what they belong to isn't on the server yet: a target for its care team, a trial for its
// observation or its prompt level. Their sessions are marked: a submitted one must not go before its data.

import { IN_ID_LIST, idList, inAnyCaseSql } from '../../../../database/base/idList';
import type { PendingChange } from '../../../../database/base/types';
import { databaseService } from '../../../../database/databaseService';
import { dependentTablesOf } from '../../../../database/tables/syncedTables';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { rowKeyOf } from '../pushTypes';
import { changesBelow } from './changesBelow';
import { TRIAL_TABLES } from './pushTables';

interface HeldRow {
  tableName: string;
  recordId: string;
  session: string | null;
}

const log = logger.child('Sync');

export class HeldRows {
  /** Keys of queued rows. */
  private readonly held = new Set<string>();
  private readonly sessions = new Set<string>();
  /** Of those held, the ones below a record that is parked. */
  private readonly belowParked = new Set<string>();

  constructor(private readonly candidates: readonly PendingChange[]) {}

  /** What is held now; later holds don't change it. */
  copy(): HeldRows {
    const copy = new HeldRows(this.candidates);
    for (const key of this.held) copy.held.add(key);
    for (const session of this.sessions) copy.sessions.add(session);
    return copy;
  }

  has(change: PendingChange): boolean {
    return this.held.size > 0 && this.held.has(rowKeyOf(change));
  }

  waitsForParked(change: PendingChange): boolean {
    return this.belowParked.has(rowKeyOf(change));
  }

  isSessionMarked(sessionId: string): boolean {
    return this.sessions.has(sessionId.toLowerCase());
  }

  /** Holds what belongs to these parked new records. Gives the tables of which every row waits, as they couldn't be read. */
  async holdBelowParked(records: readonly PendingChange[]): Promise<readonly string[]> {
    if (records.length === 0) return [];
    try {
      const below = await changesBelow(records, this.candidates);
      for (const key of below.map(rowKeyOf)) {
        this.held.add(key);
        this.belowParked.add(key);
      }
      const ids = idList([...records, ...below].map(({ recordId }) => recordId));
      const sessions = await databaseService.executeSql<{ id: string | null }>(
        `SELECT DISTINCT kvt_encounterservice_id AS id FROM msemr_observation
         WHERE id ${IN_ID_LIST} OR id IN (SELECT msemr_observation_id FROM msemr_observationcomponent WHERE id ${IN_ID_LIST})`,
        [ids, ids],
      );
      for (const { id } of sessions) if (id) this.sessions.add(id.toLowerCase());
      return [];
    } catch (error) {
      if (error instanceof SyncCancelledError) throw error;
      log.note('[sync] could not read what belongs to unsent rows — holding its tables whole this cycle', {
        error: errorMessage(error),
      });
      return [...dependentTablesOf(records.map(({ tableName }) => tableName))];
    }
  }

  /** Holds the trials under these observations. Gives the tables of which every row waits, as they couldn't be read. */
  async holdUnderObservations(observations: readonly PendingChange[]): Promise<readonly string[]> {
    if (observations.length === 0) return [];
    const ids = idList(observations.map(({ recordId }) => recordId));
    try {
      this.hold(
        await databaseService.executeSql<HeldRow>(
          `SELECT 'msemr_observation' AS tableName, id AS recordId, kvt_encounterservice_id AS session
             FROM msemr_observation WHERE id ${IN_ID_LIST}
           UNION ALL
           SELECT 'msemr_observationcomponent', id, NULL
             FROM msemr_observationcomponent WHERE msemr_observation_id ${IN_ID_LIST}
           UNION ALL
           SELECT 'kvt_goaltargetobservation', a.id, NULL FROM kvt_goaltargetobservation a
             JOIN msemr_observationcomponent c ON c.id = a.kvt_observationcomponent_id
             WHERE c.msemr_observation_id ${IN_ID_LIST}`,
          [ids, ids, ids],
        ),
      );
      return [];
    } catch (error) {
      return this.holdWholeTables(error);
    }
  }

  /** The trials that name one of these prompt levels. */
  async holdOfPromptLevels(promptLevels: readonly PendingChange[]): Promise<readonly string[]> {
    if (promptLevels.length === 0) return [];
    const trials = this.candidates.filter(({ tableName }) => tableName === 'kvt_goaltargetobservation');
    if (trials.length === 0) return [];
    try {
      this.hold(
        await databaseService.executeSql<HeldRow>(
          `SELECT 'kvt_goaltargetobservation' AS tableName, a.id AS recordId, o.kvt_encounterservice_id AS session
           FROM kvt_goaltargetobservation a
           LEFT JOIN msemr_observationcomponent c ON c.id ${inAnyCaseSql('a.kvt_observationcomponent_id')}
           LEFT JOIN msemr_observation o ON o.id ${inAnyCaseSql('c.msemr_observation_id')}
           WHERE a.id ${IN_ID_LIST} AND lower(a.kvt_promptlevel_id) ${IN_ID_LIST}`,
          [
            idList(trials.map(({ recordId }) => recordId)),
            idList(promptLevels.map(({ recordId }) => recordId.toLowerCase())),
          ],
        ),
      );
      return [];
    } catch (error) {
      return this.holdWholeTables(error);
    }
  }

  private hold(rows: readonly HeldRow[]): void {
    const queued = new Set(this.candidates.map(rowKeyOf));
    for (const row of rows) {
      if (row.session) this.sessions.add(row.session.toLowerCase());
      const key = rowKeyOf(row);
      if (row.tableName !== 'msemr_observation' && queued.has(key)) this.held.add(key);
    }
  }

  private holdWholeTables(error: unknown): readonly string[] {
    if (error instanceof SyncCancelledError) throw error;
    log.note(
      '[sync] could not read the trials under unsent observations — holding the trial tables whole this cycle',
      { error: errorMessage(error) },
    );
    return TRIAL_TABLES;
  }
}
